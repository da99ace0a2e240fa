/*
 * Passes the texts of one field from sender to receiver, and checks that each comes out whole and
 * that a receiver which missed one throws. Each end remembers the last long text of the field, so
 * the order of the bodies is part of the test.
 */
import { expect, it } from 'vitest'
import { ReceivedTexts, type Repeat, SentTexts } from './repeated-texts'

const long = (from: number) =>
  Array.from({ length: 3000 }, (_, line) => `<p>${from + line} 😀</p>`).join('')

it('brings over each text whole, whatever was changed in it', () => {
  const [sender, receiver] = [new SentTexts(), new ReceivedTexts()]
  const page = long(0)
  const sizes = [
    page,
    page,
    `${page.slice(0, 9000)}вставка${page.slice(9000)}`,
    // Half of a pair stays, and the repeated part could be counted from both ends.
    page.replace('999 😀', '999 😁'),
    page.replace('<p>7 😀</p>', '<p>7 😀</p><p>7 😀</p>'),
    page.replace('<p>7 😀</p>', ''),
    'коротко',
    `${page}конец`,
    long(5000),
    '',
    `начало${long(5000)}`,
  ].map(body => {
    // Short bodies are not remembered: the page with an ending is compared with the long text
    // before "коротко", and the last body with the one before the empty text.
    const { payload, repeats } = sender.next('items:update', { id: 'a', body })
    // As it travels.
    const arrived = JSON.parse(JSON.stringify({ payload, repeats })) as {
      payload: unknown
      repeats?: Repeat[]
    }
    expect(receiver.whole('items:update', arrived.payload, arrived.repeats)).toEqual({
      id: 'a',
      body,
    })
    return JSON.stringify(payload).length
  })
  expect(Math.max(...sizes.slice(1, 3))).toBeLessThan(100)
})

it('refuses the change of a text that it never had', () => {
  const [sender, receiver] = [new SentTexts(), new ReceivedTexts()]
  const receive = (body: string) => {
    const { payload, repeats } = sender.next('items:update', { body })
    return receiver.whole('items:update', payload, repeats)
  }
  receive(long(0))
  // This change never reaches the receiver. It still holds 40,890 characters when the next one
  // names 40,897 as the length before, and that mismatch throws.
  sender.next('items:update', { body: `${long(0)}пропало` })
  expect(() => receive(`${long(0)}пропало и это`)).toThrow()
})
