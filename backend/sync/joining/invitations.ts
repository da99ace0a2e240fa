import type { Locale } from '../../../shared/settings/record'
import { makePhrase } from '../../keys/phrases/phrase'
import { manifestStop, type Stop } from '../cycle'
import type { Exchange } from '../fleet'
import { headFiles, readHeads } from '../log/gather'
import { firstKnowledge, type Knowledge, remember } from '../roster/knowledge'
import { latestKnowledge, withMember, withoutInvitations } from '../roster/members'
import { isOut } from '../roster/shut-out'
import type { Invitation } from '../roster/statements'
import { newSelf, type Self, selfOf } from '../self'
import { enterFleet } from './enter'
import {
  type Key,
  keyBackups,
  readLockedKey,
  readOpenKey,
  removeKeyFile,
  writeLockedKey,
  writeOpenKey,
} from './key-files'

// Joining without another device at hand.

const PHRASE_WORDS = 8

// Why a device wasn't let in. 'no key': there is none, or it hasn't arrived whole. 'no head': the
// key lies there before what it opens.
export type Refusal = Stop | 'no key' | 'no head' | 'wrong key'

// null: this device belongs to the fleet now.
export async function joinByOpenKey(exchange: Exchange): Promise<Refusal | null> {
  const key = await readOpenKey(exchange.storage)
  return key ? joinBy(exchange, key) : 'no key'
}

// `phrase` as it was typed.
export async function joinByPhrase(exchange: Exchange, phrase: string): Promise<Refusal | null> {
  const key = await readLockedKey(exchange.storage, phrase)
  if (key === 'wrong key') return key
  return key ? joinBy(exchange, key) : 'no key'
}

// The following begin to hold when a cycle has told the others.

export async function storeOpenKey(exchange: Exchange): Promise<void> {
  if ((await keyBackups(exchange)).cloudKey) return
  const known = await latestKnowledge(exchange)
  const invitation = newSelf(exchange.randomId)
  await writeOpenKey(exchange.storage, keyOf(known, invitation))
  remember(
    exchange.store,
    withMember(exchange, known, invitation.publicKeys, { invitation: 'open' }),
  )
}

// In the place of an earlier phrase. It is kept nowhere.
export async function makeKeyPhrase(exchange: Exchange, locale: Locale): Promise<string> {
  const { store, storage } = exchange
  const known = await latestKnowledge(exchange)
  const phrase = makePhrase(PHRASE_WORDS, locale)
  const invitation = newSelf(exchange.randomId)
  await writeLockedKey(storage, keyOf(known, invitation), phrase)
  const others = withoutInvitations(exchange, known, 'phrase')
  remember(store, withMember(exchange, others, invitation.publicKeys, { invitation: 'phrase' }))
  return phrase
}

export async function removeKey(exchange: Exchange, kind: Invitation): Promise<void> {
  const { store, storage } = exchange
  remember(store, withoutInvitations(exchange, await latestKnowledge(exchange), kind))
  await removeKeyFile(storage, kind)
}

async function joinBy(exchange: Exchange, { fleet, secret }: Key): Promise<Refusal | null> {
  const { storage, randomId } = exchange
  const stop = await manifestStop(storage, fleet)
  if (stop) return stop
  const invitation = selfOf(Buffer.from(secret, 'base64'))
  const files = await headFiles(storage, [])
  if (files.size === 0) return 'no head'
  const { known, revoked } = readHeads(firstKnowledge(fleet), invitation, files)
  if (isOut(known, invitation.node, revoked)) return 'wrong key'
  const self = newSelf(randomId)
  enterFleet(exchange, self, withMember(exchange, known, self.publicKeys, {}, invitation))
  return null
}

function keyOf({ fleet }: Knowledge, { secret }: Self): Key {
  return { fleet, secret: Buffer.from(secret).toString('base64') }
}
