/*
 * Checks how two changed copies of a value are put together over what both began with, and where a
 * dragged row ends up. Lists are written as short strings that `list` turns into entries and
 * `textOf` turns back, so a failure shows two readable lines. Tables pin single outcomes, and one
 * test goes through pairs of moves.
 */
import { describe, expect, it } from 'vitest'
import { mergeChanges, orderAfterDrag } from './merge-changes'
import { moveAmong } from './merge-orders'

// "a b+ c": entries by their ids, each with a tick or without.
const list = (text: string) =>
  text.split(' ').flatMap(word => {
    // `c:new+` gives id `c`, text `new` and a tick; a bare `a` has its id as its text. An empty
    // string splits into one empty word without an id, and so becomes an empty list.
    const [, id = '', text = id, tick = ''] = /^(\w*?)(?::(\w+))?(\+?)$/.exec(word) ?? []
    return id ? { id, text, done: tick === '+' } : []
  })
const textOf = (entries: ReturnType<typeof list>) =>
  entries
    .map(({ id, text, done }) => `${id}${text === id ? '' : `:${text}`}${done ? '+' : ''}`)
    .join(' ')

describe('a list that two have changed', () => {
  // Columns: name, began, mine, stored, merged. In `moves only what was dragged` mine took `d` to
  // the front, and stored has `b` before `a`: the ids known to all become `d b a c`, then the new
  // `x` follows its neighbour `c`.
  it.each([
    ['keeps what only the other one did', 'a b c', 'a b c', 'c a+ d', 'c a+ d'],
    ['is mine when the other one did nothing', 'a b c', 'c:new d a', 'a b c', 'c:new d a'],
    ['keeps what both added, the earlier first', 'a', 'a x', 'a y', 'a y x'],
    ['keeps what both put into an empty one', '', 'x', 'y', 'y x'],
    ['keeps what both added before the last one', 'a z', 'a x z', 'a y z', 'a y x z'],
    ['keeps what both did to different entries', 'a b c', 'a+ b', 'a b:new c', 'a+ b:new'],
    ['keeps what both did to one entry', 'a', 'a+', 'a:aaa', 'a:aaa+'],
    ['leaves no tick at what the other one made of the entry', 'a', 'a+', 'a:new', 'a:new'],
    ['holds to the later of two texts', 'a', 'a:mine', 'a:theirs', 'a:mine'],
    ['brings back what was changed, in its place', 'a b c', 'a b+ c', 'a c', 'a b+ c'],
    ['leaves away what was only dragged', 'a b c', 'b a c', 'a c', 'a c'],
    ['takes out what the other one changed', 'a b c', 'a c', 'a b+ c', 'a c'],
    ['keeps what the other one wrote in', 'a b c', 'c', 'a b:new c+', 'b:new c+'],
    ['moves only what was dragged', 'a b c d', 'd a b c', 'b a c x d', 'd b a c x'],
    ['has what both dragged where I put it', 'a b c d', 'b c a d', 'b c d a', 'b c a d'],
    ['finds a place where the neighbour is gone', 'a b c', 'a b x c', 'a c', 'a x c'],
    ['takes a request that comes twice once', 'a b', 'a x b', 'a x b y', 'a x b y'],
    ['keeps an order that is already stored', 'a b c d e', 'b a d e c', 'b a d e c', 'b a d e c'],
    ['loses nothing where an id stands twice', 'a a:two', 'a a:two b', 'a+ a:two', 'a+ a:two b'],
    ['can begin and end empty', '', 'a', '', 'a'],
  ])('%s', (_name, began, mine, stored, merged) => {
    const sides = { began: list(began), mine: list(mine), stored: list(stored) }
    expect(textOf(mergeChanges(sides))).toBe(merged)
  })
})

// The strings in `days` are their own ids: mine took out `0` and added `5`, stored added `1`, and
// the later `5` lands behind that.
it('records are put together by their fields, with the lists in them', () => {
  const red = { name: 'Баг', color: 'red' }
  expect(
    mergeChanges<object>({
      began: { theme: 'light', days: ['0', '6'], labels: [red], gone: 1 },
      mine: { theme: 'dark', days: ['6', '5'], labels: [red, { name: 'Новая', color: 'blue' }] },
      stored: { theme: 'light', days: ['0', '6', '1'], labels: [{ ...red, name: 'баг' }], gone: 1 },
    }),
  ).toEqual({
    theme: 'dark',
    days: ['6', '1', '5'],
    labels: [
      { name: 'баг', color: 'red' },
      { name: 'Новая', color: 'blue' },
    ],
  })
})

it('of two moves neither is lost, whichever they are', () => {
  const began = ['a', 'b', 'c', 'd', 'e']
  const moves = began.flatMap((id, from) =>
    began.flatMap((_, to) =>
      from === to ? [] : [{ id, order: began.toSpliced(from, 1).toSpliced(to, 0, id) }],
    ),
  )
  // "b a": b stands before a since then.
  const changed = (order: string[]) =>
    order.flatMap((id, at) =>
      order.slice(at + 1).flatMap(other => (other < id ? [`${id} ${other}`] : [])),
    )
  for (const mine of moves) {
    // Two drags of the same id are left out: there the later place holds, and the earlier wish can
    // be lost.
    for (const stored of moves.filter(({ id }) => id !== mine.id)) {
      const merged = mergeChanges({ began, mine: mine.order, stored: stored.order })
      const wanted = [...changed(mine.order), ...changed(stored.order)]
      expect(changed(merged)).toEqual(expect.arrayContaining(wanted))
    }
  }
})

// In the second case `c` behind `a` would leave `b a c` as it was. Since `a` and `b` have changed
// places, `c` goes before `b` instead: `c b a`.
it.each([
  ['goes behind its new neighbour', 'a b c d', 'c a b d', 'c', 'c a b d'],
  [
    'passes the second neighbour where the first one stands behind that',
    'b a c',
    'a c b',
    'c',
    'c b a',
  ],
  ['stays when the request comes twice', 'a c b x', 'a c b', 'c', 'a c b x'],
])('a row that is dropped between two others %s', (_name, stored, shown, dragged, order) => {
  const numbers = new Map(stored.split(' ').map((id, number) => [id, number]))
  expect(orderAfterDrag(numbers, shown.split(' '), dragged).join(' ')).toBe(order)
})

it('a row goes where the line was among those that two computers gave the same number', () => {
  // Work and Дом share a number, so the shown order decides between them: Дом, Work, Сад. Then Сад
  // moves behind Дом.
  const numbers = new Map([
    ['Work', 1],
    ['Дом', 1],
    ['Сад', 2],
  ])
  const shown = ['Дом', 'Сад', 'Work']
  expect(orderAfterDrag(numbers, shown, 'Сад')).toEqual(shown)
})

it('an order moves only what was dragged', () => {
  // `c` stays before `b`, as it wasn't dragged. `d` and `a` belong behind `b`, but also behind
  // `y`, which already stands there.
  const order = moveAmong(['x', 'a', 'c', 'b', 'y'], ['b', 'd', 'a', 'c'], new Set(['d', 'a']))
  expect(order).toEqual(['x', 'c', 'b', 'y', 'd', 'a'])
})
