import type { Store } from '../../store/store'

// L4. What could be read here until it was sealed stands on the disk still: in unused pages of the
// database, in its log, and in backups. So it is counted how often this happened, together with the
// sealing itself: whoever clears up there misses none, however late it comes.

const COUNT = 'texts-sealed'

export function noteHidden(store: Store): void {
  store.run(
    `INSERT INTO meta (key, value) VALUES (?, 1)
     ON CONFLICT (key) DO UPDATE SET value = value + 1`,
    COUNT,
  )
}

export function timesHidden(store: Store): number {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', COUNT)
  return Number(row?.value ?? 0)
}
