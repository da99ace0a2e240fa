import type { KeyObject } from 'node:crypto'
import type { SyncEnrollRequest } from '../../../shared/channels/sync'
import type { Store } from '../../store/store'
import type { Exchange } from '../fleet'
import type { HeadName } from '../log/head'
import { plainFile, readPlain } from '../log/plain-files'
import { keyBytes, writingKey } from '../roster/keys'
import { knowledgeOf, remember } from '../roster/knowledge'
import { withMember } from '../roster/members'
import { isShutOut } from '../roster/shut-out'
import { nodeOfKeys, ownNode } from '../self'
import { SHORT_BYTES } from '../storages/storage'
import {
  AnswerSchema,
  AskedSchema,
  behindAnswer,
  codeOf,
  commitmentTo,
  ensureFile,
  joinFiles,
  joinPath,
  makeAnswer,
  type Revealed,
  RevealedSchema,
  removeRequest,
  type Steps,
  welcomeFile,
} from './exchanged'

// The side of the fleet's devices, which answer by themselves and let in when a person says so
// (docs/sync.md: J1, J2).

const MINUTE_MS = 60 * 1000
const HOUR_MS = 60 * MINUTE_MS
const ANSWERS_AN_HOUR = 5
// Whether another device answered them or nobody.
const REQUESTS_AN_HOUR = 50

interface Row {
  request: string
  seen_at: number
  // The file, when this device answered.
  answer: Buffer | null
  // Known once the other device revealed its keys.
  code: string | null
  revealed: string | null
  approval: Buffer | null
  is_closed: number
  is_withdrawn: number
}

export interface Arrivals {
  // Requests whose code is known now.
  appeared: SyncEnrollRequest[]
  // J2. Not answered, since there were too many within the hour.
  areTooMany: boolean
}

export async function lookForRequests(exchange: Exchange): Promise<Arrivals> {
  const { store, storage, now } = exchange
  const arrivals: Arrivals = { appeared: [], areTooMany: false }
  if (isShutOut(store)) return arrivals
  const there = await joinFiles(storage)
  for (const { request, seen_at } of rowsOf(store)) {
    if (isRecent(seen_at, now())) continue
    await removeRequest(storage, request)
    store.run('DELETE FROM sync_requests WHERE request = ?', request)
    there.delete(request)
  }
  for (const row of takeUp(exchange, there, arrivals)) {
    const steps = there.get(row.request)
    if (!noteState(store, row, steps)) continue
    if (row.approval) await ensureFile(storage, row.request, 'approved', row.approval, steps)
    else if (!row.code && steps?.has('revealed')) {
      const code = await readRevealed(exchange, row.request)
      if (code) arrivals.appeared.push({ id: row.request, sas: code })
    } else if (!row.code && !(await answer(exchange, row, steps))) arrivals.areTooMany = true
  }
  return arrivals
}

// Those that wait for a person, oldest first.
export function openRequests(exchange: Pick<Exchange, 'store' | 'now'>): SyncEnrollRequest[] {
  return rowsOf(exchange.store).flatMap(row =>
    row.code && openedRequest(exchange, row) ? [{ id: row.request, sas: row.code }] : [],
  )
}

// A device has asked a moment ago, and its code isn't known yet.
export function isSomebodyWaiting({ store, now }: Pick<Exchange, 'store' | 'now'>): boolean {
  const sql = `SELECT 1 FROM sync_requests
    WHERE code IS NULL AND NOT is_closed AND NOT is_withdrawn AND seen_at > ?`
  return store.get(sql, now() - 2 * MINUTE_MS) !== undefined
}

// Hands over keys and roster to exactly the device whose code was shown. False: the request is no
// longer open. The others hear of the new device with the next cycle.
export async function approveRequest(exchange: Exchange, request: string): Promise<boolean> {
  const { store, storage } = exchange
  const row = rowsOf(store).find(row => row.request === request)
  const opened = row && !isShutOut(store) && openedRequest(exchange, row)
  if (!opened) return false
  const { revealed, key } = opened
  const known = withMember(exchange, knowledgeOf(store), revealed.keys)
  const file = welcomeFile({ fleet: known.fleet, request }, key, revealed.keys, {
    statements: known.statements.map(({ text, signature }) => ({ text, signature })),
    keys: known.keys,
    read: headsKnown(store),
  })
  await storage.write(joinPath(request, 'approved'), file)
  store.write(() => {
    remember(store, known)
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

function takeUp({ store, now }: Exchange, there: Map<string, Steps>, arrivals: Arrivals): Row[] {
  const known = new Set(rowsOf(store).map(({ request }) => request))
  for (const [request, steps] of there) {
    if (known.has(request) || !steps.has('asked')) continue
    if (known.size >= REQUESTS_AN_HOUR) {
      arrivals.areTooMany = true
      break
    }
    known.add(request)
    store.run('INSERT INTO sync_requests (request, seen_at) VALUES (?, ?)', request, now())
  }
  return rowsOf(store)
}

// False: nothing is to be done for it.
function noteState(store: Store, row: Row, steps: Steps | undefined): boolean {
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
  return !isClosed && !isWithdrawn
}

// False: it would be one too many. Two devices may answer at once: the new one says whose it took.
async function answer(
  { store, storage, now }: Exchange,
  { request, answer }: Row,
  steps: Steps | undefined,
): Promise<boolean> {
  if (answer) {
    await ensureFile(storage, request, 'answered', answer, steps)
    return true
  }
  const read = (step: 'answered' | 'asked') => storage.read(joinPath(request, step), SHORT_BYTES)
  if (steps?.has('answered') && readPlain('join', AnswerSchema, await read('answered'))) return true
  const asked = readPlain('join', AskedSchema, await read('asked'))
  const key = currentKey(store)
  if (!asked || !key) return true
  if (rowsOf(store).filter(({ answer }) => answer).length >= ANSWERS_AN_HOUR) return false
  const of = { fleet: knowledgeOf(store).fleet, request }
  const file = plainFile('join', makeAnswer(of, asked.commitment, key, now()))
  // Before it goes out: it counts also when this device is killed in between.
  store.run('UPDATE sync_requests SET answer = ? WHERE request = ?', file, request)
  await storage.write(joinPath(request, 'answered'), file)
  return true
}

// The code, when it is known from now on. It never changes.
async function readRevealed(exchange: Exchange, request: string): Promise<string | null> {
  const { store, storage } = exchange
  const file = await storage.read(joinPath(request, 'revealed'), SHORT_BYTES)
  const revealed = readPlain('join', RevealedSchema, file)
  if (!revealed || !keyBehind(exchange, request, revealed)) return null
  const { fleet, roster } = knowledgeOf(store)
  // An old request, shown once more.
  if (roster.members.has(nodeOfKeys(revealed.keys))) return null
  const code = codeOf({ fleet, request }, revealed)
  const sql = 'UPDATE sync_requests SET code = ?, revealed = ? WHERE request = ?'
  store.run(sql, code, JSON.stringify(revealed), request)
  return code
}

function openedRequest(
  exchange: Pick<Exchange, 'store' | 'now'>,
  { request, seen_at, revealed: text, approval, is_closed, is_withdrawn }: Row,
): { revealed: Revealed; key: KeyObject } | null {
  if (!text || approval || is_closed || is_withdrawn) return null
  if (!isRecent(seen_at, exchange.now())) return null
  const revealed = JSON.parse(text) as Revealed
  const key = keyBehind(exchange, request, revealed)
  return key && { revealed, key }
}

// J2. null: the answer that the new device took isn't the fleet's, or is an old one; or the fleet
// has a new key since. Whoever was revoked could open what is sealed for the old answer.
function keyBehind(
  { store, now }: Pick<Exchange, 'store' | 'now'>,
  request: string,
  revealed: Revealed,
): KeyObject | null {
  const of = { fleet: knowledgeOf(store).fleet, request }
  const fleetKey = currentKey(store)
  const behind = fleetKey && behindAnswer(of, commitmentTo(of, revealed), fleetKey, revealed.answer)
  return behind && isRecent(behind.time, now()) ? behind.key : null
}

function isRecent(timeMs: number, now: number): boolean {
  return Math.abs(now - timeMs) < HOUR_MS
}

function currentKey(store: Store): Buffer | null {
  const { keys, roster } = knowledgeOf(store)
  const key = writingKey(keys, roster)
  return key && keyBytes(key)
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
  return store.all<Row>('SELECT * FROM sync_requests ORDER BY seen_at, request')
}
