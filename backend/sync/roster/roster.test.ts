/*
 * Checks what roster comes out when devices hear signed statements in different orders, from
 * revoked members or from strangers. A small in-memory fleet keeps one Knowledge for each device.
 * Adding or revoking signs a statement and takes it into the author's own knowledge, and telling
 * merges one device's statements into another's. A device has to be added, which also tells it
 * what the author knows, before it can speak or tell. The tests then compare the unrevoked nodes
 * that a device knows of with the expected ones.
 */
import { expect, it } from 'vitest'
import { Random } from '../../../tests/sync/random'
import { newSelf, type Self } from '../self'
import { firstKnowledge, type Knowledge, withStatements } from './knowledge'
import { type Signed, type Statement, state } from './statements'

// One fleet, each of whose devices knows only what it was told.
class Fleet {
  readonly first: Statement
  /**
   * Keyed by the Self object itself, so the tests have to pass the same object each time.
   */
  private readonly known = new Map<Self, Knowledge>()
  /**
   * Makes each text differ. The time is always 0, so without it adding a device again by the same
   * author could give the same id, and the statement would be dropped as known.
   */
  private count = 0

  constructor(readonly founder: Self) {
    this.first = this.addition(founder, null, founder)
    this.known.set(founder, withStatements(firstKnowledge(this.first.id), [this.first]))
  }

  add(author: Self, device: Self): Statement {
    const by = this.speech(author)
    const statement = this.addition(device, by, author)
    this.say(author, statement)
    this.tell(author, device)
    return statement
  }

  revoke(author: Self, device: Self): Statement {
    // Only what the author has heard counts. An addition by the revoked device that hasn't reached
    // the author is missing from `staying`, and so it won't hold.
    const { roster, statements } = this.knownTo(author)
    const additions = roster.members.get(device.node)?.additions ?? []
    const staying = statements.flatMap(({ id, said }) =>
      said.kind === 'added' && said.by && additions.includes(said.by) ? [id] : [],
    )
    const random = String(this.count++)
    const by = this.speech(author)
    const statement = state({ kind: 'revoked', by, additions, staying, random }, author)
    this.say(author, statement)
    return statement
  }

  tell(from: Self, to: Self): void {
    const before = this.known.get(to) ?? firstKnowledge(this.first.id)
    this.known.set(to, withStatements(before, this.knownTo(from).statements))
  }

  knownTo(device: Self): Knowledge {
    return this.known.get(device)!
  }

  // Also when it was revoked: it goes on with the statement that once let it in.
  private speech(author: Self): string {
    const member = this.knownTo(author).roster.members.get(author.node)!
    // The roster goes through additions sorted by id, so the first one here has the lowest id and
    // needn't be the earliest.
    return member.speaksBy ?? member.additions[0]!
  }

  private say(author: Self, statement: Statement): void {
    this.known.set(author, withStatements(this.knownTo(author), [statement]))
  }

  private addition({ publicKeys: keys }: Self, by: string | null, author: Self): Statement {
    const random = String(this.count++)
    return state({ kind: 'added', by, keys, invitation: null, time: 0, random }, author)
  }
}

function devices(count: number): Self[] {
  let next = 0
  return Array.from({ length: count }, () => newSelf(() => `device ${next++}`))
}

function members({ roster }: Knowledge): string[] {
  return [...roster.members.values()]
    .flatMap(({ node, isRevoked }) => (isRevoked ? [] : [node]))
    .sort()
}

const nodes = (...selves: Self[]) => selves.map(({ node }) => node).sort()

it('K1: whatever order statements come in, the roster is the same', () => {
  const random = new Random(3)
  for (let run = 0; run < 10; run++) {
    const all = devices(7)
    const fleet = new Fleet(all[0]!)
    // Revoked devices remain in here, so they go on adding, revoking and telling.
    const inside = [all[0]!]
    for (let step = 0; step < 25; step++) {
      const [one, other] = [random.pick(inside), random.pick(inside)]
      // Undefined once all seven are inside. From then on steps only revoke, add again or tell.
      const newcomer = all[inside.length]
      if (newcomer && random.oneIn(3)) {
        fleet.add(one, newcomer)
        inside.push(newcomer)
      } else if (one !== other && random.oneIn(4)) fleet.revoke(one, other)
      else if (random.oneIn(6)) fleet.add(one, other)
      else fleet.tell(one, other)
    }
    const statements = inside.flatMap(device => fleet.knownTo(device).statements)
    const rosters = Array.from({ length: 4 }, () => {
      let known = firstKnowledge(fleet.first.id)
      const left = [...statements]
      const waiting: Signed[] = []
      while (left.length > 0) {
        // `waiting` is never emptied. A statement that comes before its author's addition is
        // dropped in that round, so it has to be offered again together with what it rests on.
        waiting.push(...left.splice(random.below(left.length), 1))
        // Heads carry whole histories, so nothing is told without what it rests on.
        if (random.oneIn(5) || left.length === 0) known = withStatements(known, waiting)
      }
      return known.roster
    })
    for (const roster of rosters) {
      // `revocationsInForce` follows the order in which statements came in, so it is sorted before
      // comparing.
      const sorted = ({ members, revocationsInForce }: typeof roster) => [
        [...members.values()].sort((a, b) => (a.node < b.node ? -1 : 1)),
        revocationsInForce.sort(),
      ]
      expect(sorted(roster)).toEqual(sorted(rosters[0]!))
    }
  }
})

it('K1: a revoked device lets nobody in, neither then nor once it is back', () => {
  const [founder, lost, before, after] = devices(4) as [Self, Self, Self, Self]
  const fleet = new Fleet(founder)
  fleet.add(founder, lost)
  fleet.add(lost, before)
  // The founder hears of `before` ahead of the revocation, which therefore lists that addition as
  // staying. The one of `after` comes later and isn't listed.
  fleet.tell(lost, founder)
  fleet.revoke(founder, lost)
  fleet.add(lost, after)
  fleet.tell(lost, founder)
  expect(members(fleet.knownTo(founder))).toEqual(nodes(founder, before))

  fleet.add(founder, lost)
  expect(members(fleet.knownTo(founder))).toEqual(nodes(founder, lost, before))
  // The lost device now speaks by its second addition, which nobody revoked, so this new statement
  // lets `after` in. The earlier one still names the revoked addition.
  fleet.add(lost, after)
  fleet.tell(lost, founder)
  expect(members(fleet.knownTo(founder))).toEqual(nodes(founder, lost, before, after))
})

it('K4: two devices that revoke each other are both out, until a third returns one', () => {
  const [founder, one, other] = devices(3) as [Self, Self, Self]
  const fleet = new Fleet(founder)
  fleet.add(founder, one)
  fleet.add(founder, other)
  // Without this the first device wouldn't know the other, and its revocation would name no
  // additions.
  fleet.tell(founder, one)
  fleet.revoke(one, other)
  fleet.revoke(other, one)
  fleet.tell(one, founder)
  fleet.tell(other, founder)
  expect(members(fleet.knownTo(founder))).toEqual(nodes(founder))
  fleet.add(founder, one)
  expect(members(fleet.knownTo(founder))).toEqual(nodes(founder, one))
})

it('S4: statements by strangers, in others’ names, or of another fleet say nothing', () => {
  const [founder, member, stranger] = devices(3) as [Self, Self, Self]
  const fleet = new Fleet(founder)
  const addition = fleet.add(founder, member)
  const by = addition.id
  const keys = stranger.publicKeys
  const said = { kind: 'added', by, keys, invitation: null, time: 0, random: '' } as const
  const genuine = state(said, member)
  // In turn: signed with the wrong key, changed after signing, two founding statements whose ids
  // aren't this fleet's, and a text that isn't JSON. The founding ones carry signatures that fit
  // their own keys, so only the id keeps them out.
  const attempts: Signed[] = [
    state(said, stranger),
    { ...genuine, text: genuine.text.replace('"time":0', '"time":1') },
    state({ ...said, by: null }, stranger),
    new Fleet(stranger).first,
    { text: 'nothing', signature: '' },
  ]
  const known = withStatements(fleet.knownTo(founder), attempts)
  expect(members(known)).toEqual(nodes(founder, member))
  // The first attempt had the same text and so the same id as this one. An id is noted only once
  // its signature holds, so the forged copy doesn't block the genuine one.
  expect(members(withStatements(known, [genuine]))).toEqual(nodes(founder, member, stranger))
})
