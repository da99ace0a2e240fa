import type { AppSettings, LlmSettings, McpSettings } from '../../shared/settings/record'
import type { Store } from '../store/store'

// What nobody may read who lacks the store's password. Keys to language models cost money in other
// hands, and the ids of projects hold their names. It lies in the store when that is encrypted, and
// else in the settings' file.
export type PrivateSettings = Pick<LlmSettings, 'apiKey' | 'keys'> &
  Pick<AppSettings, 'defaultSpaceName'> &
  Pick<AppSettings['capture'], 'targetProjectId'> &
  Partial<Pick<McpSettings, 'clients' | 'grantedProjectIds'>>

type Holders = Pick<AppSettings, 'llm' | 'capture' | 'mcp' | 'defaultSpaceName'>

const ROW = 'private-settings'

export function privateOf({ llm, capture, mcp, defaultSpaceName }: Holders): PrivateSettings {
  const { apiKey, keys } = llm
  const { targetProjectId } = capture
  const { clients, grantedProjectIds } = mcp
  return {
    ...(apiKey && { apiKey }),
    ...(keys && Object.keys(keys).length > 0 && { keys }),
    ...(targetProjectId && { targetProjectId }),
    ...(clients.length > 0 && { clients }),
    ...(grantedProjectIds.length > 0 && { grantedProjectIds }),
    ...(defaultSpaceName && { defaultSpaceName }),
  }
}

// Whatever is not given goes.
export function withPrivate<Settings extends Holders>(
  settings: Settings,
  { apiKey, keys, targetProjectId, defaultSpaceName, ...access }: PrivateSettings,
): Settings {
  const { apiKey: _, keys: __, ...llm } = settings.llm
  const { targetProjectId: ___, ...capture } = settings.capture
  const { defaultSpaceName: ____, ...others } = settings
  return {
    ...others,
    llm: { ...llm, ...(apiKey && { apiKey }), ...(keys && { keys }) },
    capture: { ...capture, ...(targetProjectId && { targetProjectId }) },
    mcp: { ...settings.mcp, clients: [], grantedProjectIds: [], ...access },
    ...(defaultSpaceName && { defaultSpaceName }),
    // Nothing but optional fields went.
  } as Settings
}

export function readPrivate(store: Store): PrivateSettings {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', ROW)
  // Nothing but `storePrivate` writes it.
  return row ? (JSON.parse(row.value) as PrivateSettings) : {}
}

export function storePrivate(store: Store, settings: PrivateSettings): void {
  const text = JSON.stringify(settings)
  if (text === JSON.stringify(readPrivate(store))) return
  if (text === '{}') store.run('DELETE FROM meta WHERE key = ?', ROW)
  else store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', ROW, text)
}
