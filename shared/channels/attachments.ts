import { z } from 'zod'
import { request } from './channel'

export const attachmentChannels = {
  // A long page holds thousands of pictures, and inline ones are not sent.
  'attachments:grant-paste-urls': request(
    z.object({ urls: z.array(z.string().max(65_536)).max(10_000) }),
  ).answers<void>(),
}
