import type { z } from 'zod'
import type { SyncEnrollRequest } from '../../../shared/channels/sync'
import type { Store } from '../../store/store'
import type { Exchange } from '../fleet'
import { isShutOut } from '../gather'
import type { HeadName } from '../head'
import { plainFile, readPlain } from '../plain-files'
import { keyBytes, writingKey } from '../roster/keys'
import { type Knowledge, knowledgeOf, remember } from '../roster/knowledge'
import { withMember } from '../roster/members'
import { nodeOfKeys, ownNode, type PublicKeys } from '../self'
import {
  AnswerSchema,
  AskedSchema,
  answerTo,
  codeOf,
  commitmentTo,
  ensureFile,
  joinFiles,
  joinPath,
  type Request,
  RevealedSchema,
  removeRequest,
  welcomeFile,
} from './exchanged'

// The side of the fleet's devices, which answer by themselves and let in when a person says so
// (docs/sync.md: J1, J2).

const MINUTE_MS = 60 * 1000
const HOUR_MS = 60 * MINUTE_MS
const ANSWERS_AN_HOUR = 5

interface Row {
  request: string
  commitment: string | null
  answered_at: number
  // Of the fleet, which the answer was made of.
  key: string
  // Of the device, once it revealed its keys.
  code: string | null
  keys: string | null
  approval: Buffer | null
  is_closed: number
  is_withdrawn: number
}

export interface Arrivals {
  // Their code is known now.
  appeared: SyncEnrollRequest[]
  // J2. Not answered, since there were too many within the hour.
  areTooMany: boolean
}

export async function lookForRequests(exchange: Exchange): Promise<Arrivals> {
  const { store, storage, now } = exchange
  const arrivals: Arrivals = { appeared: [], areTooMany: false }
  if (isShutOut(store)) return arrivals
  const there = await joinFiles(storage)
  for (const { request, answered_at } of rowsOf(store)) {
    if (isRecent(answered_at, now())) continue
    await removeRequest(storage, request)
    store.run('DELETE FROM sync_requests WHERE request = ?', request)
    there.delete(request)
  }
  const known = new Set(rowsOf(store).map(({ request }) => request))
  for (const [request, steps] of there) {
    if (known.has(request) || !steps.has('asked')) continue
    if (rowsOf(store).length >= ANSWERS_AN_HOUR) arrivals.areTooMany = true
    else takeUp(exchange, request)
  }
  for (const row of rowsOf(store)) {
    const steps = there.get(row.request)
    const isClosed = row.is_closed || steps?.has('closed') ? 1 : 0
    const isWithdrawn = steps?.has('asked') ? 0 : 1
    if (isClosed !== row.is_closed || isWithdrawn !== row.is_withdrawn) {
      store.run(
        'UPDATE sync_requests SET is_closed = ?, is_withdrawn = ? WHERE request = ?',
        isClosed,
        isWithdrawn,
        row.request,
      )
    }
    if (isClosed || isWithdrawn) continue
    if (row.approval) {
      await ensureFile(storage, row.request, 'approved', row.approval, steps)
    } else {
      const code = await exchangeKeys(exchange, row, steps)
      if (code) arrivals.appeared.push({ id: row.request, sas: code })
    }
  }
  return arrivals
}

// Those that wait for a person, oldest first.
export function openRequests({ store, now }: Pick<Exchange, 'store' | 'now'>): SyncEnrollRequest[] {
  const key = currentKey(knowledgeOf(store))
  return rowsOf(store)
    .filter(row => isOpen(row, now()) && row.key === key)
    .flatMap(({ request, code }) => (code ? [{ id: request, sas: code }] : []))
}

// A device has asked a moment ago, and its code isn't known yet.
export function isSomebodyWaiting({ store, now }: Pick<Exchange, 'store' | 'now'>): boolean {
  const sql = `SELECT 1 FROM sync_requests
    WHERE code IS NULL AND NOT is_closed AND NOT is_withdrawn AND answered_at > ?`
  return store.get(sql, now() - 2 * MINUTE_MS) !== undefined
}

// Hands over keys and roster to exactly the device whose code was shown. False: the request is no
// longer open. The others hear of the new device with the next cycle.
export async function approveRequest(exchange: Exchange, request: string): Promise<boolean> {
  const { store, storage, now } = exchange
  const row = rowsOf(store).find(row => row.request === request)
  const known = knowledgeOf(store)
  const fleetKey = writingKey(known.keys, known.roster)
  if (!row?.keys || !row.commitment || !isOpen(row, now()) || isShutOut(store)) return false
  // Whoever was revoked since could have made the answer too, and open what is sealed now.
  if (!fleetKey || row.key !== fleetKey.key) return false

  // It never changes once it was written down.
  const keys = JSON.parse(row.keys) as PublicKeys
  const next = withMember(exchange, known, keys)
  const of: Request = { fleet: known.fleet, request }
  const { key } = answerTo(of, row.commitment, keyBytes(fleetKey))
  const file = welcomeFile(of, key, keys, {
    statements: next.statements.map(({ text, signature }) => ({ text, signature })),
    keys: next.keys,
    read: headsKnown(store),
  })
  await storage.write(joinPath(request, 'approved'), file)
  store.write(() => {
    remember(store, next)
    store.run('UPDATE sync_requests SET approval = ? WHERE request = ?', file, request)
  })
  return true
}

// For every device of the fleet.
export async function rejectRequest({ store, storage }: Exchange, request: string): Promise<void> {
  if (!rowsOf(store).some(row => row.request === request)) return
  await storage.write(joinPath(request, 'closed'), plainFile('join', {}))
  store.run('UPDATE sync_requests SET is_closed = 1 WHERE request = ?', request)
}

function takeUp({ store, now }: Exchange, request: string): void {
  const key = currentKey(knowledgeOf(store))
  if (!key) return
  const sql = 'INSERT INTO sync_requests (request, answered_at, key) VALUES (?, ?, ?)'
  store.run(sql, request, now(), key)
}

// The code, when it is known from now on.
async function exchangeKeys(
  { store, storage }: Exchange,
  { request, key, code, ...row }: Row,
  steps: Parameters<typeof ensureFile>[4],
): Promise<string | null> {
  const known = knowledgeOf(store)
  if (code || key !== currentKey(known)) return null
  const read = async <Content>(schema: z.ZodType<Content>, step: Parameters<typeof joinPath>[1]) =>
    readPlain('join', schema, await storage.read(joinPath(request, step)))
  const commitment = row.commitment ?? (await read(AskedSchema, 'asked'))?.commitment
  if (!commitment) return null
  // From now on nothing else can be revealed.
  store.run('UPDATE sync_requests SET commitment = ? WHERE request = ?', commitment, request)

  const of: Request = { fleet: known.fleet, request }
  const { answer } = answerTo(of, commitment, Buffer.from(key, 'base64'))
  await ensureFile(storage, request, 'answered', plainFile('join', answer), steps)
  const revealed = await read(RevealedSchema, 'revealed')
  if (!revealed || commitmentTo(of, revealed) !== commitment) return null
  // A device that has another key of the fleet may have answered first: then that one lets in.
  const first = await read(AnswerSchema, 'answered')
  if (first?.key !== answer.key || first.random !== answer.random) return null
  // An old request, shown once more.
  if (known.roster.members.has(nodeOfKeys(revealed.keys))) return null
  const found = codeOf(of, answer, revealed)
  store.run(
    'UPDATE sync_requests SET code = ?, keys = ? WHERE request = ?',
    found,
    JSON.stringify(revealed.keys),
    request,
  )
  return found
}

function isOpen({ answered_at, approval, is_closed, is_withdrawn }: Row, now: number): boolean {
  return isRecent(answered_at, now) && !approval && !is_closed && !is_withdrawn
}

function isRecent(timeMs: number, now: number): boolean {
  return Math.abs(now - timeMs) < HOUR_MS
}

function currentKey({ keys, roster }: Knowledge): string | null {
  return writingKey(keys, roster)?.key ?? null
}

function headsKnown(store: Store): Record<string, HeadName> {
  const read = store.all<HeadName & { node: string }>(
    'SELECT node, number, name FROM sync_read_heads WHERE number > 0',
  )
  const own = store.all<HeadName>(
    'SELECT number, name FROM sync_own_heads WHERE is_confirmed = 1 ORDER BY number DESC LIMIT 1',
  )
  const all = [...read, ...own.map(head => ({ ...head, node: ownNode(store) }))]
  return Object.fromEntries(all.map(({ node, number, name }) => [node, { number, name }]))
}

function rowsOf(store: Store): Row[] {
  return store.all<Row>('SELECT * FROM sync_requests ORDER BY answered_at, request')
}
