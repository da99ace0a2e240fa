import type { IncomingMessage } from 'node:http'
import type { WebSocket } from 'ws'
import type { Backend } from '../../backend/backend'
import type { Sender } from '../../backend/basis'
import { CREATIONS } from '../../shared/wire/creations'
import { leaveOutEcho } from '../../shared/wire/echo'
import { decodeFrame, encodeFrame, encodeList } from '../../shared/wire/frames'
import { Recurring, SentAnswers } from '../../shared/wire/recurring'
import { ReceivedTexts } from '../../shared/wire/repeated-texts'
import { JsonRows, SentRows } from '../../shared/wire/rows'
import { isOfWindow } from './access'

// What pages reach of the backend.
export type PageBackend = Pick<Backend, 'request' | 'onEvent' | 'pageGone' | 'pageStart'>

// Who opened the socket: the bridge names its page and a new id for each page load,
// and keeps both when it connects again. In another browser it names the tab, too.
export function senderOf(request: IncomingMessage): Sender | null {
  const query = new URLSearchParams(request.url?.split('?')[1])
  const id = query.get('load') ?? ''
  const page = query.get('page')
  const tab = query.get('tab') ?? id
  if (![id, tab].every(each => /^[\w-]{8,64}$/.test(each))) return null
  if (page !== 'main' && page !== 'capture') return null
  return isOfWindow(request) ? { id, page } : { id, page, tab }
}

// What a page asks by the address of its socket, before that is open.
export function firstMessagesOf(request: IncomingMessage): string[] {
  return new URLSearchParams(request.url?.split('?')[1]).getAll('first')
}

// The page has lost its connection, and wants to know first who answers now.
export function isAgain(request: IncomingMessage): boolean {
  return new URLSearchParams(request.url?.split('?')[1]).has('again')
}

// Requests start in order of arrival. One that is answered at once has its answer on
// the way before the next one starts; the others stand in `running` until they end.
export function serveRequests(
  socket: WebSocket,
  sender: Sender,
  backend: PageBackend,
  running: Set<Promise<void>>,
  created: Created,
  first: readonly string[],
): void {
  const sentAnswers = new SentAnswers()
  const sentRows = new SentRows()
  const texts = new ReceivedTexts()
  const receive = (message: Buffer, isBinary: boolean) =>
    serve(isBinary ? message : message.toString())
  socket.on('message', receive)
  first.forEach(serve)

  function serve(message: string | Buffer) {
    const frame = requestIn(message, texts)
    if (!frame) {
      // What is on its way behind it may build on a text that it brought.
      socket.off('message', receive)
      return socket.close(UNSUPPORTED)
    }

    const { id, channel, payload } = frame
    const fail = (error: unknown) => {
      const message = error instanceof Error ? error.message : ''
      socket.send(encodeFrame({ kind: 'failure', id, message }))
    }
    const reply = (answer: unknown) => {
      if (answer instanceof JsonRows) {
        for (const message of encodeList(id, sentRows.next(answer))) socket.send(message)
        return
      }
      const parts =
        answer instanceof Recurring
          ? sentAnswers.next(channel, answer)
          : leaveOutEcho(answer, payload)
      socket.send(encodeFrame({ kind: 'answer', id, ...parts }))
    }
    try {
      const carryOut = () => backend.request(channel, payload, sender)
      const answer = CREATIONS.has(channel)
        ? created.once(`${sender.id} ${id}`, carryOut)
        : carryOut()
      if (!(answer instanceof Promise)) return reply(answer)
      const end = answer
        .then(reply)
        .catch(fail)
        .finally(() => running.delete(end))
      running.add(end)
    } catch (error) {
      fail(error)
    }
  }
}

// The last answers to requests that create something, for pages that ask again.
export class Created {
  private readonly answers = new Map<string, unknown>()

  once(request: string, carryOut: () => unknown): unknown {
    if (this.answers.has(request)) return this.answers.get(request)
    const answer = carryOut()
    this.answers.set(request, answer)
    const [oldest] = this.answers.keys()
    if (this.answers.size > KEPT_ANSWERS && oldest) this.answers.delete(oldest)
    return answer
  }

  // They hold what was written.
  forget(): void {
    this.answers.clear()
  }
}

const KEPT_ANSWERS = 20

function requestIn(message: string | Buffer, texts: ReceivedTexts) {
  try {
    const frame = decodeFrame(message)
    if (frame.kind !== 'request') return null
    return { ...frame, payload: texts.whole(frame.channel, frame.payload, frame.repeats) }
  } catch {
    return null
  }
}

const UNSUPPORTED = 1003
