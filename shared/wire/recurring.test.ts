import { expect, it } from 'vitest'
import { ReceivedAnswers, Recurring, SentAnswers } from './recurring'

it('sends a list again only when it is another one', () => {
  const sent = new SentAnswers()
  const received = new ReceivedAnswers()
  const send = (answer: object) => {
    const message = JSON.stringify(sent.next('today', new Recurring(answer)))
    const { answer: rest, known } = JSON.parse(message)
    return { message, answer: received.next('today', rest, known) }
  }
  const home = [{ title: 'Дом' }]
  const first = { date: '1', notes: { home, work: [{ title: 'Дело' }], gone: [{}] }, folders: [1] }
  expect(send(first).answer).toEqual(first)

  const second = { date: '2', notes: { home, work: [{ title: 'Другое' }] }, folders: [] }
  const { message, answer } = send(second)
  expect(answer).toEqual(second)
  expect(message).not.toContain('Дом')

  const third = { date: '3', notes: { home, gone: [] }, diagrams: { home } }
  expect(send(third).answer).toEqual(third)
})
