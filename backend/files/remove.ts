import type { AnswerOf, ParsedPayloadOf } from '../../shared/channels/channel'
import type { fileChannels } from '../../shared/channels/files'
import { dateTag } from '../../shared/translate'
import type { Basis } from '../basis'
import { emitOf } from './attach'
import { requireFile } from './records'

type Deletion = (typeof fileChannels)['files:delete']

// Removes the file from its page. The content goes when nothing names it any more, and what a
// link leads to is never touched.
export function deleteFile(
  context: Basis,
  { fileId, force }: ParsedPayloadOf<Deletion>,
): AnswerOf<Deletion> {
  const { store } = context
  const file = requireFile(context, fileId)
  const version = store.get<{ label: string | null; created_at: string }>(
    `SELECT label, created_at FROM item_versions JOIN file_refs ON version_id = item_versions.id
     WHERE file_id = ? AND item_versions.item_id = ? ORDER BY created_at DESC LIMIT 1`,
    fileId,
    file.item_id,
  )
  if (version && !force) {
    return { blocked: true, label: version.label || timeText(context, version.created_at) }
  }
  emitOf(context, fileId)
  store.write(() => {
    // The file's chip came to another page with moved text, and has to go on working there.
    const heir = store.get<{ item_id: string }>(
      'SELECT item_id FROM file_refs WHERE file_id = ? AND version_id IS NULL AND item_id <> ?',
      fileId,
      file.item_id,
    )
    if (heir) store.run('UPDATE files SET item_id = ? WHERE id = ?', heir.item_id, fileId)
    else store.run('DELETE FROM files WHERE id = ?', fileId)
  })
}

function timeText({ settings }: Basis, time: string): string {
  const tag = dateTag(settings.get().uiLocale)
  return new Date(time).toLocaleString(tag, { dateStyle: 'medium', timeStyle: 'short' })
}
