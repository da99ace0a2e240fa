import { commonEnds } from '../text/common-ends'
import { LONG_TEXT_CHARS } from './frames'

// While a page is being written it is saved every few seconds, and most of it is as it was.
// Of a long text only what differs from the last one in the same field travels.

// The field's text begins and ends as the one before: up to `start`, and from `end` on. The
// length tells whether both ends mean the same one.
export type Repeat = [field: string, start: number, end: number, length: number]

type Fields = Record<string, unknown>

// The sender's end of one connection.
export class SentTexts {
  private readonly last = new Map<string, string>()

  next(channel: string, payload: unknown): { payload: unknown; repeats?: Repeat[] } {
    if (!isFields(payload)) return { payload }
    const rest = { ...payload }
    const repeats: Repeat[] = []
    for (const [field, text] of longTexts(payload)) {
      const key = `${channel} ${field}`
      const before = this.last.get(key) ?? ''
      this.last.set(key, text)
      const { start, end, endBefore } = difference(before, text)
      if (end - start > text.length / 2) continue
      rest[field] = text.slice(start, end)
      repeats.push([field, start, endBefore, before.length])
    }
    return repeats.length > 0 ? { payload: rest, repeats } : { payload }
  }
}

// The receiver's end of the same connection.
export class ReceivedTexts {
  private readonly last = new Map<string, string>()

  whole(channel: string, payload: unknown, repeats: readonly Repeat[] = []): unknown {
    if (!isFields(payload)) return payload
    for (const [field, start, end, length] of repeats) {
      const before = this.last.get(`${channel} ${field}`)
      if (before?.length !== length) throw new Error('A change of another text')
      payload[field] = before.slice(0, start) + payload[field] + before.slice(end)
    }
    for (const [field, text] of longTexts(payload)) this.last.set(`${channel} ${field}`, text)
    return payload
  }
}

function longTexts(payload: Fields): [string, string][] {
  return Object.entries(payload).filter(
    (entry): entry is [string, string] =>
      typeof entry[1] === 'string' && entry[1].length >= LONG_TEXT_CHARS,
  )
}

function difference(before: string, text: string) {
  const { start, end } = commonEnds(before, text)
  return { start, end: text.length - end, endBefore: before.length - end }
}

function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
