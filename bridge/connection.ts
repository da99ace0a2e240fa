import messages from '../shared/messages/bridge.json'
import { Answers, type AskedFor } from '../shared/wire/answers'
import { CREATIONS } from '../shared/wire/creations'
import { decodeFrame, encodeFrame } from '../shared/wire/frames'
import { REFUSAL } from '../shared/wire/refusal'
import { SentTexts } from '../shared/wire/repeated-texts'

// A page's way to the backend: one socket, so that answers and events arrive in the
// order in which the work was done.
export interface Connection {
  request(channel: string, payload?: unknown): Promise<unknown>
  listen(event: string, callback: (payload: never) => void): () => void
  // Gives an event to this page's listeners as if the backend had sent it.
  deliver(event: string, payload: unknown): void
}

// What is requested right away goes with the address of the first socket, as `first`: the backend
// answers while the page is still busy loading.
//
// When the connection drops, everything pending rejects: a save that waits for ever
// would hold up all later ones. It then opens again by itself. Only what creates something is sent
// once more: nobody could tell whether to ask for it again.
//
// Once the program has ended, anybody on the machine can take its port. So whoever answers there
// later first has to say `proof`, which this page got with its script and never sends.
export function connect(
  // Null: again.
  openSocket: (first: string[] | null) => WebSocket,
  proof: string,
  // What it says when nobody answers.
  unreachable: keyof typeof messages = 'bridge.unreachable',
): Connection {
  const pending = new Map<number, Pending>()
  const listeners = new Map<string, Set<Listener>>()
  let waiting: Message[] = []
  // What is sent goes there.
  let socket: WebSocket | null = null
  let lastId = 0
  let hasDropped = false
  let answers: Answers
  // What waits goes out on the next socket, so that one's texts begin where this one ends.
  let texts = new SentTexts()

  function open(first: string[] | null = null): void {
    let isOpen = false
    const opening = openSocket(first)
    opening.binaryType = 'arraybuffer'
    answers = new Answers()
    function begin() {
      isOpen = true
      socket = opening
      for (const message of waiting) opening.send(message)
      waiting = []
      if (hasDropped) catchUp()
    }
    opening.addEventListener('open', () => {
      if (first) begin()
      else setTimeout(() => isOpen || opening.close(), PROOF_MS)
    })
    opening.addEventListener('message', ({ data }) => {
      if (isOpen) receive(data)
      else if (data === proof) begin()
      else opening.close()
    })
    opening.addEventListener('close', () => {
      socket = null
      hasDropped = true
      waiting = []
      texts = new SentTexts()
      const dropped = [...pending]
      pending.clear()
      for (const [id, request] of dropped) {
        if (isOpen && CREATIONS.has(request.channel)) send(id, request)
        else request.reject(lost(isOpen ? 'bridge.dropped' : unreachable))
      }
      setTimeout(open, isOpen ? 0 : RETRY_DELAY_MS)
    })
  }

  function receive(data: string | ArrayBuffer): void {
    const frame = decodeFrame(typeof data === 'string' ? data : new Uint8Array(data))
    if (frame.kind === 'event') deliver(frame.name, frame.payload)
    if (frame.kind === 'part') pending.get(frame.id)?.parts.push(frame.list)
    if (frame.kind !== 'answer' && frame.kind !== 'failure') return
    const request = pending.get(frame.id)
    pending.delete(frame.id)
    if (frame.kind === 'answer') request?.resolve(answers.whole(frame, request))
    else request?.reject(Object.assign(new Error(frame.message), { name: REFUSAL }))
  }

  function deliver(event: string, payload: unknown): void {
    for (const { callback } of [...(listeners.get(event) ?? [])]) {
      try {
        callback(payload as never)
      } catch (error) {
        // One listener's fault must not keep the event from the others.
        reportError(error)
      }
    }
  }

  function request(channel: string, payload?: unknown): Promise<unknown> {
    return new Promise((resolve, reject) => {
      lastId += 1
      send(lastId, { channel, payload, parts: [], resolve, reject })
    })
  }

  function send(id: number, request: Pending): void {
    const message = encodeRequest(id, request.channel, request.payload)
    pending.set(id, request)
    if (socket && socket.readyState === socket.OPEN) socket.send(message)
    else waiting.push(message)
  }

  function encodeRequest(id: number, channel: string, payload: unknown): Message {
    try {
      const frame = { kind: 'request', id, channel, ...texts.next(channel, payload) } as const
      // It holds no shared memory, which the type of a byte array leaves open.
      return encodeFrame(frame) as Message
    } catch (error) {
      // Counted as sent, a text that never leaves would spoil the next one.
      texts = new SentTexts()
      throw error
    }
  }

  // Events of the meantime are lost, so the page reads everything again. By the request
  // for the update state the backend knows that this page listens to events.
  function catchUp(): void {
    deliver('items:changed', {})
    if (!listeners.get('app:update-status')?.size) return
    request('app:update-state').then(
      status => status && deliver('app:update-status', status),
      () => {},
    )
  }

  queueMicrotask(() => {
    const first: string[] = []
    let room = FIRST_MAX_CHARS
    for (const message of waiting) {
      if (typeof message !== 'string' || message.length > room) break
      room -= message.length
      first.push(message)
    }
    waiting = waiting.slice(first.length)
    open(first)
  })

  return {
    request,
    listen(event, callback) {
      // An object of its own: one function can listen twice.
      const listener = { callback }
      const all = listeners.get(event) ?? new Set()
      listeners.set(event, all.add(listener))
      return () => {
        all.delete(listener)
      }
    },
    deliver,
  }
}

const RETRY_DELAY_MS = 1000
// The program says it at once, if it isn't just busy.
const PROOF_MS = 5000

// Written as an address, a letter can take nine times its place, and a server reads 16 KB.
const FIRST_MAX_CHARS = 1500

type Message = string | Uint8Array<ArrayBuffer>

interface Pending extends AskedFor {
  resolve(answer: unknown): void
  reject(error: Error): void
}

interface Listener {
  callback(payload: never): void
}

// The page says in which language it is. Here is no room for all of its texts.
function lost(key: keyof typeof messages): Error {
  const isEnglish = globalThis.document?.documentElement.lang === 'en'
  return Object.assign(new Error(messages[key][isEnglish ? 'en' : 'ru']), { name: REFUSAL })
}
