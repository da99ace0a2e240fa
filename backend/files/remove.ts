/*
 * Takes an attached file off its page, or answers what still shows it. A live chip on a page keeps
 * the row by making that page the owner. Without one, a saved version or else a template that
 * names the file blocks the deletion, unless it is forced. A blocked call returns before the write
 * and changes nothing.
 */
import type { AnswerOf, ParsedPayloadOf } from '../../shared/channels/channel'
import type { fileChannels } from '../../shared/channels/files'
import { dateTag } from '../../shared/translate'
import type { Basis } from '../basis'
import type { Store } from '../store/store'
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
  const { item_id: ownerId } = requireFile(context, fileId)
  // Copied and moved text takes its chips along: they have to go on working wherever they stand.
  const heir = store.get<{ item_id: string }>(
    `SELECT item_id FROM file_refs WHERE file_id = ? AND version_id IS NULL
     ORDER BY item_id = ? DESC`,
    fileId,
    ownerId,
  )
  const user =
    !heir && !force && (versionWith(context, fileId, ownerId) ?? templateWith(store, fileId))
  if (user) return { blocked: true, ...user }
  // Stands before the write, while the row still names its old owner.
  emitOf(context, fileId)
  store.write(() => {
    // The owner sorts first among the heirs, so a file whose chip is still in its own page stays
    // there.
    if (heir) store.run('UPDATE files SET item_id = ? WHERE id = ?', heir.item_id, fileId)
    else store.run('DELETE FROM files WHERE id = ?', fileId)
  })
}

function versionWith(context: Basis, fileId: string, ownerId: string | null) {
  // The join drops live chips, whose version_id is null. The owner's versions come before newer
  // ones elsewhere.
  const version = context.store.get<{
    label: string | null
    created_at: string
    item_id: string
    title: string
  }>(
    `SELECT label, item_versions.created_at, items.id AS item_id, items.title
     FROM file_refs JOIN item_versions ON item_versions.id = version_id
       JOIN items ON items.id = item_versions.item_id
     WHERE file_id = ? ORDER BY items.id = ? DESC, item_versions.created_at DESC LIMIT 1`,
    fileId,
    ownerId,
  )
  if (!version) return undefined
  const time = timeText(context, version.created_at)
  // The owner's version "Draft" reads "Draft", or its time when unlabelled; one of another page
  // "Plan" reads "Plan, " and the time.
  const label = version.item_id === ownerId ? version.label || time : `${version.title}, ${time}`
  return { shownBy: 'version' as const, label }
}

function templateWith(store: Store, fileId: string) {
  const template = store.get<{ label: string }>(
    `SELECT name AS label FROM templates WHERE body LIKE '%' || ? || '%'`,
    fileId,
  )
  return template && { shownBy: 'template' as const, ...template }
}

function timeText({ settings }: Basis, time: string): string {
  const tag = dateTag(settings.get().uiLocale)
  return new Date(time).toLocaleString(tag, { dateStyle: 'medium', timeStyle: 'short' })
}
