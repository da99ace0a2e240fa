import type { attachmentChannels } from '../../shared/channels/attachments'
import type { HandlersOf } from '../context'

export const attachmentHandlers: HandlersOf<typeof attachmentChannels> = {
  'attachments:grant-paste-urls': ({ urls }, { pasteGrants }) => pasteGrants.grant(urls),
}
