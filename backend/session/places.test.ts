/*
 * Checks what remains of one remembered place when two windows that began with the same text both
 * write it, each case on a fresh store in memory.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { openStore } from '../store/open'
import type { Store } from '../store/store'
import { keepPlace, readPlaces } from './places'

let store: Store
beforeEach(() => {
  store = openStore(':memory:')
})
afterEach(() => store.close())

const DRAFT = 'composer-draft:chat'

// Two windows begin with the same text, and the second one keeps its own last.
it.each<[name: string, key: string, began: string, one: string, other: string, kept: string]>([
  [
    'what each has folded',
    'board',
    '{"folded":["a"]}',
    '{"folded":["a","b"]}',
    '{"folded":[],"sort":"due"}',
    '{"folded":["b"],"sort":"due"}',
  ],
  ['the last choice', 'tab', 'general', 'board', 'sync', 'sync'],
  ['both questions', DRAFT, '', 'Купить хлеб', 'Позвонить маме', 'Купить хлеб\nПозвонить маме'],
  ['the other question when one is sent', DRAFT, 'хлеб', 'мама\nхлеб', '', 'мама'],
  ['a question that is typed on', DRAFT, '', 'Купить', 'Купить хлеб', 'Купить хлеб'],
])('of two windows it keeps %s', (_name, key, began, one, other, kept) => {
  keepPlace(store, { key, text: began })
  keepPlace(store, { key, text: one, began })
  // The stored text is now `one` and no longer `began`, so this write is joined: from ["a"] one
  // window added "b" and this one dropped "a", which leaves ["b"].
  keepPlace(store, { key, text: other, began })
  expect(readPlaces(store)[key]).toBe(kept)
})
