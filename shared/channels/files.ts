import { z } from 'zod'
import { request } from './channel'

export type DragOutResult =
  | { ok: true }
  // "hidden": no drag came about, which needs no word.
  | { ok: false; reason: 'hidden' | 'bad-name' }
  | { ok: false; reason: 'error'; message: string }

export const fileChannels = {
  'files:grant-read-path': request(z.object({ path: z.string().max(32_768) })).answers<string>(),
  // Once after items lost a link to a file on disk that older versions kept.
  'files:takeMirrorRemovalNotice': request().answers<{ unbound: number } | null>(),
  // Asked when the button goes down; answered when the drag has begun or came to nothing.
  'files:drag-out': request(
    z.discriminatedUnion('kind', [
      z.object({ kind: z.literal('item'), itemId: z.string().max(64) }),
      z.object({ kind: z.literal('file'), fileId: z.string().max(64) }),
    ]),
  ).answers<DragOutResult>(),
  'files:revoke-read-grants': request(
    z.object({ tokens: z.array(z.string().max(128)).max(500) }),
  ).answers<void>(),
}
