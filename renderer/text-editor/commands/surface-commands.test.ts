// @vitest-environment jsdom
import type { EditorView } from '@codemirror/view'
import { expect, it } from 'vitest'
import type { PaletteContext } from '../../shell'
import { useToastStore } from '../../ui'
import { useEditorStore } from '../../workspace'
import { codeSurfaceTracker } from '../editor/active-code-surface'
import { viewOf } from '../editor/testing'
import { SELECTION_TOOLS_MAX_CHARS } from '../structure/selection-tools'
import { surfaceCommands } from './surface-commands'

/**
 * The language stays null although the tests work with JSON and YAML: these commands go by the
 * language of the tracked editor, not by that of the tab.
 */
const CONTEXT: PaletteContext = {
  activeTabType: 'code',
  activeTabLanguage: null,
  hasEditorTabs: true,
  currentProjectId: null,
}

/**
 * Makes a new editor the one used last. The tracker listens for the focus event on the content, so
 * sending that event is enough. The minimized flag is cleared first because it is shared between
 * tests and would hide the editor from the commands.
 */
function use(language: string, doc: string): EditorView {
  useEditorStore.setState({ editorMinimized: false })
  const getLanguage = () => language
  const view = viewOf({ doc, extensions: codeSurfaceTracker(view => ({ view, getLanguage })) })
  view.contentDOM.dispatchEvent(new FocusEvent('focus'))
  return view
}

/**
 * Asks each command anew, so the result follows the store and the selection. The ids keep the
 * order of surfaceCommands, which toEqual checks too.
 */
const offered = () =>
  surfaceCommands.filter(({ isApplicable }) => isApplicable?.(CONTEXT)).map(({ id }) => id)

/**
 * These need a view but no selected text, and so appear for each language used here.
 */
const ANY_CODE = ['decode-selection', 'hash-selection-sha256', 'hash-selection-md5']

it('offers what fits the code that was used last, as long as it is in view', () => {
  // As a whole this is no JSON, but its first three characters are, so format-selection can appear
  // only once 0 to 3 is selected.
  const view = use('json', '[1] rest')
  expect(offered()).toEqual(['json-format', 'json-minify', 'json-to-yaml', ...ANY_CODE])
  view.dispatch({ selection: { anchor: 0, head: 3 } })
  expect(offered()).toContain('format-selection')
  use('yaml', 'a: 1')
  expect(offered()).toEqual(['yaml-to-json', ...ANY_CODE])
  useEditorStore.setState({ editorMinimized: true })
  expect(offered()).toEqual([])
})

it.each([
  [SELECTION_TOOLS_MAX_CHARS, true],
  [SELECTION_TOOLS_MAX_CHARS + 1, false],
])('reads a selection of %i letters: %s', (length, isRead) => {
  // Two brackets and length - 2 spaces make an empty JSON array of exactly the wanted length, so
  // the two cases differ in size alone.
  const view = use('plain', `[${' '.repeat(length - 2)}]`)
  view.dispatch({ selection: { anchor: 0, head: length } })
  expect(offered().includes('format-selection')).toBe(isRead)
})

it('leaves a text alone that is no JSON, and says so', () => {
  const view = use('json', '{"a": }')
  // Started directly, without asking isApplicable, which looks at the language and not at whether
  // the text parses.
  surfaceCommands.find(({ id }) => id === 'json-format')?.run()
  expect(view.state.doc.toString()).toBe('{"a": }')
  expect(useToastStore.getState().toasts.at(-1)?.message).toBe('Некорректный JSON')
})
