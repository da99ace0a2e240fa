/*
 * Builds small states by hand and checks what merging leaves of them. Short names such as "a3"
 * become real stamps, and the states made from them are merged in both orders, since two devices
 * that take in each other's state must end up alike. The last test does the same with random
 * states and compares whole results.
 */
import { describe, expect, it } from 'vitest'
import { Random } from '../../tests/sync/random'
import { covers, type LiveState, merge, type RecordState, tombstoneOf } from './merge'
import { mergeLists, NEVER } from './merge-lists'
import { nextStamp, type Stamps, timeOf } from './stamps'

describe('stamps', () => {
  it('R1: a stamp is greater than all before it, whatever the clock says', () => {
    // The clock stands still, goes back and turns negative on the way. Its last value is above all
    // earlier ones, so the final stamp has to carry exactly that time.
    let last = ''
    for (const clock of [5000, 5000, 3000, -1, 5000, 9000, 8999, Date.UTC(2026, 0)]) {
      const stamp = nextStamp(last, clock, 'a')
      expect(stamp > last).toBe(true)
      last = stamp
    }
    expect(timeOf(last)).toBe(Date.UTC(2026, 0))
  })

  it('R1: when the counter is full, the time goes on', () => {
    // Fills the four digits before the node with z. The next stamp comes from a, which sorts
    // before z, so only a later time can make it greater.
    const full = nextStamp('', 5000, 'z').replace(/0000\.z$/, 'zzzz.z')
    const next = nextStamp(full, 5000, 'a')
    expect([next > full, timeOf(next)]).toEqual([true, 5001])
  })
})

// "a3": the third thing that device a did.
const stamp = (short: string) => nextStamp('', Number(short.slice(1)), short.slice(0, 1))

function text(value: string, at: string, ...seen: string[]): LiveState['text'] {
  const stamps: Stamps = {}
  // The text's own stamp comes last and replaces an older one of the same device.
  for (const each of [...seen, at]) stamps[each.slice(0, 1)] = stamp(each)
  return { value, stamp: stamp(at), seen: stamps }
}

function item(live: Partial<LiveState>): RecordState {
  return { live: { fields: {}, text: null, ...live }, tombstone: null }
}

describe('texts', () => {
  // In the third case b3 wins over a2, but b has seen only a1 of a, so A counts as lost. In the
  // last one the stamps are equal and the greater value, B, holds from either side.
  it.each([
    ['b knew the text of a', text('A', 'a1'), text('B', 'b2', 'a1'), 'B', null],
    ['neither knew the other', text('A', 'a1'), text('B', 'b2'), 'B', 'A'],
    ['b knew an older one of a', text('A', 'a2'), text('B', 'b3', 'a1'), 'B', 'A'],
    ['both wrote the same', text('A', 'a1'), text('A', 'b2'), 'A', null],
    ['a copied store made one stamp twice', text('A', 'a1'), text('B', 'a1'), 'B', 'A'],
  ])('T2: %s', (_name, one, other, held, lost) => {
    for (const merged of [
      merge(item({ text: one }), item({ text: other })),
      merge(item({ text: other }), item({ text: one })),
    ]) {
      expect(merged.state.live?.text?.value).toBe(held)
      expect(merged.conflict?.lost.value ?? null).toBe(lost)
    }
  })
})

describe('deletions', () => {
  const field = (value: string, at: string) => ({ value, stamp: stamp(at) })
  // Its tombstone knows a1 for project and a2 in seen. A state goes only if both cover it, so one
  // unknown stamp such as b1 keeps it.
  const known = item({ fields: { project: field('first', 'a1') }, text: text('A', 'a2') })
  const deletion: RecordState = { live: null, tombstone: tombstoneOf(known) }

  it.each([
    ['what was known goes', known, false],
    [
      'a field that was changed meanwhile keeps it',
      item({ ...known.live, fields: { project: field('second', 'b1') } }),
      true,
    ],
    ['a text that was written meanwhile keeps it', item({ text: text('B', 'b1') }), true],
    [
      'so does one that is older than the deleted one and was never seen',
      item({ text: text('A', 'a2', 'b1') }),
      true,
    ],
  ])('D1: %s', (_name, state, stays) => {
    expect(merge(state, deletion).state.live !== null).toBe(stays)
    expect(merge(deletion, state).state.live !== null).toBe(stays)
  })
})

it('J6: what a device brought along when it joined is there again once that has given it a stamp', () => {
  // Time 0 puts this stamp below a1, so the side that has the entry is the newer one.
  const brought = nextStamp('', 0, '0')
  const without = { entries: new Map(), stamps: { '': NEVER, '/review': brought } }
  const entries = new Map([['review', { id: 'review' }]])
  const back = { entries, stamps: { '': NEVER, '/review': stamp('a1') } }
  for (const both of [mergeLists(without, back), mergeLists(back, without)]) {
    expect([...both.entries.keys()]).toEqual(['review'])
  }
})

it('R4: states merge to the same in any order and any number of times', () => {
  const random = new Random(4)
  const pick = () => random.pick(['a', 'b', 'c']) + (1 + random.below(5))
  // Copied stores write two texts under one stamp.
  const texts = new Map<string, LiveState['text']>()
  const someText = () => {
    const at = pick()
    // With the stamp in the value, Ab2 and Bb2 are two texts under b2, while Ab2 has the same seen
    // whenever it is drawn again.
    const value = random.pick(['A', 'B']) + at
    const known = texts.get(value) ?? text(value, at, pick(), pick())
    texts.set(value, known)
    return known
  }
  const someState = () => {
    const field = () => ({ value: random.pick(['x', 'y']), stamp: stamp(pick()) })
    return item({
      fields: { title: field(), project: field() },
      text: someText(),
    })
  }
  for (let round = 0; round < 200; round++) {
    const [one, two, three] = [someState(), someState(), someState()]
    const all = merge(merge(one, two).state, three).state
    // Changes order and grouping at once. toEqual ignores undefined properties, so a merged text
    // with an undefined without equals one that lacks it.
    expect(merge(one, merge(three, two).state).state).toEqual(all)
    expect(merge(all, two).state).toEqual(all)
    expect([one, two, three].every(state => covers(all, state))).toBe(true)
  }
})
