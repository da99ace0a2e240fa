import { commonEnds } from '../text/common-ends'
import { LONG_TEXT_CHARS } from './frames'
import { lateList } from './late-lists'
import { entriesOf } from './rows'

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

// A list of the answer: field and name. If it isn't as it was, also what is new in its text, and
// where that belongs.
export type SentList =
  | [field: string, name: string]
  | [field: string, name: string, piece: string | Uint8Array, cuts: Cut[]]

// Letters of the text before, from one up to another, and after them so many of what is new.
type Cut = [from: number, to: number, fresh: number]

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
        lists.push([field, name, ...changeOf(old ?? [], pieces)])
        return false
      })
      rest[field] = Object.fromEntries(others)
    }
    this.last.set(channel, sent)
    return { answer: rest, lists }
  }
}

// What makes the text `now` of the one before. Nothing: it says the same.
function changeOf(
  before: readonly string[],
  now: readonly string[],
): [] | [piece: string | Uint8Array, cuts: Cut[]] {
  if (before === now) return []
  // Where each piece begins.
  const starts = [0]
  for (const piece of before) starts.push(starts.at(-1)! + piece.length)
  const total = starts.at(-1)!
  const cuts: Cut[] = []
  let piece = ''
  let fresh = ''
  let from = 0
  let known = 0
  const goOnAt = (next: number) => {
    if (fresh === '' && next === known) return
    // What stood there can be the same row with another title.
    const { start, end } = commonEnds(before.slice(known, next).join(''), fresh)
    const text = fresh.slice(start, fresh.length - end)
    cuts.push([from, starts[known]! + start, text.length])
    piece += text
    fresh = ''
    from = starts[next]! - end
  }
  for (const entry of entriesOf(now, before)) {
    if (typeof entry === 'string') fresh += entry
    else {
      goOnAt(entry[0])
      known = entry[1]
    }
  }
  goOnAt(before.length)
  cuts.push([from, total, 0])
  const isSame = piece === '' && cuts.every(([from], at) => from === (cuts[at - 1]?.[1] ?? 0))
  return isSame ? [] : [pack(piece), cuts]
}

// The receiver's end of the same connection.
export class ReceivedAnswers {
  private readonly last = new Map<
    string,
    Map<string, { text: LateText; list: PropertyDescriptor }>
  >()

  next(channel: string, answer: unknown, lists: readonly SentList[]): unknown {
    const whole = answer as Record<string, Fields>
    const before = this.last.get(channel)
    const received: typeof before = new Map()
    for (const [field, name, piece, cuts] of lists) {
      const key = `${field} ${name}`
      let known = before?.get(key)
      if (cuts) {
        const text = new LateText({ before: known?.text ?? null, piece, cuts })
        known = { text, list: lateList(() => unpackRows(text.read())) }
      }
      if (!known) throw new Error('A list that never came')
      received.set(key, known)
      Object.defineProperty(whole[field], name, known.list)
    }
    this.last.set(channel, received)
    return whole
  }
}

// Put together when somebody reads it. While thousands of pages come in, the lists of all projects
// change again and again, and hardly any of them is in sight.
class LateText {
  private text = ''
  private readonly steps: number

  constructor(
    private change: {
      before: LateText | null
      piece: string | Uint8Array | undefined
      cuts: readonly Cut[]
    } | null,
  ) {
    const before = change?.before
    this.steps = before?.change ? before.steps + 1 : 1
    if (this.steps > MAX_STEPS) this.read()
  }

  read(): string {
    if (!this.change) return this.text
    const { before, cuts, piece } = this.change
    const old = before?.read() ?? ''
    const fresh = unpack(piece)
    let at = 0
    const parts = cuts.map(([from, to, length]) => {
      at += length
      return old.slice(from, to) + fresh.slice(at - length, at)
    })
    this.text = parts.join('')
    this.change = null
    return this.text
  }
}

const MAX_STEPS = 50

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
