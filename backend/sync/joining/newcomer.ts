import type { EnrollApplyResult } from '../../../shared/channels/sync'
import type { Store } from '../../store/store'
import type { Stop } from '../cycle'
import type { Exchange } from '../fleet'
import { readManifest } from '../log/manifest'
import { plainFile, readPlain } from '../log/plain-files'
import { firstKnowledge, withFleetKeys, withStatements } from '../roster/knowledge'
import { SECRET_LENGTH } from '../roster/members'
import { newSelf, selfOf } from '../self'
import { SHORT_BYTES } from '../storages/storage'
import { enterFleet } from './enter'
import {
  type Answer,
  AnswerSchema,
  ApprovedSchema,
  type Committed,
  codeOf,
  commitmentTo,
  ensureFile,
  joinFiles,
  joinPath,
  openWelcome,
  type Request,
  type Revealed,
  removeRequest,
} from './exchanged'

// The side of the device that wants to join by a code (docs/sync.md: J1). Until it is let in, it
// stays what it was.

const HOUR_MS = 60 * 60 * 1000

interface Row extends Request {
  secret: Buffer
  random: string
  asked_at: number
  // The first that came. None other counts.
  answer: string | null
  is_applied: number
}

// In the place of an earlier request. null: done.
export async function askToJoin(exchange: Exchange): Promise<Stop | null> {
  const { store, storage, now, randomId } = exchange
  const manifest = await readManifest(storage)
  if (manifest.kind === 'newer') return 'newer program'
  if (manifest.kind !== 'whole') return 'no storage'
  await withdrawRequest(exchange)
  const { secret } = newSelf(randomId)
  store.run(
    `REPLACE INTO sync_joining (id, request, fleet, secret, random, asked_at)
     VALUES (1, ?, ?, ?, ?, ?)`,
    randomId(16),
    manifest.fleet,
    secret,
    randomId(SECRET_LENGTH),
    now(),
  )
  await goOn(exchange)
  return null
}

// Empty until a device of the fleet answered.
export async function codeToCompare(exchange: Exchange): Promise<string> {
  const row = await goOn(exchange)
  const revealed = row && revealedBy(row)
  return revealed ? codeOf(row, revealed) : ''
}

// Looks whether it was let in. Asked again after that, it says so again.
export async function applyApproval(exchange: Exchange): Promise<EnrollApplyResult> {
  const { store, storage } = exchange
  if (rowOf(store)?.is_applied) return { applied: true }
  const row = await goOn(exchange)
  const revealed = row && revealedBy(row)
  if (!revealed) return { applied: false }
  const file = await storage.read(joinPath(row.request, 'approved'))
  const approved = readPlain('join', ApprovedSchema, file)
  if (!approved || !isPresent(store, row)) return { applied: false }

  const self = selfOf(row.secret)
  const welcome = openWelcome(row, self.sealingKey, revealed.answer, approved.box)
  const first = firstKnowledge(row.fleet)
  const known = welcome && withFleetKeys(withStatements(first, welcome.statements), welcome.keys)
  if (!known?.roster.members.get(self.node)?.speaksBy) {
    await withdrawRequest(exchange)
    return { applied: false, mismatch: true }
  }
  store.write(() => {
    enterFleet(exchange, self, known, welcome?.read)
    store.run('UPDATE sync_joining SET is_applied = 1')
  })
  // What stays there is removed by the others within an hour.
  await removeRequest(storage, row.request).catch(() => {})
  return { applied: true }
}

export function hasJoined(store: Store): boolean {
  return rowOf(store)?.is_applied === 1
}

// Changes nothing once it was let in.
export async function withdrawRequest({ store, storage }: Exchange): Promise<void> {
  const row = rowOf(store)
  if (!row || row.is_applied) return
  store.run('DELETE FROM sync_joining')
  await removeRequest(storage, row.request)
}

// Writes what is this device's turn, and what got lost. null: there is no such request any more.
async function goOn({ store, storage, now }: Exchange): Promise<Row | null> {
  const row = rowOf(store)
  if (!row || row.is_applied || Math.abs(now() - row.asked_at) >= HOUR_MS) return null
  const { request } = row
  const there = (await joinFiles(storage)).get(request)
  const asked = plainFile('join', { commitment: commitmentTo(row, committedBy(row)) })
  await ensureFile(storage, request, 'asked', asked, there)
  if (!row.answer) {
    const file = await storage.read(joinPath(request, 'answered'), SHORT_BYTES)
    const answer = readPlain('join', AnswerSchema, file)
    if (answer) {
      const sql = 'UPDATE sync_joining SET answer = ? WHERE request = ? AND answer IS NULL'
      store.run(sql, JSON.stringify(answer), request)
    }
  }
  const current = rowOf(store)
  if (current?.request !== request) return null
  const revealed = revealedBy(current)
  if (revealed) {
    await ensureFile(storage, request, 'revealed', plainFile('join', revealed), there)
  }
  return isPresent(store, row) ? current : null
}

function committedBy({ secret, random }: Row): Committed {
  return { keys: selfOf(secret).publicKeys, random }
}

// null: nobody has answered yet.
function revealedBy(row: Row): Revealed | null {
  return row.answer ? { ...committedBy(row), answer: JSON.parse(row.answer) as Answer } : null
}

// It wasn't replaced or withdrawn meanwhile.
function isPresent(store: Store, { request }: Row): boolean {
  return rowOf(store)?.request === request
}

function rowOf(store: Store): Row | undefined {
  return store.get<Row>('SELECT * FROM sync_joining')
}
