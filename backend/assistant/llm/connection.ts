import { modelServer, NO_SERVER } from '../../../shared/assistant/providers'
import type { LlmSettings } from '../../../shared/settings/record'

// The stored connection after a change. A key belongs to the server that it was given for: another
// one never gets it, and it is there again once its user comes back to that server.
export function changedConnection(
  { keys: stored = {}, ...before }: LlmSettings,
  { apiKey: given, ...change }: Partial<Omit<LlmSettings, 'keys'>>,
): LlmSettings {
  const { apiKey: present, ...after } = { ...before, ...change }
  const keys = { ...stored }
  if (present) keys[modelServer(before)] = present
  const server = modelServer(after)
  // The key was given before its server had an address.
  const isFirstAddress = modelServer(before) === NO_SERVER && after.provider === before.provider
  if (isFirstAddress && server !== NO_SERVER && keys[NO_SERVER]) {
    keys[server] ??= keys[NO_SERVER]
    delete keys[NO_SERVER]
  }
  // An emptied field removes the key.
  if (given) keys[server] = given
  else if (given !== undefined) delete keys[server]
  const apiKey = keys[server]
  return {
    ...after,
    ...(apiKey && { apiKey }),
    ...(Object.keys(keys).length > 0 && { keys }),
  }
}

// Whether a page only repeats what it knows from another server.
export function isKeyOfOther({ apiKey, keys = {} }: LlmSettings, given: string): boolean {
  return given !== apiKey && Object.values(keys).includes(given)
}
