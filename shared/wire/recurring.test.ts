/*
 * Sends answers through real frames from one end of a connection to the other, and checks that
 * lists arrive whole while messages stay small and unread lists stay unmade. Both ends compare
 * with the answer before, so within a test each send builds on the earlier ones.
 */
import { expect, it } from 'vitest'
import { decodeFrame, encodeFrame } from './frames'
import { isMade } from './late-lists'
import { PackedRows, ReceivedAnswers, Recurring, SentAnswers } from './recurring'

interface Row {
  title: string
  type?: string
}

/**
 * A row without a type holds one value only, and the reader fills in "note" from the usual ones.
 */
const list = (...rows: Row[]) =>
  new PackedRows<Row>(
    ['title', 'type'],
    { type: 'note' },
    rows.map(row => `,${JSON.stringify([row.title, ...(row.type ? [row.type] : [])])}`),
  )

function connection() {
  const sent = new SentAnswers()
  const received = new ReceivedAnswers()
  return (answer: object) => {
    const next = sent.next('today', new Recurring(answer))
    const message = encodeFrame({ kind: 'answer', id: 1, ...next })
    const frame = decodeFrame(message) as typeof next
    // Its reader sees an answer like any other.
    const read = received.next('today', frame.answer, frame.lists) as { notes: object }
    return { size: message.length, read }
  }
}

it('sends of its lists what is new, and makes rows of those that are looked at', () => {
  const send = connection()
  const many = Array.from({ length: 3000 }, (_, id) => ({ title: `Запись ${id} "о делах"` }))
  const home = list(...many)
  const first = send({ date: '1', notes: { home, work: list({ title: 'Дело' }) }, folders: [1] })
  // Has to come before the comparison below, which reads the list and so makes its rows.
  expect(isMade(first.read.notes as never, 'home')).toBe(false)
  expect(first.read).toEqual({
    date: '1',
    notes: {
      home: many.map(row => ({ ...row, type: 'note' })),
      work: [{ title: 'Дело', type: 'note' }],
    },
    folders: [1],
  })

  // Half a letter, as a text can hold it that was cut somewhere.
  const added = { title: 'Новая \ud83d', type: 'task' }
  const rows = many.toSpliced(1500, 1, added)
  const second = send({ date: '2', notes: { home: list(...rows), gone: list(added) }, folders: [] })
  expect(second.size).toBeLessThan(400)
  expect(second.read).toEqual({
    date: '2',
    notes: { home: rows.map(row => ({ type: 'note', ...row })), gone: [added] },
    folders: [],
  })

  // The pieces are equal strings in a new array, so of this list only field and name travel, and
  // the page hands on the one already read above.
  const third = send({ notes: { home: list(...rows) }, diagrams: { home } })
  // One that says the same is the same, whatever it was made of.
  expect(isMade(third.read.notes as never, 'home')).toBe(true)
  expect(third.read.notes).toEqual({ home: rows.map(row => ({ type: 'note', ...row })) })
})

it('sends no row again that others have come between', () => {
  const send = connection()
  const rows = Array.from({ length: 3000 }, (_, id) => ({ title: `Запись ${id} "о делах"` }))
  const { size } = send({ notes: { home: list(...rows) } })
  // Puts in 100 rows and takes out 6, which leaves 3094. The list after it swaps two blocks of
  // this one, since the sender compares with what it sent last.
  const more = rows.flatMap((row, id) =>
    id % 30 === 7 ? [row, { title: `Новая ${id}` }] : id % 500 === 3 ? [] : row,
  )
  const moved = [...more.slice(2000), ...more.slice(0, 2000)]
  for (const next of [more, moved]) {
    const sent = send({ notes: { home: list(...next) } })
    expect(sent.size).toBeLessThan(size / 20)
    expect(sent.read.notes).toEqual({ home: next.map(row => ({ ...row, type: 'note' })) })
  }
})

it('puts a list together that nobody has read for long', () => {
  const send = connection()
  let rows: Row[] = []
  // Each round puts one more step on the unread text. Rounds 50 and 101 reach step 51, where it is
  // put together at once, so the read at the end goes back 18 steps and not 120.
  for (let round = 0; round < 120; round++) {
    rows = rows.toSpliced(round % 7, round % 3 === 2 ? 1 : 0, { title: `Страница ${round}` })
    const { read } = send({ notes: { home: list(...rows) } })
    if (round === 119)
      expect(read.notes).toEqual({ home: rows.map(row => ({ ...row, type: 'note' })) })
  }
})

it('keeps a letter whole of which only one half has changed', () => {
  const send = connection()
  // These faces share their first UTF-16 unit. The last two titles have 18,000 units, enough to go
  // as bytes, but a piece cut inside a pair must stay text.
  for (const title of ['a 😀 b', 'a 😁 b', 'a 🙁 b'.repeat(3000), 'a 🙂 b'.repeat(3000)]) {
    expect(send({ notes: { home: list({ title }) } }).read.notes).toEqual({
      home: [{ title, type: 'note' }],
    })
  }
})
