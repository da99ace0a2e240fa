import type { Store } from '../../store/store'
import { ownNode } from '../self'
import { type Knowledge, knowledgeOf } from './knowledge'
import { additionsBehind } from './roster'

// A device that was revoked can't read the statement that says so (docs/sync.md: K2).

// This device was revoked, as far as it knows.
export function isShutOut(store: Store): boolean {
  return isOut(knowledgeOf(store), ownNode(store), heardRevoked(store))
}

// `heard`: additions that others call revoked in heads that this member can't open.
export function isOut({ statements, roster }: Knowledge, node: string, heard: string[]): boolean {
  const addition = roster.members.get(node)?.speaksBy
  if (!addition) return true
  const news = heard.filter(id => !roster.revokedAdditions.has(id))
  return additionsBehind(statements, addition).some(id => news.includes(id))
}

export function hearRevoked(store: Store, revoked: string[]): void {
  const heard = JSON.stringify([...new Set(revoked)].sort())
  store.run('UPDATE sync_fleet SET heard_revoked = ? WHERE heard_revoked <> ?', heard, heard)
}

function heardRevoked(store: Store): string[] {
  const row = store.get<{ heard_revoked: string }>('SELECT heard_revoked FROM sync_fleet')
  return JSON.parse(row?.heard_revoked ?? '[]') as string[]
}
