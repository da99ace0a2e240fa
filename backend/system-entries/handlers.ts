/*
 * Reads and sets two system entries, with the state taken from the host and the wish from the
 * settings. A setter ends with a fresh read, so its answer rests on what the system reports.
 */
import type {
  SystemEntryChange,
  SystemEntryStatus,
  systemEntryChannels,
} from '../../shared/channels/system-entries'
import type { Basis, HandlersOf } from '../basis'

export const systemEntryHandlers: HandlersOf<typeof systemEntryChannels> = {
  'autostart:os-status': (_payload, context) => read(context, 'autostart'),
  'autostart:set': ({ enabled }, context) => write(context, 'autostart', enabled),
  'osOpenWith:status': (_payload, context) => read(context, 'osOpenWith'),
  'osOpenWith:set': ({ enabled }, context) => write(context, 'osOpenWith', enabled),
}

// The setting of the same name keeps the wish. What holds is what the system says.
type Entry = 'autostart' | 'osOpenWith'

async function read({ host, settings }: Basis, entry: Entry): Promise<SystemEntryStatus> {
  return {
    state: (await host[entry]?.read()) ?? 'unavailable',
    intent: settings.onDevice()[entry],
  }
}

async function write(context: Basis, entry: Entry, enabled: boolean): Promise<SystemEntryChange> {
  const { host, log, settings } = context
  // The wish is saved after the system took it: if `write` throws, the setting stays as it was.
  try {
    await host[entry]?.write(enabled)
    settings.save({ [entry]: enabled })
  } catch (error) {
    log.error(entry, error)
  }
  const { state } = await read(context, entry)
  // A host without this entry reads as "unavailable", which matches neither wish and so gives
  // "failed".
  return { state, outcome: state === (enabled ? 'on' : 'off') ? 'confirmed' : 'failed' }
}
