import { z } from 'zod'
import { request } from './channel'

export const fileChannels = {
  'files:grant-read-path': request(z.object({ path: z.string().max(32_768) })).answers<string>(),
  // Once after items lost a link to a file on disk that older versions kept.
  'files:takeMirrorRemovalNotice': request().answers<{ unbound: number } | null>(),
  'files:revoke-read-grants': request(
    z.object({ tokens: z.array(z.string().max(128)).max(500) }),
  ).answers<void>(),
}
