import { chipFileIds } from '../../shared/attachments/chips'
import { attachmentFilenameFor, extractAttachmentRefs } from '../../shared/attachments/names'
import type { AttachedFile } from '../../shared/channels/files'

// The attached files that a page's text doesn't show, neither as a chip nor as a picture.
export function filesBesideText(files: readonly AttachedFile[], body: string): AttachedFile[] {
  if (files.length === 0) return []
  const chips = chipFileIds(body)
  // Once for all files: the text can be long, and this runs at each save.
  const pictures = new Set(
    extractAttachmentRefs(body).map(({ itemId, filename }) => `${itemId}/${filename}`),
  )
  return files.filter(({ id, item_id, kind, hash, mime = '' }) => {
    const isPicture =
      kind === 'copy' && hash && pictures.has(`${item_id}/${attachmentFilenameFor(hash, mime)}`)
    return !chips.has(id) && !isPicture
  })
}
