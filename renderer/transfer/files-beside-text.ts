import { chipFileIds } from '../../shared/attachments/chips'
import { attachmentFilenameFor, extractAttachmentRefs } from '../../shared/attachments/names'
import type { AttachedFile } from '../../shared/channels/files'

// The page's own files that its text doesn't show, neither as a chip nor as a picture. One whose chip
// came with copied text belongs to another page.
export function filesBesideText(
  files: readonly AttachedFile[],
  itemId: string,
  body: string,
): AttachedFile[] {
  if (files.length === 0) return []
  const chips = chipFileIds(body)
  // Once for all files: the text can be long, and this runs at each save.
  const pictures = new Set(
    extractAttachmentRefs(body).map(({ itemId, filename }) => `${itemId}/${filename}`),
  )
  return files.filter(({ id, item_id, kind, hash, mime = '' }) => {
    const isPicture =
      kind === 'copy' && hash && pictures.has(`${item_id}/${attachmentFilenameFor(hash, mime)}`)
    return item_id === itemId && !chips.has(id) && !isPicture
  })
}
