import type { MessageKey } from '../../shared/translate'
import type { Store } from '../store/store'
import type { Exchange } from './fleet'
import type { Heads } from './log/gather'
import { devicesInUse, devicesOf } from './roster/members'
import { ownNode } from './self'

// What is wrong with other devices, as far as the user can do something about it (docs/sync.md: F1,
// F3, P2, P3, R2).

const MINUTE_MS = 60 * 1000
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS
const SILENT_DAYS = 14

// After the others' logs were read.
export function noteNotices(exchange: Exchange, heads: Heads, members: string[]): void {
  const { store, now } = exchange
  const others = members.filter(node => node !== ownNode(store))
  const found = others.flatMap((node): { node: string; kind: string }[] => {
    const head = heads.get(node)
    if (head?.kind === 'newer') return [{ node, kind: 'newer' }]
    const seen = head?.kind === 'whole' ? head.head.number : 0
    const isMissed = members.some(other => {
      const told = heads.get(other)
      return told?.kind === 'whole' && (told.head.read[node]?.number ?? 0) > seen
    })
    return isMissed ? [{ node, kind: 'missed' }] : []
  })
  const known = store.all<{ node: string; kind: string }>('SELECT node, kind FROM sync_notices')
  const textOf = (notices: { node: string; kind: string }[]) =>
    notices
      .map(({ node, kind }) => `${node} ${kind}`)
      .sort()
      .join()
  if (textOf(found) === textOf(known)) return
  store.write(() => {
    const gone = known.filter(({ node, kind }) =>
      found.every(notice => notice.node !== node || notice.kind !== kind),
    )
    for (const { node } of gone) store.run('DELETE FROM sync_notices WHERE node = ?', node)
    for (const { node, kind } of found) {
      const sql = 'INSERT OR IGNORE INTO sync_notices (node, kind, since) VALUES (?, ?, ?)'
      store.run(sql, node, kind, now())
    }
  })
}

// Whether everything is here that the members have written, as far as anybody knows. The head of one
// can be missing of which only the others' heads tell.
export function hasReadAll(exchange: Pick<Exchange, 'store'>): boolean {
  const sql = `SELECT 1 FROM sync_read_heads
    WHERE node = :node AND (NOT is_whole OR late_since IS NOT NULL OR old_since IS NOT NULL)
    UNION ALL SELECT 1 FROM sync_notices WHERE node = :node`
  const members = devicesOf(exchange).filter(({ isRevoked }) => !isRevoked)
  return members.every(({ node }) => exchange.store.get(sql, { node }) === undefined)
}

// The first of them.
export function firstNotice(
  store: Store,
  now: number,
): { key: MessageKey; params: { node: string } } | null {
  const kinds: [MessageKey, sql: string, time: number][] = [
    ['syncTrouble.newerDevice', "sync_notices WHERE kind = 'newer' AND since <= ?", now],
    ['syncTrouble.earlyClock', 'sync_read_heads WHERE time > ?', now + DAY_MS],
    ['syncTrouble.oldState', 'sync_read_heads WHERE old_since <= ?', now - 10 * MINUTE_MS],
    ['syncTrouble.late', 'sync_read_heads WHERE late_since <= ?', now - HOUR_MS],
    ['syncTrouble.late', "sync_notices WHERE kind = 'missed' AND since <= ?", now - HOUR_MS],
  ]
  for (const [key, sql, time] of kinds) {
    const params = store.get<{ node: string }>(`SELECT node FROM ${sql}`, time)
    if (params) return { key, params }
  }
  return null
}

// Members that gave no sign of life for two weeks.
export function silentDevices(exchange: Pick<Exchange, 'store' | 'now'>): string[] {
  const { store, now } = exchange
  const [, ...others] = devicesInUse(exchange)
  const silent = new Set(
    store
      .all<{ node: string }>(
        'SELECT node FROM sync_read_heads WHERE time < ?',
        now() - SILENT_DAYS * DAY_MS,
      )
      .map(({ node }) => node),
  )
  return others.flatMap(({ node, isRevoked }) => (!isRevoked && silent.has(node) ? [node] : []))
}
