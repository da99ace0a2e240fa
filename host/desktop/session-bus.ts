import { once } from 'node:events'
import { connect, type Socket } from 'node:net'
import { userInfo } from 'node:os'
import { BusReader, BusWriter, type Value } from './bus-values'

// Speaks to other programs of a Linux desktop over its session bus (D-Bus). The command-line tools for
// that would show every account of the machine what they are told.

// Whoever is called there. Its path and its functions are named like itself.
export type Service = 'org.freedesktop.DBus' | 'org.freedesktop.Notifications'

export interface BusMessage {
  kind: 'call' | 'answer' | 'error' | 'signal'
  serial: number
  // Of the call that this is the answer to.
  answers: number
  member: string
  // The numbers and texts that it begins with.
  body: (number | string)[]
}

export class SessionBus {
  private serial = 0
  private readonly calls = new Map<number, (answer: BusMessage | null) => void>()

  // Rejects where there is no bus.
  static async open(
    onSignal: (signal: BusMessage) => void,
    onClose: () => void,
  ): Promise<SessionBus> {
    const socket = connect(socketPath(process.env.DBUS_SESSION_BUS_ADDRESS))
    socket.on('close', onClose)
    await once(socket, 'connect')
    const user = Buffer.from(String(userInfo().uid)).toString('hex')
    socket.write(`\0AUTH EXTERNAL ${user}\r\n`)
    const [answer] = await once(socket, 'data')
    if (!String(answer).startsWith('OK')) throw new Error(`The session bus refuses: ${answer}`)
    socket.write('BEGIN\r\n')
    const bus = new SessionBus(socket, onSignal)
    await bus.call('org.freedesktop.DBus', 'Hello')
    return bus
  }

  private constructor(
    private readonly socket: Socket,
    onSignal: (signal: BusMessage) => void,
  ) {
    // The program doesn't live on for it.
    socket.unref()
    let received = Buffer.alloc(0)
    socket.on('data', bytes => {
      received = Buffer.concat([received, bytes])
      for (
        let length = lengthOf(received);
        length <= received.length;
        length = lengthOf(received)
      ) {
        const message = decodeMessage(received.subarray(0, length))
        received = received.subarray(length)
        if (message.kind === 'signal') onSignal(message)
        this.calls.get(message.answers)?.(message)
        this.calls.delete(message.answers)
      }
    })
    // "close" follows.
    socket.on('error', () => {})
    socket.on('close', () => {
      for (const settle of this.calls.values()) settle(null)
    })
  }

  async call(to: Service, member: string, signature = '', ...body: Value[]) {
    this.serial += 1
    const { serial } = this
    const answer = new Promise<BusMessage | null>(resolve => this.calls.set(serial, resolve))
    this.socket.write(encodeMessage({ kind: 'call', serial, to, member }, signature, body))
    const found = await answer
    if (found?.kind !== 'answer') throw new Error(`${member} failed: ${found?.body[0]}`)
    return found.body
  }
}

function socketPath(address = ''): string {
  // Several can be named, and each may say more than its place.
  const [, kind, place] = /unix:(?:[^;]*,)?(path|abstract)=([^,;]+)/.exec(address) ?? []
  if (!place) return `/run/user/${userInfo().uid}/bus`
  return `${kind === 'abstract' ? '\0' : ''}${decodeURIComponent(place)}`
}

const KINDS = ['call', 'answer', 'error', 'signal'] as const
const MEMBER = 3
const ANSWERS = 5
const SIGNATURE = 8

interface BusHead {
  kind: BusMessage['kind']
  serial?: number
  // Where it goes.
  to?: Service
  member?: string
  answers?: number
}

export function encodeMessage(
  { kind, serial = 1, to, member, answers }: BusHead,
  signature = '',
  body: readonly Value[] = [],
): Buffer {
  const content = new BusWriter()
  content.write(signature, body)
  const head = new BusWriter()
  const fields = [
    ...(to
      ? [
          [1, ['o', `/${to.replaceAll('.', '/')}`]],
          [2, ['s', to]],
          [6, ['s', to]],
        ]
      : []),
    ...(member ? [[MEMBER, ['s', member]]] : []),
    ...(answers ? [[ANSWERS, ['u', answers]]] : []),
    ...(signature ? [[SIGNATURE, ['g', signature]]] : []),
  ]
  const beginning = ['l'.charCodeAt(0), KINDS.indexOf(kind) + 1, 0, 1]
  head.write('yyyyuua(yv)', [...beginning, content.length, serial, fields])
  head.align(8)
  return Buffer.concat([head.bytes, content.bytes])
}

// Whole, whatever of it has come.
function lengthOf(bytes: Buffer): number {
  if (bytes.length < 16) return Number.POSITIVE_INFINITY
  return 16 + Math.ceil(bytes.readUInt32LE(12) / 8) * 8 + bytes.readUInt32LE(4)
}

export function decodeMessage(bytes: Buffer): BusMessage {
  const reader = new BusReader(bytes)
  const kind = KINDS[(bytes[1] ?? 0) - 1] ?? 'error'
  const end = 16 + bytes.readUInt32LE(12)
  const fields: Record<number, number | string> = {}
  reader.at = 16
  while (reader.at < end) {
    reader.align(8)
    const code = reader.byte()
    fields[code] = reader.value(reader.signature())
  }
  reader.align(8)
  const body: (number | string)[] = []
  for (const type of String(fields[SIGNATURE] ?? '')) {
    if (!/[ugso]/.test(type)) break
    body.push(reader.value(type))
  }
  return {
    kind,
    serial: bytes.readUInt32LE(8),
    answers: Number(fields[ANSWERS] ?? 0),
    member: String(fields[MEMBER] ?? ''),
    body,
  }
}
