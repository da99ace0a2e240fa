import type { Readable } from 'node:stream'
import { attachmentHashOf, attachmentMimeOf } from '../../shared/attachments/names'
import type { Context } from '../context'
import { isHidden } from './blob-refs'

export interface OpenAttachment {
  mime: string
  size: number
  // To be read or destroyed: it holds the file open.
  content: Readable
}

// The attachment behind a file name, for whatever item its address names. Null: there is
// none, or only locked pages show it.
export async function openAttachment(
  context: Context,
  filename: string,
): Promise<OpenAttachment | null> {
  if (context.store.isLocked) return null
  const hash = attachmentHashOf(filename)
  if (!hash || isHidden(context, hash) || isDestroyed(context, hash)) return null
  const content = await context.blobs.open(hash)
  if (!content) {
    context.sync.ask(hash)
    return null
  }
  const { size } = content
  return { mime: attachmentMimeOf(filename), size, content: content.stream() }
}

// Its file can outlive it for a while.
function isDestroyed({ store }: Context, hash: string): boolean {
  return store.get('SELECT 1 FROM destroyed_blobs WHERE hash = ?', hash) !== undefined
}
