import type { fileChannels } from '../../shared/channels/files'
import type { HandlersOf } from '../context'
import { dragOut } from './drag-out'

export const fileHandlers: HandlersOf<typeof fileChannels> = {
  'files:grant-read-path': ({ path }, { readGrants }) => readGrants.grant(path),
  // No item of this store ever had such a link.
  'files:takeMirrorRemovalNotice': () => null,
  'files:drag-out': (request, context) => dragOut(request, context),
  'files:revoke-read-grants': ({ tokens }, { readGrants }) => readGrants.revoke(tokens),
}
