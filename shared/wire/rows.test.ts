/*
 * Sends lists of rows as JSON texts through the messages of a long list, and compares what the
 * receiver puts together with what went in. Sender and receiver both work from the list before, so
 * each send also tests the state that the last one left.
 */
import { expect, it } from 'vitest'
import { decodeFrame, encodeList, type Message } from './frames'
import { JsonRows, ReceivedRows, type RowEntry, SentRows } from './rows'

interface Row {
  id: number
  name: string
}

function connection() {
  const sent = new SentRows()
  const received = new ReceivedRows()
  return (rows: Row[]) => {
    const texts = rows.map(row => JSON.stringify(row))
    const messages: Message[] = [...encodeList(7, sent.next(new JsonRows(texts)))]
    // Flattens one level only, so the places of known rows stay pairs.
    const list = messages.flatMap(message => (decodeFrame(message) as { list: RowEntry[] }).list)
    return { list: received.next(list), messages }
  }
}

const rows = Array.from({ length: 2500 }, (_, id) => ({ id, name: `Запись ${id}` }))

it('brings a long list in pieces, and then only what is new in it', () => {
  const send = connection()
  const first = send(rows)
  // 2500 entries go as 1000, 1000 and 500.
  expect(first.messages.map(message => decodeFrame(message).kind)).toEqual([
    'part',
    'part',
    'answer',
  ])
  expect(first.list).toEqual(rows)

  const changed = { id: 1200, name: 'Другая' }
  const later = [changed, ...rows.filter(({ id }) => id !== 1200 && id !== 7)]
  // What the page does with its list is its own affair.
  first.list.reverse()
  const second = send(later)
  expect(second.list).toEqual(later)
  // Four entries are enough: the changed row, then the places 0 to 7, 8 to 1200 and 1201 to 2500.
  expect(second.messages.join('').length).toBeLessThan(200)
  // The list was reversed, so its last row is row 0. Being the same object shows that it was kept
  // and not made again.
  expect(second.list[1]).toBe(first.list.at(-1))
})

it.each([
  ['none', []],
  ['the same', rows],
  ['another order', [...rows].reverse()],
  ['others', rows.map(row => ({ ...row, name: 'x' }))],
  ['a row twice', [...rows.slice(0, 3), ...rows.slice(0, 3)]],
])('brings %s after a list', (_name, next) => {
  const send = connection()
  send(rows)
  expect(send(next).list).toEqual(next)
  // The way back starts from the list just sent, so both ends must have kept the same one.
  expect(send(rows).list).toEqual(rows)
})

it('brings more rows than fit on a stack', () => {
  const send = connection()
  const many = Array.from({ length: 200_000 }, (_, id) => ({ id, name: '' }))
  expect(send(many).list).toHaveLength(many.length)
})

it('brings a list whole, however it has changed', () => {
  const send = connection()
  let seed = 1
  // A fixed seed gives the same changes in every run. For an empty list the result is NaN, which
  // splice takes as 0.
  const random = (below: number) => {
    seed = (seed * 48_271) % 0x7fffffff
    return seed % below
  }
  let list = rows.slice(0, 30)
  let made = rows.length
  for (let round = 0; round < 500; round++) {
    list = [...list]
    for (let change = random(4); change > 0; change--) {
      const [row] = list.splice(random(list.length), random(2))
      if (row && random(2)) list.unshift(row)
      if (random(2)) list.splice(random(list.length + 1), 0, { id: made++, name: 'Новая' })
    }
    expect(send(list).list).toEqual(list)
  }
})
