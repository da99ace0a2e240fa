import type { PayloadOf } from '../../shared/channels/channel'
import type {
  SettledConflict,
  SyncConflict,
  SyncConflictHistoryEntry,
  syncChannels,
} from '../../shared/channels/sync'
import { holdsDiagram, mergeDiagrams } from '../../shared/merging/merge-diagrams'
import { mergeTexts } from '../../shared/merging/merge-texts'
import type { ItemChange } from '../../shared/records'
import { BEGINNING_WANTED, textMark } from '../../shared/text/text-mark'
import { t } from '../../shared/translate'
import type { Basis, Sender } from '../basis'
import { CodedRefusal } from '../errors'
import { type ItemRow, readBody, requireItem } from '../items/rows'
import { changeItem } from '../items/write'
import type { Store } from '../store/store'
import { restoreAsCopy } from '../versions/checkout'
import { closeVersion } from '../versions/keep'
import { requireVersion } from '../versions/read'
import { readText } from '../versions/texts'
import { holdsText } from './holds-text'
import { bothEdits, editsSince, holdsEdit, type Text } from './merge'
import { earlierTexts } from './records/earlier-texts'
import type { Local } from './records/news'
import { lostTextsOf, recordState } from './records/state'
import { ownNode } from './self'
import { nodeOf, type Stamps } from './stamps'

// Pages that were written on two devices at once (docs/sync.md: T4, T5).

interface ConflictRow {
  version_id: string
  item_id: string
  node: string
  created_at: string
  resolved_at: string | null
  title: string | null
  type: ItemRow['type'] | null
  locked: number | null
  project_id: string | null
  project_name: string | null
}

const CONFLICTS = `SELECT version_id, sync_conflicts.item_id, node, sync_conflicts.created_at,
    resolved_at, items.title, items.type, locked, project_id, projects.name AS project_name
  FROM sync_conflicts
  LEFT JOIN items ON items.id = sync_conflicts.item_id AND deleted_at IS NULL
  LEFT JOIN projects ON projects.id = project_id`
const NEWEST_FIRST = 'ORDER BY sync_conflicts.created_at DESC, version_id'

// Unresolved ones.
export function listConflicts({ store }: Basis): SyncConflict[] {
  return store
    .all<ConflictRow>(
      `${CONFLICTS} JOIN item_versions ON item_versions.id = version_id
       WHERE resolved_at IS NULL AND items.id IS NOT NULL ${NEWEST_FIRST}`,
    )
    .map(row => ({
      versionId: row.version_id,
      itemId: row.item_id,
      itemTitle: row.title ?? '',
      node: row.node,
      createdAt: row.created_at,
      locked: row.locked === 1,
    }))
}

// Those that were settled by themselves, until the user has read of them.
export function unreadConflicts(store: Store): SettledConflict[] {
  return store
    .all<{ version_id: string; title: string; unread: string }>(
      `SELECT version_id, title, unread FROM sync_conflicts JOIN items ON items.id = item_id
       WHERE unread IS NOT NULL AND deleted_at IS NULL ${NEWEST_FIRST}`,
    )
    .map(({ title, unread, version_id }) => ({
      versionId: version_id,
      title,
      isRestored: unread === 'restored',
    }))
}

export function markConflictsRead(
  { emit, store }: Basis,
  { versionIds }: PayloadOf<(typeof syncChannels)['sync:conflicts-read']>,
): void {
  const read = store.run(
    `UPDATE sync_conflicts SET unread = NULL
     WHERE unread IS NOT NULL AND version_id IN (SELECT value FROM json_each(?))`,
    JSON.stringify(versionIds),
  )
  // Another window can show them.
  if (read > 0) emit('sync:conflicts', { conflicts: unreadConflicts(store) })
}

export function conflictHistory({ store }: Basis): SyncConflictHistoryEntry[] {
  return store.all<ConflictRow>(`${CONFLICTS} ${NEWEST_FIRST}`).map(row => ({
    versionId: row.version_id,
    itemId: row.item_id,
    itemTitle: row.title,
    ...(row.type && { itemType: row.type }),
    ...(row.project_id && { projectId: row.project_id }),
    ...(row.project_name && { projectName: row.project_name }),
    node: row.node,
    createdAt: row.created_at,
    resolvedAt: row.resolved_at,
    locked: row.locked === 1,
  }))
}

export function resolveConflict(
  context: Basis,
  { versionId, action }: PayloadOf<(typeof syncChannels)['sync:resolve-conflict']>,
  copiedText: Parameters<typeof restoreAsCopy>[2],
): void {
  const { emit, now, store } = context
  const isOpen = store.get(
    'SELECT 1 FROM sync_conflicts WHERE version_id = ? AND resolved_at IS NULL',
    versionId,
  )
  if (!isOpen) return
  store.write(() => {
    if (action === 'keep-both') restoreAsCopy(context, versionId, copiedText)
    if (action === 'take-incoming') takeIncoming(context, versionId)
    store.run(
      'UPDATE sync_conflicts SET resolved_at = ? WHERE version_id = ?',
      now().toISOString(),
      versionId,
    )
  })
  emit('sync:conflicts', { conflicts: unreadConflicts(store) })
}

// Its text alone: everything else has gone on.
function takeIncoming(context: Basis, versionId: string): void {
  const { item_id, body, snapshot } = requireVersion(context.store, versionId)
  const item = requireItem(context.store, item_id)
  closeVersion(context, item)
  const { body_format = 'html' } = JSON.parse(snapshot) as Pick<ItemRow, 'body_format'>
  changeItem(context, item_id, { body, body_format })
  context.emit('items:changed', { projectId: item.project_id })
}

export interface LastWriter {
  pageId: string
  // Of the text that it sent.
  mark: string
  // Where that was put together with another one: the text itself, and the mark of what it began from.
  joined: { text: string; beginning: string } | null
}

// What a page says of the text that it went on from.
interface Beginning {
  mark: string
  // Once it was asked for.
  text: string | undefined
}

// T5. Inside the write that saves a page whose editor may have begun from another text than the one
// that stands there now: what was written elsewhere since then, and the user never saw, goes into
// his text, or is kept beside it.
export function withUnseenText(
  context: Basis & { lastWriters: ReadonlyMap<string, LastWriter> },
  item: ItemRow,
  change: ItemChange,
  beginning: Beginning,
  { id: pageId }: Sender,
): ItemChange {
  const { emit, lastWriters, settings, store } = context
  const stored = readBody(store, item.id)
  const mark = textMark(stored)
  if (mark === beginning.mark || stored === change.body) return change
  const writer = lastWriters.get(item.id)
  // The change was made, and its answer got lost.
  if (writer?.pageId === pageId && writer.mark === mark) return change

  const text = exchangedText(store, item.id)
  const known = earlierTexts(store, item.id).find(({ body }) => textMark(body) === beginning.mark)
  // It hasn't heard of that, and sends it again: so this much of it stands there already.
  const isAgain = writer?.pageId === pageId && writer.joined?.beginning === beginning.mark
  const base = (isAgain ? writer.joined?.text : known?.body) ?? beginning.text
  if (base === undefined) throw new CodedRefusal(BEGINNING_WANTED)
  const { body, body_format = item.body_format } = change
  const formats = [item.body_format, known?.body_format ?? body_format]
  const isSameFormat = formats.every(format => format === body_format)
  // What this page said before stands there no more: it must not go from under the user's hands.
  const isLost =
    known &&
    !(text && holdsEdit(text, known.stamp)) &&
    lostTextsOf(store, `item/${item.id}`).some(id => id.includes(known.stamp))
  const merge = item.type === 'diagram' ? mergeDiagrams : mergeTexts
  const together = (held?: string) =>
    isSameFormat && !isLost ? merge(base, body ?? '', stored, body_format, [], held) : null
  const both = together()
  if (both !== null) return { ...change, body: both }
  // All but the words that both changed.
  const saved = { ...change, body: together(body ?? '') ?? body }

  const versionId = closeVersion(context, item)
  const isOwn = !text || (nodeOf(text.stamp) === ownNode(store) && !text.merges)
  const node = text && (known || !isOwn) ? writerSince(store, text.seen, known?.seen ?? {}) : null
  if (!text || node === null) {
    const message = t(settings.onDevice().uiLocale, 'workspace.otherTextKept')
    emit('app:toast', { level: 'warn', message }, pageId)
    return saved
  }
  // The saved text has seen the other, and doesn't hold all of it.
  const without = bothEdits(text.without, editsSince(known?.seen ?? {}, text.seen))
  store.run(
    "UPDATE sync_records SET state = json_set(state, '$.live.text.without', json(?)) WHERE id = ?",
    ...[JSON.stringify(without ?? {}), `item/${item.id}`],
  )
  noteConflict(context, item.id, versionId, node, false)
  emit('sync:conflicts', { conflicts: unreadConflicts(store) })
  return saved
}

// null: it was changed here since then, or never.
function exchangedText(store: Store, itemId: string): Text | null {
  if (!store.get('SELECT 1 FROM sync_self')) return null
  const id = `item/${itemId}`
  const isChanged = store.get(
    `SELECT 1 FROM sync_changes WHERE record = ? AND (fields = '*' OR ' ' || fields || ' ' LIKE '% text %')`,
    id,
  )
  return isChanged ? null : (recordState(store, id)?.live?.text ?? null)
}

// The device whose edit is the last that the one text has and the other hasn't. null: none but this.
function writerSince(store: Store, seen: Stamps, known: Stamps): string | null {
  const own = ownNode(store)
  const unseen = Object.entries(seen).filter(
    ([node, stamp]) => node !== own && stamp > (known[node] ?? ''),
  )
  const last = unseen.toSorted(([, one], [, other]) => (one < other ? 1 : -1))[0]
  return last ? last[0] : null
}

// What the page holds by now needs nobody's decision, and nobody has to read that it gave way.
export function settleConflicts({ news, store }: Local): void {
  const open = store.all<HoldingItem & { version_id: string }>(
    `SELECT version_id, items.id, type, body_format FROM sync_conflicts
     JOIN items ON items.id = sync_conflicts.item_id
     JOIN item_versions ON item_versions.id = version_id
     WHERE (resolved_at IS NULL OR unread IS NOT NULL) AND deleted_at IS NULL AND NOT locked`,
  )
  for (const { version_id, ...item } of open) {
    const lost = readText(store, version_id)
    // Null: the user went back to that version.
    if (lost !== null && !isHeld(store, item, lost)) continue
    // The same moment tells it from one that the user has decided.
    store.run(
      'UPDATE sync_conflicts SET resolved_at = created_at, unread = NULL WHERE version_id = ?',
      version_id,
    )
    news.conflicts()
  }
}

type HoldingItem = Pick<ItemRow, 'id' | 'type' | 'body_format'>

export function isHeld(store: Store, item: HoldingItem, text: string): boolean {
  const body = readBody(store, item.id)
  return item.type === 'diagram'
    ? holdsDiagram(body, text)
    : holdsText(body, text, item.body_format)
}

// `isSettled`: the other device decides, this one only lost. `unread`: the user has to hear of that.
export function noteConflict(
  { store, now }: Pick<Basis, 'store' | 'now'>,
  itemId: string,
  versionId: string,
  node: string,
  isSettled: boolean,
  unread: 'later' | 'restored' | null = null,
): boolean {
  const time = now().toISOString()
  const added = store.run(
    `INSERT OR IGNORE INTO sync_conflicts (version_id, item_id, node, created_at, resolved_at, unread)
     VALUES (?, ?, ?, ?, ?, ?)`,
    ...[versionId, itemId, node, time, isSettled ? time : null, unread],
  )
  return added > 0
}
