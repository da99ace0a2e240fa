/*
 * Checks how reports leave the program, against a real HTTP server started anew for each test. The
 * server notes each request in `taken` and then lets `answer` respond, so a test sets `answer`
 * before it sends. Some tests go through a test backend, others use `ReportSender` directly, and a
 * fake `openUrl` catches the mail links.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../testing'
import { ReportSender } from './report-sender'

// A real service on this machine: each test says how it answers.
let answer: (response: ServerResponse, request: IncomingMessage) => void
let taken: { method?: string | undefined; body: string }[]
let server: Server
let service: string
let program: TestBackend | null

beforeEach(async () => {
  taken = []
  program = null
  server = createServer(async (request, response) => {
    // The body is read to its end first, so a request counts even when the answer is a dropped
    // connection.
    taken.push({ method: request.method, body: await text(request) })
    answer(response, request)
  })
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  service = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
})
afterEach(() => {
  program?.close()
  // `close` alone would wait for requests that are still open, such as one that got no answer.
  server.closeAllConnections()
  server.close()
})

const status = (code: number, location?: string) => (response: ServerResponse) =>
  response.writeHead(code, location ? { Location: location } : {}).end('{}')

it('hands the report over exactly as the page gave it, and nothing else', async () => {
  program = startTestBackend({ reports: { email: 'a@example.org', service } })
  answer = status(202)
  const jpeg = Buffer.from('\xff\xd8\xff and so on', 'latin1').toString('base64')
  const report = 'Не открылась страница\n\n--\nZelkora 1.0.0'
  expect(await program.invoke('feedback:send', { report, shot: jpeg })).toEqual({ ok: true })
  expect(await program.invoke('feedback:send', { report })).toEqual({ ok: true })
  expect(taken.map(({ body }) => JSON.parse(body))).toEqual([{ report, shot: jpeg }, { report }])

  // Valid base64, but not of a JPEG: it is refused before anything is sent, so `taken` stays at
  // two.
  const text = Buffer.from('the text of a page').toString('base64')
  const refused = await program.invoke('feedback:send', { report, shot: text })
  expect(refused).toEqual({ ok: false, kind: 'invalid' })
  expect(taken).toHaveLength(2)
})

it.each<[string, string, typeof answer]>([
  ['wants no more for now', 'rate-limited', status(429)],
  ['refuses', 'rejected', status(400)],
  ['fails', 'unknown', status(502)],
  ['sends elsewhere', 'rejected', status(302, '/thanks')],
  ['drops the connection', 'unknown', response => response.destroy()],
  ['says nothing', 'unknown', () => {}],
])('is told the truth when the service %s', async (_name, kind, behaviour) => {
  answer = behaviour
  const sender = new ReportSender(service, 300)
  expect(await sender.send({ report: 'а' })).toEqual({ ok: false, kind })
  // One request for the redirect too: following it to /thanks would reach this same server and
  // make two.
  expect(taken).toHaveLength(1)
  // The same sender is used again: a failure must not leave it busy.
  answer = status(200)
  expect(await sender.send({ report: 'а' })).toEqual({ ok: true })
})

it('sends one report at a time', async () => {
  const sender = new ReportSender(service)
  answer = status(200)
  // Not awaited yet, so that it is still under way when the second one comes.
  const first = sender.send({ report: 'а' })
  expect(await sender.send({ report: 'б' })).toEqual({ ok: false, kind: 'busy' })
  expect(await first).toEqual({ ok: true })
})

it('hands a report to the mail program as one link', async () => {
  const opened: string[] = []
  // `push` returns the new length: the first link gets true (1), the second false (2).
  program = startTestBackend({
    reports: { email: 'a@example.org' },
    desktop: { openUrl: async url => opened.push(url) === 1 },
  })
  await program.invoke('feedback:mail', { report: 'one & two\n?subject=three' })
  const link = new URL(opened[0] ?? '')
  expect(link.pathname).toBe('a@example.org')
  expect(link.searchParams.getAll('body')).toEqual(['one & two\n?subject=three'])
  expect(link.searchParams.getAll('subject')).toHaveLength(1)
  await expect(program.invoke('feedback:mail', { report: 'а' })).rejects.toThrow('почтовую')
  // Each letter takes six characters of the link.
  await expect(program.invoke('feedback:mail', { report: 'ю'.repeat(400) })).rejects.toThrow()
  // The long report, 2400 characters once encoded, was refused before `openUrl` was called.
  expect(opened).toHaveLength(2)
})

it('sends nothing anywhere without an address', async () => {
  // Were a link opened, the error would say "opened" and not match the text expected below.
  program = startTestBackend({ desktop: { openUrl: () => Promise.reject(new Error('opened')) } })
  expect(program.invoke('app:about').reports).toBeNull()
  const answer = await program.invoke('feedback:send', { report: 'а' })
  expect(answer).toEqual({ ok: false, kind: 'rejected' })
  await expect(program.invoke('feedback:mail', { report: 'а' })).rejects.toThrow('скопируйте')
})
