import type { AppSettings, LlmSettings, McpSettings } from '../../shared/settings/record'
import type { Store } from '../store/store'
import { withKeyOfServer } from './model-server'

// What nobody may read or choose who lacks the store's password. Keys to language models cost money in
// other hands, the server of the model reads the pages, and the ids of projects hold their names. A
// store that never locks itself stays open for whoever comes by. It lies in the store when that is encrypted, and else in the settings' file.
export type PrivateSettings = Pick<LlmSettings, 'apiKey' | 'keys'> & {
  modelServer?: Pick<LlmSettings, 'provider' | 'endpoint' | 'useProxy' | 'proxyEndpoint'>
} & Pick<AppSettings, 'defaultSpaceName'> &
  Partial<AppSettings['storage']> &
  Pick<AppSettings['capture'], 'targetProjectId'> &
  Partial<Pick<McpSettings, 'clients' | 'grantAll' | 'grantedProjectIds'>>

type Holders = Pick<AppSettings, 'llm' | 'capture' | 'mcp' | 'storage' | 'defaultSpaceName'>

const ROW = 'private-settings'
const DEFAULT_PROVIDER = 'openai' as const
const PRIVATE_OF_MODEL: ReadonlySet<string> = new Set<keyof LlmSettings>([
  ...(['apiKey', 'keys', 'provider', 'endpoint', 'useProxy', 'proxyEndpoint'] as const),
])

export function privateOf({
  llm,
  capture,
  mcp,
  storage,
  defaultSpaceName,
}: Holders): PrivateSettings {
  const { apiKey, keys } = llm
  const { targetProjectId } = capture
  const { clients, grantAll, grantedProjectIds } = mcp
  const { autoLockMinutes } = storage
  return {
    ...(apiKey && { apiKey }),
    ...(keys && Object.keys(keys).length > 0 && { keys }),
    ...privateOfModel(llm),
    ...(targetProjectId && { targetProjectId }),
    ...(clients.length > 0 && { clients }),
    ...(grantAll && { grantAll }),
    ...(grantedProjectIds.length > 0 && { grantedProjectIds }),
    ...(defaultSpaceName && { defaultSpaceName }),
    ...(autoLockMinutes > 0 && { autoLockMinutes }),
  }
}

export function privateOfModel(llm: LlmSettings): Pick<PrivateSettings, 'modelServer'> {
  const { provider, endpoint, useProxy, proxyEndpoint } = llm
  const isChosen = provider !== DEFAULT_PROVIDER || endpoint || useProxy || proxyEndpoint
  return isChosen ? { modelServer: { provider, endpoint, useProxy, proxyEndpoint } } : {}
}

// Whatever is not given goes.
export function withPrivate<Settings extends Holders>(
  settings: Settings,
  {
    apiKey,
    keys,
    modelServer,
    targetProjectId,
    defaultSpaceName,
    autoLockMinutes = 0,
    ...access
  }: PrivateSettings,
): Settings {
  const llm = Object.fromEntries(
    Object.entries(settings.llm).filter(([name]) => !PRIVATE_OF_MODEL.has(name)),
  ) as Omit<LlmSettings, 'provider'>
  const server = modelServer ?? { provider: DEFAULT_PROVIDER }
  const { targetProjectId: ___, ...capture } = settings.capture
  const { defaultSpaceName: ____, ...others } = settings
  return {
    ...others,
    llm: withKeyOfServer({ ...llm, ...server }, { apiKey, keys }),
    capture: { ...capture, ...(targetProjectId && { targetProjectId }) },
    storage: { autoLockMinutes },
    mcp: { ...settings.mcp, clients: [], grantAll: false, grantedProjectIds: [], ...access },
    ...(defaultSpaceName && { defaultSpaceName }),
    // Nothing but optional fields went.
  } as Settings
}

// Null: the store never had them.
export function readPrivate(store: Store): PrivateSettings | null {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', ROW)
  // Nothing but `storePrivate` writes it.
  return row ? (JSON.parse(row.value) as PrivateSettings) : null
}

// Null: they lie in the file. An encrypted store holds them also when there are none, and nothing that
// stands in the file can take their place.
export function storePrivate(store: Store, settings: PrivateSettings | null): void {
  const text = JSON.stringify(settings)
  if (text === JSON.stringify(readPrivate(store))) return
  if (settings === null) store.run('DELETE FROM meta WHERE key = ?', ROW)
  else store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', ROW, text)
}
