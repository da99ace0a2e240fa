import type { fileChannels } from '../../shared/channels/files'
import type { HandlersOf } from '../context'

export const fileHandlers: HandlersOf<typeof fileChannels> = {
  'files:grant-read-path': ({ path }, { readGrants }) => readGrants.grant(path),
  // No item of this store ever had such a link.
  'files:takeMirrorRemovalNotice': () => null,
  'files:revoke-read-grants': ({ tokens }, { readGrants }) => readGrants.revoke(tokens),
}
