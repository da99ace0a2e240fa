/*
 * Parses payloads of `editorHistory:set` on both sides of its two limits, the number of note
 * entries and the length of the state as JSON text.
 */
import { expect, it } from 'vitest'
import { editorHistoryChannels } from './editor-history'

const { payload } = editorHistoryChannels['editorHistory:set']
const entry = { html: '<p>a</p>', selection: { type: 'text', anchor: 1, head: 2 }, at: 5 }
const note = (entries: number) => ({
  itemId: 'n_1',
  kind: 'note',
  state: { stack: Array(entries).fill(entry), pointer: 0 },
})
// `{"doc":""}` takes ten characters of the JSON text.
const code = (jsonLength: number) => ({
  itemId: 'n_1',
  kind: 'code',
  state: { doc: 'x'.repeat(jsonLength - 10) },
})

it.each([
  ['fifty entries with fields of their own', note(50)],
  ['the longest text', code(4_194_304)],
])('keeps %s', (_name, history) => {
  // Strict equality also proves that `type` and `at`, which the schema doesn't declare, survive
  // parsing; a plain object schema would strip them.
  expect(payload.parse(history)).toStrictEqual(history)
})

it.each([
  ['an entry more', note(51)],
  ['a character more', code(4_194_305)],
])('refuses %s', (_name, history) => {
  expect(payload.safeParse(history).success).toBe(false)
})
