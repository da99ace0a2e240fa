/*
 * Makes a text note of the findings of a scan, and tells whether the file still holds what that
 * scan read. The note goes into the project and sidebar folder of the given item, with the first
 * column of the project's board as its status. The check compares size and change time first, and
 * reads from the file only when it has grown.
 */
import type { FileHandle } from 'node:fs/promises'
import { getDefaultPriorityId } from '../../shared/board/priorities'
import type { ExtractQuery } from '../../shared/channels/extract'
import { t } from '../../shared/translate'
import type { Basis } from '../basis'
import type { ItemRow } from '../items/rows'
import { insertItem } from '../items/write'
import { boardsOf } from '../kanban/boards'
import type { Findings } from './scan-file'

const TITLE_QUERY_CHARS = 60

// A text page beside the one that has the file.
export function createFindingsPage(
  context: Basis,
  { project_id, sidebar_folder_id }: ItemRow,
  fileName: string,
  query: ExtractQuery,
  { stats, text }: Findings,
): string {
  const { id } = insertItem(context, {
    type: 'note',
    title: query.query.trim() ? `${cut(query.query.trim())} — ${fileName}` : fileName,
    project_id,
    sidebar_folder_id,
    status: boardsOf(context).firstColumn(project_id),
    priority: getDefaultPriorityId(context.settings.get().priorities),
    body_format: 'text',
    body: query.plain ? text : `${header(context, fileName, query.query, stats)}\n\n${text}`,
  })
  context.emit('items:changed', { projectId: project_id })
  return id
}

/**
 * Lengths are in UTF-16 units and the ellipsis comes on top: 75 units become 61, or 60 when the
 * cut splits a surrogate pair.
 */
function cut(words: string): string {
  if (words.length <= TITLE_QUERY_CHARS) return words
  // Half of an emoji is no letter.
  return `${words.slice(0, TITLE_QUERY_CHARS).replace(/[\ud800-\udbff]$/, '')}…`
}

function header(
  { settings }: Basis,
  name: string,
  query: string,
  { matches, written }: Findings['stats'],
): string {
  const { uiLocale } = settings.get()
  return [
    t(uiLocale, 'extract.pageFile', { name }),
    ...(query ? [t(uiLocale, 'extract.pageQuery', { query })] : []),
    t(uiLocale, 'extract.pageCounts', { matches, written }),
  ].join('\n')
}

// Whether the findings still stand in the file. One that only grew, as a log does all the time,
// has them where they were.
export async function compareWithScan(
  handle: FileHandle,
  { size, changedAt, readBytes, tail }: Findings['source'],
): Promise<'same' | 'grown' | 'changed'> {
  const now = await handle.stat()
  if (now.size === size && now.mtimeMs === changedAt) return 'same'
  // The same size with another change time counts as changed, just like a file that shrank.
  if (now.size <= size) return 'changed'
  // The tail holds one latin1 character per byte, so its length is a byte count: with 10000 bytes
  // read and a tail of 4096, the comparison starts at 5904.
  const { buffer, bytesRead } = await handle.read({
    buffer: Buffer.alloc(tail.length),
    position: readBytes - tail.length,
  })
  return buffer.toString('latin1', 0, bytesRead) === tail ? 'grown' : 'changed'
}
