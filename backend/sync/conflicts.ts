import type { PayloadOf } from '../../shared/channels/channel'
import type {
  SyncConflict,
  SyncConflictHistoryEntry,
  syncChannels,
} from '../../shared/channels/sync'
import { textMark } from '../../shared/text/text-mark'
import type { Context } from '../context'
import { type ItemRow, readBody, requireItem } from '../items/rows'
import { changeItem } from '../items/write'
import { restoreAsCopy } from '../versions/checkout'
import { closeVersion } from '../versions/keep'
import { requireVersion } from '../versions/read'
import { recordState } from './records/state'
import { ownNode } from './self'
import { nodeOf } from './stamps'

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
export function listConflicts({ store }: Context): SyncConflict[] {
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

export function conflictHistory({ store }: Context): SyncConflictHistoryEntry[] {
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
  context: Context,
  { versionId, action }: PayloadOf<(typeof syncChannels)['sync:resolve-conflict']>,
): void {
  const { emit, now, store } = context
  const isOpen = store.get(
    'SELECT 1 FROM sync_conflicts WHERE version_id = ? AND resolved_at IS NULL',
    versionId,
  )
  if (!isOpen) return
  store.write(() => {
    if (action === 'keep-both') restoreAsCopy(context, versionId)
    if (action === 'take-incoming') takeIncoming(context, versionId)
    store.run(
      'UPDATE sync_conflicts SET resolved_at = ? WHERE version_id = ?',
      now().toISOString(),
      versionId,
    )
  })
  emit('sync:conflicts', { conflicts: [] })
}

// Its text alone: everything else has gone on.
function takeIncoming(context: Context, versionId: string): void {
  const { item_id, body, snapshot } = requireVersion(context.store, versionId)
  const item = requireItem(context.store, item_id)
  closeVersion(context, item)
  const { body_format = 'html' } = JSON.parse(snapshot) as Pick<ItemRow, 'body_format'>
  changeItem(context, item_id, { body, body_format })
  context.emit('items:changed', { projectId: item.project_id })
}

// T5. Inside the write that saves a page whose editor began from the text with this mark: what
// came from elsewhere since then, and the user never saw, is kept.
export function keepUnseenText(context: Context, item: ItemRow, beganFrom: string): void {
  const { emit, store } = context
  const writer = otherWriter(context, item.id)
  if (writer === null || textMark(readBody(store, item.id)) === beganFrom) return
  noteConflict(context, item.id, closeVersion(context, item), writer, false)
  emit('sync:conflicts', { conflicts: [] })
}

// null: this device itself.
function otherWriter({ store }: Context, itemId: string): string | null {
  if (!store.get('SELECT 1 FROM sync_self')) return null
  const id = `item/${itemId}`
  const isChanged = store.get(
    `SELECT 1 FROM sync_changes WHERE record = ? AND (fields = '*' OR ' ' || fields || ' ' LIKE '% text %')`,
    id,
  )
  const stamp = isChanged ? undefined : recordState(store, id)?.live?.text?.stamp
  return stamp && nodeOf(stamp) !== ownNode(store) ? nodeOf(stamp) : null
}

// `isSettled`: the other device decides, this one only lost.
export function noteConflict(
  { store, now }: Pick<Context, 'store' | 'now'>,
  itemId: string,
  versionId: string,
  node: string,
  isSettled: boolean,
): boolean {
  const time = now().toISOString()
  const added = store.run(
    `INSERT OR IGNORE INTO sync_conflicts (version_id, item_id, node, created_at, resolved_at)
     VALUES (?, ?, ?, ?, ?)`,
    ...[versionId, itemId, node, time, isSettled ? time : null],
  )
  return added > 0
}
