// @vitest-environment jsdom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { Item } from '../../shared/records'
import { connectWorkspacePorts, matchesFromFileHotkey, registerArea, useAppStore } from '../shell'
import { runHotkey } from '../shell/hotkeys/global-hotkeys'
import { isPrintHotkey, isWorkspaceHotkey } from '../shell/hotkeys/hotkey-rules'
import { useEditorStore } from './editor-store'
import { followKeysAndPresses } from './keyboard/rules'

/**
 * `with` names the modifiers held, in one string: "Ctrl Shift" sets ctrlKey and shiftKey, and
 * without it none is set.
 */
type Keys = Partial<Pick<KeyboardEvent, 'key' | 'code' | 'repeat'>> & { with?: string }

function press(handle: (event: KeyboardEvent) => void, { with: held = '', ...keys }: Keys) {
  // Without `cancelable`, preventDefault would do nothing and `defaultPrevented` would stay false
  // in each test that reads it.
  const event = new KeyboardEvent('keydown', {
    ...keys,
    ctrlKey: held.includes('Ctrl'),
    metaKey: held.includes('Cmd'),
    shiftKey: held.includes('Shift'),
    altKey: held.includes('Alt'),
    cancelable: true,
  })
  // The handler is called directly and not through the DOM, so the event has no target unless the
  // handler dispatches it itself.
  handle(event)
  return event
}

import '../items/area'
import './area'

const editor = useEditorStore.getState
const requestCloseTab = vi.fn(async () => {})

beforeEach(() => {
  // What the workspace would write a moment later has no window any more.
  vi.useFakeTimers()
  // Clears the recorded calls only; `requestCloseTab` keeps its implementation.
  vi.clearAllMocks()
  connectWorkspacePorts({ requestCloseTab })
  // The store outlives a test, so tabs and pins of the one before must go first. Adding n_1, n_2,
  // n_3 in this order then leaves n_3 in front, where each case over the tabs begins.
  editor().closeAllTabs()
  for (const id of ['n_1', 'n_2', 'n_3']) {
    editor().addNoteTab({ id, type: 'note', title: id, body: '', project_id: 'p' } as Item)
  }
})

describe('keys over the tabs, on a Russian layout', () => {
  // Each row starts on n_3, the last of three tabs: the next one wraps to n_1, the one before is
  // n_2. Number 9 has no tab, so n_3 stays, yet the key is still kept from the browser.
  it.each<[string, Keys, string]>([
    ['the next tab, round the end', { key: 'Tab', with: 'Ctrl' }, 'n_1'],
    ['the tab before', { key: 'Tab', with: 'Ctrl Shift' }, 'n_2'],
    ['a tab by its number', { key: '2', code: 'Digit2', with: 'Cmd' }, 'n_2'],
    ['no tab for a number without one', { key: '9', code: 'Digit9', with: 'Ctrl' }, 'n_3'],
  ])('%s', (_name, keys, active) => {
    expect(press(runHotkey, keys).defaultPrevented).toBe(true)
    expect(editor().activeTabId).toBe(active)
  })

  it('closes the tab in front, but no pinned one', () => {
    // On this layout the key gives "ц", which is no Latin letter, so its place on the keyboard,
    // KeyW, decides.
    press(runHotkey, { key: 'ц', code: 'KeyW', with: 'Ctrl' })
    expect(requestCloseTab).toHaveBeenCalledExactlyOnceWith('n_3')
    editor().toggleTabPin('n_3')
    const event = press(runHotkey, { key: 'ц', code: 'KeyW', with: 'Ctrl' })
    // Still the one call from the first press: the pinned tab added none.
    expect(requestCloseTab).toHaveBeenCalledOnce()
    // The browser would close the window.
    expect(event.defaultPrevented).toBe(true)
  })

  it('goes by the letter where a Latin one lies elsewhere', () => {
    // These presses go through the window, so the listeners set up here have to pass them on.
    // `stop` ends that for the tests that follow.
    const stop = followKeysAndPresses()
    // A Latin letter counts more than its place: "z" on KeyW closes nothing, while "w" on KeyZ
    // does.
    press(event => window.dispatchEvent(event), { key: 'z', code: 'KeyW', with: 'Ctrl' })
    expect(requestCloseTab).not.toHaveBeenCalled()
    press(event => window.dispatchEvent(event), { key: 'w', code: 'KeyZ', with: 'Ctrl' })
    expect(requestCloseTab).toHaveBeenCalledOnce()
    stop()
  })

  it('splits the tabs and goes to the other pane without leaving the page', () => {
    press(runHotkey, { key: '\\', code: 'Backslash', with: 'Ctrl' })
    expect(editor().splitTabIds).toEqual(['n_3'])
    // n_3 went to the split pane above, so the arrow to the left has the primary one to go to.
    press(runHotkey, { key: 'ArrowLeft', code: 'ArrowLeft', with: 'Ctrl Alt' })
    expect(editor()).toMatchObject({ focusedPane: 'primary', editorMinimized: false })
  })
})

it('prints once for a key that is held down', () => {
  const print = vi.fn()
  // A repeated press still matches and reaches `run`, which stops at `event.repeat`. Two presses
  // thus print once.
  const run = (event: KeyboardEvent) => void (event.repeat || print())
  registerArea({
    id: 'transfer',
    hotkeys: [{ action: 'hotkeys.global.printPage', matches: press => isPrintHotkey(press), run }],
  })
  press(runHotkey, { key: 'з', code: 'KeyP', with: 'Ctrl' })
  press(runHotkey, { key: 'з', code: 'KeyP', with: 'Ctrl', repeat: true })
  expect(print).toHaveBeenCalledOnce()
})

it('creates nothing while the user types into a field of the window', () => {
  // The field has to be in the document, or it could not take the focus. As the event has no
  // target, only the focus tells that the user is typing.
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  const event = press(runHotkey, { key: 'т', code: 'KeyN', with: 'Ctrl' })
  expect(event.defaultPrevented).toBe(false)
  field.remove()
})

it('leaves the windows of the first start alone', () => {
  // The app store is shared by the tests of this file, so the stage is put back to null at the
  // end.
  useAppStore.setState({ onboardingStage: 'welcome' })
  const event = press(runHotkey, { key: 'т', code: 'KeyN', with: 'Ctrl' })
  expect(event.defaultPrevented).toBe(false)
  useAppStore.setState({ onboardingStage: null })
})

// The last column is the answer of `isWorkspaceHotkey`. KeyK matches with Ctrl but not alone, and
// Ctrl with KeyC or KeyN is not matched either. `mac: false` keeps the answers the same on
// whatever system runs the tests.
it.each<[string, Keys, boolean]>([
  ['search', { key: 'л', code: 'KeyK', with: 'Ctrl' }, true],
  ['cheat sheet', { key: 'F1' }, true],
  ['back', { key: 'ArrowLeft', with: 'Alt' }, true],
  ['a letter', { key: 'л', code: 'KeyK' }, false],
  ['copying', { key: 'с', code: 'KeyC', with: 'Ctrl' }, false],
  ['a new page', { key: 'т', code: 'KeyN', with: 'Ctrl' }, false],
])('behind a dialog: %s', (_name, keys, isHeldBack) => {
  let matches = false
  press(event => (matches = isWorkspaceHotkey(event, { mac: false })), keys)
  expect(matches).toBe(isHeldBack)
})

it.each([
  [matchesFromFileHotkey, 'KeyO'],
  [isPrintHotkey, 'KeyP'],
])('takes Cmd on a Mac and Ctrl elsewhere', (matches, code) => {
  // Each held key is asked about twice, as on a Mac and as elsewhere: Cmd gives [true, false],
  // Ctrl gives [false, true]. No `key` is given, so the match rests on `code`.
  const answers = ['Cmd', 'Ctrl'].map(held => {
    let found: boolean[] = []
    press(event => (found = [matches(event, true), matches(event, false)]), { code, with: held })
    return found
  })
  expect(answers).toEqual([
    [true, false],
    [false, true],
  ])
})
