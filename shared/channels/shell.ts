import { z } from 'zod'
import { request } from './channel'

export const shellChannels = {
  'shell:open-external': request(z.object({ url: z.string() })).answers<
    { opened: true } | { opened: false; reason: 'too-long' | 'invalid' | 'os-failure' }
  >(),
  // The address as it stands in a page: "file://…", URI-encoded.
  'shell:open-path': request(z.object({ href: z.string() })).answers<
    { ok: true } | { ok: false; error: string }
  >(),
}
