import { chipFileIds } from '../../shared/attachments/chips'
import { referencesBlob } from '../../shared/attachments/names'
import type { AttachedFile } from '../../shared/channels/files'

// The attached files that a page's text doesn't show, neither as a chip nor as a picture.
export function filesBesideText(files: readonly AttachedFile[], body: string): AttachedFile[] {
  const chips = chipFileIds(body)
  return files.filter(file => !chips.has(file.id) && !referencesBlob(body, file))
}
