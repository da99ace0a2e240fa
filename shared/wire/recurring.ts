import { commonEnds, commonValues } from '../text/common-ends'
import { LONG_TEXT_CHARS } from './frames'
import { lateList } from './late-lists'

// An answer that pages ask for again after each change, and that is large and mostly as it
// was. It holds lists by name, such as those of each project. Of such a list only what is new
// in its text travels, and the page makes rows of it when somebody looks at them.
export class Recurring<Answer extends object = object> {
  constructor(readonly answer: Packed<Answer>) {}
}

type Packed<Answer> = {
  [Field in keyof Answer]:
    | Answer[Field]
    | (NonNullable<Answer[Field]> extends Record<string, (infer Row extends object)[]>
        ? Record<string, PackedRows<Row>>
        : never)
}

// Rows as JSON: the names of their fields, what a row has that doesn't say otherwise, and the
// values of each row, which may end early.
export class PackedRows<Row extends object = object> {
  // What makes the text. Those that are the same as before needn't be looked through.
  readonly pieces: readonly string[]

  // `rows`: one or several in each text, each with a comma before it.
  constructor(fields: readonly (keyof Row)[], usual: Partial<Row>, rows: readonly string[]) {
    this.pieces = [`[${JSON.stringify(fields)},${JSON.stringify(usual)}`, ...rows, ']']
  }
}

function unpackRows(text: string): object[] {
  const [fields, usual, ...rows] = JSON.parse(text) as [string[], object, ...unknown[][]]
  // By the number of values. A row that begins with all its fields is made twenty times as quickly as
  // one that gets them one by one.
  const forms: Fields[] = []
  return rows.map(values => {
    forms[values.length] ??= {
      ...Object.fromEntries(values.map((_value, place) => [fields[place], null])),
      ...usual,
    }
    const row: Fields = { ...forms[values.length] }
    for (let place = 0; place < values.length; place++) row[fields[place]!] = values[place]
    return row
  })
}

// A list of the answer: field and name. If it isn't as it was, also the new piece of its text,
// with how much of the text before stays in front of that piece and behind it.
export type SentList =
  | [field: string, name: string]
  | [field: string, name: string, start: number, end: number, piece: string | Uint8Array]

type Fields = Record<string, unknown>

// The sender's end of one connection.
export class SentAnswers {
  private readonly last = new Map<string, Map<string, readonly string[]>>()

  next(channel: string, { answer }: Recurring): { answer: object; lists: SentList[] } {
    const before = this.last.get(channel)
    const sent = new Map<string, readonly string[]>()
    const lists: SentList[] = []
    const rest: Fields = { ...answer }
    for (const [field, value] of Object.entries(answer)) {
      if (!isFields(value)) continue
      const others = Object.entries(value).filter(([name, list]) => {
        if (!(list instanceof PackedRows)) return true
        const { pieces } = list
        const key = `${field} ${name}`
        const old = before?.get(key)
        sent.set(key, pieces)
        lists.push([field, name, ...newPiece(old ?? [], pieces)])
        return false
      })
      rest[field] = Object.fromEntries(others)
    }
    this.last.set(channel, sent)
    return { answer: rest, lists }
  }
}

const lengthOf = (pieces: readonly string[]) =>
  pieces.reduce((length, piece) => length + piece.length, 0)

function newPiece(
  before: readonly string[],
  now: readonly string[],
): [] | [start: number, end: number, piece: string | Uint8Array] {
  if (before === now) return []
  const same = commonValues(before, now)
  const [old, text] = [before, now].map(pieces =>
    pieces.slice(same.start, pieces.length - same.end).join(''),
  ) as [string, string]
  if (old === text) return []
  const { start, end } = commonEnds(old, text)
  return [
    lengthOf(now.slice(0, same.start)) + start,
    lengthOf(now.slice(now.length - same.end)) + end,
    pack(text.slice(start, text.length - end)),
  ]
}

// The receiver's end of the same connection.
export class ReceivedAnswers {
  private readonly last = new Map<string, Map<string, { text: string; list: PropertyDescriptor }>>()

  next(channel: string, answer: unknown, lists: readonly SentList[]): unknown {
    const whole = answer as Record<string, Fields>
    const before = this.last.get(channel)
    const received: typeof before = new Map()
    for (const [field, name, start, end = 0, piece] of lists) {
      const key = `${field} ${name}`
      let known = before?.get(key)
      if (start !== undefined) {
        const old = known?.text ?? ''
        const text = old.slice(0, start) + unpack(piece) + old.slice(old.length - end)
        known = { text, list: lateList(() => unpackRows(text)) }
      }
      if (!known) throw new Error('A list that never came')
      received.set(key, known)
      Object.defineProperty(whole[field], name, known.list)
    }
    this.last.set(channel, received)
    return whole
  }
}

// As bytes a text stands beside its message, where nothing in it needs an escape. Half a letter
// has no bytes.
function pack(text: string): string | Uint8Array {
  return text.length >= LONG_TEXT_CHARS && text.isWellFormed()
    ? new TextEncoder().encode(text)
    : text
}

function unpack(piece: string | Uint8Array = ''): string {
  return typeof piece === 'string' ? piece : decoder.decode(piece)
}

const decoder = new TextDecoder('utf-8', { ignoreBOM: true })

function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
