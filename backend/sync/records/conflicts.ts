import type { Local } from './stamp-changes'

// Pages that were written on two devices at once (docs/sync.md: T4).

// `isSettled`: the other device decides, this one only lost.
export function noteConflict(
  { store, now }: Local,
  itemId: string,
  versionId: string,
  node: string,
  isSettled: boolean,
): void {
  const time = now().toISOString()
  store.run(
    `INSERT OR IGNORE INTO sync_conflicts (version_id, item_id, node, created_at, resolved_at)
     VALUES (?, ?, ?, ?, ?)`,
    ...[versionId, itemId, node, time, isSettled ? time : null],
  )
}
