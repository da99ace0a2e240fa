// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { PageBridge } from '../../../../bridge/page-bridge'
import type { EditorContextMenuRequest } from '../../../../shared/channels/editor'
import { useToastStore } from '../toasts/toast-store'
import { EditorContextMenuHost } from './host'
import {
  armContextSnapshot,
  type ContextMenuSnapshot,
  type ContextMenuSurface,
  registerContextMenuSurface,
} from './surfaces'

// React looks for this flag before it flushes updates in `act` without a warning.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
// The test's document has no layout.
Element.prototype.scrollIntoView = () => {}

let root: Root
let field: HTMLTextAreaElement
/**
 * Caught from the bridge's `on`, so that a test can play the backend and ask for a menu.
 */
let push: (request: EditorContextMenuRequest) => void
/**
 * Holds the calls with their arguments, in order. A token that is answered twice shows up here as
 * a second entry.
 */
let sent: unknown[][]
/**
 * Resolves calls on any channel; a test that needs a refusal sets it before it chooses a row.
 */
let pasteAnswer: unknown

// The bridge and the document must stand before the render, since the host subscribes as soon as
// it is mounted, and the menu is for the field that has the focus.
beforeEach(async () => {
  sent = []
  pasteAnswer = { ok: true }
  window.api = {
    platform: 'linux',
    invoke: async (...request: unknown[]) => {
      sent.push(request)
      return pasteAnswer
    },
    on(_event: string, callback: typeof push) {
      push = callback
      return () => {}
    },
  } as unknown as PageBridge
  document.body.innerHTML = '<textarea>превет мир</textarea><input id="other"><div id="root">'
  field = document.querySelector('textarea') as HTMLTextAreaElement
  field.focus()
  root = createRoot(document.querySelector('#root') as HTMLElement)
  await act(async () => root.render(<EditorContextMenuHost />))
})
// Toasts live in a store outside the component, so unmounting leaves them, and the next test would
// find them.
afterEach(async () => {
  await act(async () => root.unmount())
  for (const { id } of useToastStore.getState().toasts) useToastStore.getState().dismiss(id)
  vi.useRealTimers()
})

/**
 * A keyboard gesture is the default: with no editor registered, the menu is then about the focused
 * textarea. Cases override single values.
 */
const ask = (changes: Partial<EditorContextMenuRequest> = {}) =>
  act(async () =>
    push({
      token: 'a',
      expiresAt: Date.now() + 60_000,
      x: 0,
      y: 0,
      keyboardGesture: true,
      canCut: false,
      canCopy: false,
      canPaste: true,
      canSelectAll: true,
      misspelledWord: 'превет',
      suggestions: ['привет', 'приветы'],
      ...changes,
    }),
  )
const menu = () => document.querySelector('#zelkora-editor-context-menu')
/**
 * Looks for the exact text of a row. A row that is absent is not clicked, and the test then fails
 * at its expectations.
 */
const choose = (text: string) =>
  act(async () => {
    const rows = [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')]
    rows.find(row => row.textContent === text)?.click()
  })
/**
 * The field goes on receiving keys while the menu is open; bubbling lets listeners further up hear
 * them as well.
 */
const press = (key: string) =>
  act(async () => field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })))
const dismissal = ['editor:context-dismiss', { token: 'a' }]

describe('a spelling suggestion', () => {
  it('asks the backend to replace the word', async () => {
    await ask()
    await choose('приветы')
    // Neither the text nor the caret has changed since the surface was made, so both versions are
    // still 0. The word chosen is the second of two, hence index 1.
    const live = { docVersion: 0, selectionVersion: 0 }
    expect(sent).toEqual([
      [
        'editor:context-action',
        { token: 'a', action: 'replaceMisspelling', suggestionIndex: 1, ...live },
      ],
    ])
    expect(menu()).toBeNull()
  })

  // Either change turns a version of the field's surface from 0 to 1, which no longer equals the
  // one noted at opening. The token is dismissed instead of used.
  it.each([
    ['the text changed', () => (field.value = 'вот превет мир')],
    ['the caret moved', () => field.setSelectionRange(1, 1)],
  ])('replaces nothing when %s since', async (_name, change) => {
    await ask()
    change()
    await choose('приветы')
    expect(sent).toEqual([dismissal])
  })
})

describe('no menu opens', () => {
  it.each([
    [
      'while a word is being composed',
      () => document.dispatchEvent(new Event('compositionstart')),
      {},
    ],
    ['without a text field', () => field.blur(), {}],
    [
      'for a press beside the focused field',
      () => {
        // Without layout each box is empty, and an empty box counts as hit. A real size is needed
        // for x = 101 to lie just past the right edge at 100.
        field.getBoundingClientRect = () => new DOMRect(0, 0, 100, 20)
        document.dispatchEvent(new MouseEvent('mousedown', { button: 2 }))
      },
      { keyboardGesture: false, x: 101, y: 10 },
    ],
  ])('%s', async (_name, prepare, changes) => {
    prepare()
    await ask(changes)
    expect(menu()).toBeNull()
    // Even a request that opens nothing has its token answered.
    expect(sent).toEqual([dismissal])
  })
})

// No arrow key has made a row active here, so these keys belong to the text and must neither
// choose nor close anything.
it('leaves End and Enter to whoever writes on beside the open menu', async () => {
  await ask()
  for (const key of ['я', 'End', 'Enter']) await press(key)
  expect(menu()).not.toBeNull()
  expect(sent).toEqual([])
})

describe('an open menu closes and answers its token once', () => {
  it.each([
    [
      'when the focus leaves the surface',
      () => document.querySelector<HTMLElement>('#other')?.focus(),
    ],
    ['when the window loses the focus', () => window.dispatchEvent(new Event('blur'))],
    ['at its deadline', () => vi.advanceTimersByTime(60_000)],
  ])('%s', async (_name, leave) => {
    // Faked before the menu is asked for, because the deadline is reckoned from `Date.now()` and
    // the timer is set at opening: exactly 60 000 ms lie between them.
    vi.useFakeTimers()
    await ask()
    expect(menu()).not.toBeNull()
    await act(async () => leave())
    expect(menu()).toBeNull()
    expect(sent).toEqual([dismissal])
    // The attribute stays with the value `false`, so the field is still announced as one that can
    // open a menu.
    expect(field.getAttribute('aria-expanded')).toBe('false')
  })
})

it('is led by keys that the surface does not see, past disabled rows', async () => {
  const seen: string[] = []
  field.addEventListener('keydown', event => seen.push(event.key))
  // With no word, no cut or copy and both paste rows disabled, selecting all is the one row left
  // to choose, so a single arrow key must land on it.
  await ask({ canPaste: false, misspelledWord: '' })
  await press('ArrowDown')
  expect(field.getAttribute('aria-activedescendant')).toMatch(/edit\.selectAll$/)
  await press('x')
  await press('Enter')
  expect(field.selectionEnd).toBe(field.value.length)
  // The menu has taken the arrow and Enter for itself. The letter passes through to the field and
  // does not undo the active row, as Enter still chooses it.
  expect(seen).toEqual(['x'])
  expect(menu()).toBeNull()
})

const snapshot: ContextMenuSnapshot = {
  invokedBy: 'mouse',
  locked: 'no',
  surface: { kind: 'field' },
  selection: {
    empty: true,
    wholeBlocks: false,
    hasTextSelection: false,
    clickedInsideSelection: false,
    hasCellSelection: false,
  },
}

it('a press that no editor has taken opens no menu about the caret', async () => {
  field.blur()
  // Offers a keyboard snapshot whenever asked, so it depends on the host's memory of the press
  // alone whether this surface gets a menu.
  const surface = { buildKeyboardSnapshot: () => snapshot, live: () => ({}), surfaceEl: () => null }
  const unregister = registerContextMenuSurface(surface as unknown as ContextMenuSurface)
  document.dispatchEvent(new MouseEvent('mousedown', { button: 2 }))
  await ask({ keyboardGesture: false })
  expect(menu()).toBeNull()
  // A finger presses no button: the browser has put the caret where it rests.
  document.dispatchEvent(new Event('pointerdown'))
  await ask({ keyboardGesture: false })
  expect(menu()).not.toBeNull()
  // The registration does not end with the host's unmounting, and the surface would still be found
  // by the tests below.
  unregister()
})

it('a keyboard menu is about the caret, not about an earlier press', async () => {
  const execute = vi.fn()
  const surface = { execute, live: () => ({}), surfaceEl: () => field } as unknown
  // Armed as by an earlier press. The keyboard gesture must throw it away, which leaves the
  // focused textarea to carry out the choice.
  armContextSnapshot({
    surface: surface as ContextMenuSurface,
    snapshot,
    client: { x: 0, y: 0 },
  })
  await ask()
  await choose('Выделить всё')
  expect(execute).not.toHaveBeenCalled()
  expect(field.selectionEnd).toBe(field.value.length)
})

describe('a failed paste is told', () => {
  // `configurable` lets the next test define the property anew.
  const clipboard = (read: () => Promise<unknown>) =>
    Object.defineProperty(navigator, 'clipboard', { value: { read }, configurable: true })
  const toasts = () => useToastStore.getState().toasts.map(toast => toast.message)

  it('when the clipboard can not be read', async () => {
    clipboard(() => Promise.reject(new Error('denied')))
    await ask()
    await choose('Вставить')
    expect(toasts()).toEqual(['Не удалось прочитать буфер обмена.'])
    // The read failed before the backend was asked to paste, so the token is still open and has to
    // be dismissed.
    expect(sent).toEqual([dismissal])
  })

  it.each([
    ['too-large', 'Буфер обмена слишком велик для вставки.'],
    ['expired', 'Не удалось вставить из буфера обмена.'],
  ])('when the backend refuses it as %s', async (reason, message) => {
    clipboard(async () => [])
    pasteAnswer = { ok: false, reason }
    await ask()
    await choose('Вставить')
    // Reading, hashing and the answer take several turns after the click, so the toast is waited
    // for.
    await expect.poll(toasts).toEqual([message])
    // The paste action itself has used up the token: a dismissal after the refusal would be a
    // second entry.
    expect(sent).toHaveLength(1)
  })
})
