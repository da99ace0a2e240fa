import type { AppSettings, LlmSettings, McpSettings } from '../../shared/settings/record'
import type { Store } from '../store/store'

// What nobody may read or choose who lacks the store's password. Keys to language models cost money in
// other hands, the server of the model reads the pages, and the ids of projects hold their names. It
// lies in the store when that is encrypted, and else in the settings' file.
export type PrivateSettings = Pick<LlmSettings, 'apiKey' | 'keys'> & {
  modelServer?: Pick<LlmSettings, 'provider' | 'endpoint' | 'useProxy' | 'proxyEndpoint'>
} & Pick<AppSettings, 'defaultSpaceName'> &
  Pick<AppSettings['capture'], 'targetProjectId'> &
  Partial<Pick<McpSettings, 'clients' | 'grantAll' | 'grantedProjectIds'>>

type Holders = Pick<AppSettings, 'llm' | 'capture' | 'mcp' | 'defaultSpaceName'>

const ROW = 'private-settings'
const DEFAULT_PROVIDER = 'openai'
const PRIVATE_OF_MODEL: ReadonlySet<string> = new Set<keyof LlmSettings>([
  ...(['apiKey', 'keys', 'provider', 'endpoint', 'useProxy', 'proxyEndpoint'] as const),
])

export function privateOf({ llm, capture, mcp, defaultSpaceName }: Holders): PrivateSettings {
  const { apiKey, keys, provider, endpoint, useProxy, proxyEndpoint } = llm
  const isChosen = provider !== DEFAULT_PROVIDER || endpoint || useProxy || proxyEndpoint
  const { targetProjectId } = capture
  const { clients, grantAll, grantedProjectIds } = mcp
  return {
    ...(apiKey && { apiKey }),
    ...(keys && Object.keys(keys).length > 0 && { keys }),
    ...(isChosen && { modelServer: { provider, endpoint, useProxy, proxyEndpoint } }),
    ...(targetProjectId && { targetProjectId }),
    ...(clients.length > 0 && { clients }),
    ...(grantAll && { grantAll }),
    ...(grantedProjectIds.length > 0 && { grantedProjectIds }),
    ...(defaultSpaceName && { defaultSpaceName }),
  }
}

// Whatever is not given goes.
export function withPrivate<Settings extends Holders>(
  settings: Settings,
  { apiKey, keys, modelServer, targetProjectId, defaultSpaceName, ...access }: PrivateSettings,
): Settings {
  const llm = Object.fromEntries(
    Object.entries(settings.llm).filter(([name]) => !PRIVATE_OF_MODEL.has(name)),
  )
  const { targetProjectId: ___, ...capture } = settings.capture
  const { defaultSpaceName: ____, ...others } = settings
  return {
    ...others,
    llm: {
      ...llm,
      ...(modelServer ?? { provider: DEFAULT_PROVIDER }),
      ...(apiKey && { apiKey }),
      ...(keys && { keys }),
    },
    capture: { ...capture, ...(targetProjectId && { targetProjectId }) },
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
