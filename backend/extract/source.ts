import { open } from 'node:fs/promises'
import { fileExtensionOf, TEXT_FILE_EXTENSIONS } from '../../shared/code/languages'
import type { Basis } from '../basis'
import { BlobContent } from '../blobs/blob-content'
import { statSoon } from '../disk/answers'
import { UserError } from '../errors'
import { type ContentNeeds, openCopy } from '../files/hand-out'
import { type FileRow, requireFile } from '../files/records'
import type { ItemRow } from '../items/rows'

// To be closed. Only a file that the store knows can be opened: pages name it by its id.
export async function openSource(
  context: ContentNeeds,
  fileId: string,
): Promise<{ file: FileRow; content: BlobContent }> {
  const file = requireFile(context, fileId)
  if (!TEXT_FILE_EXTENSIONS.has(fileExtensionOf(file.name))) {
    throw new UserError('refusal.notText', { name: file.name })
  }
  const content = file.kind === 'copy' ? await openCopy(context, file) : await openLink(file)
  if (!content) throw new UserError('refusal.noFile', { name: file.name })
  return { file, content }
}

async function openLink({ path }: FileRow): Promise<BlobContent | null> {
  try {
    // Opening a pipe would wait for somebody to write into it.
    const stats = path ? await statSoon(path) : null
    return path && stats?.isFile() ? new BlobContent(await open(path), stats.size, null) : null
  } catch {
    return null
  }
}

// The items that show the file, the one that it is attached to first.
export function itemsWithFile({ store }: Basis, fileId: string): ItemRow[] {
  return store.all<ItemRow>(
    `SELECT items.* FROM items JOIN files ON files.id = :fileId
     WHERE deleted_at IS NULL AND (items.id = files.item_id OR items.id IN (
       SELECT item_id FROM file_refs WHERE file_id = :fileId AND version_id IS NULL
     )) ORDER BY items.id = files.item_id DESC, items.row`,
    { fileId },
  )
}
