// @vitest-environment jsdom
import { EditorState } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import { afterEach, expect, it, vi } from 'vitest'
import { useToastStore } from '../../ui'
import { viewOf } from '../editor/testing'
import { useCodeDecodeStore } from '../page/code-decode-store'
import {
  buildPlainSelectionTools,
  runDecodeSelection,
  runDecodeToPane,
  runFormatSelection,
  runHashSelection,
  runUnescapeSelection,
  SELECTION_TOOLS_MAX_CHARS,
} from './selection-tools'

// "a[b]c": "b" is selected. A text from Windows, whose lines are easily joined by mistake.
function open(marked: string): EditorView {
  // In "a[b]c" the brackets are at 1 and 3. Without the opening one "b" ends at 2, hence the `-
  // 1`. The slices below then skip both brackets.
  const [from, to] = [marked.indexOf('['), marked.lastIndexOf(']') - 1]
  const doc = marked.slice(0, from) + marked.slice(from + 1, to + 1) + marked.slice(to + 2)
  const view = viewOf({
    doc: doc.replaceAll('\n', '\r\n'),
    extensions: EditorState.lineSeparator.of('\r\n'),
  })
  // The editor counts a line break as one position whatever its separator, so offsets taken from
  // the text with "\n" still fit.
  view.dispatch({ selection: { anchor: from, head: to } })
  return view
}

/**
 * Breaks between lines come out as "\r\n" and are shown as "\n". A lone "\n", left inside a line
 * by an insert that was not split, shows as "!" and fails the comparison.
 */
function marked({ state }: EditorView): string {
  const { from, to } = state.selection.main
  const parts = `${state.sliceDoc(0, from)}[${state.sliceDoc(from, to)}]${state.sliceDoc(to)}`
  return parts.replaceAll('\r\n', '¶').replaceAll('\n', '!').replaceAll('¶', '\n')
}

const lastToast = () => useToastStore.getState().toasts.at(-1)?.message

/**
 * Records what is copied, and lets a test make a single write fail.
 */
const copied = vi.fn(async (_text: string) => {})
vi.stubGlobal('navigator', { ...navigator, clipboard: { writeText: copied } })

afterEach(() => {
  document.body.replaceChildren()
})

// A whole line is selected together with its break, so the selection ends at the start of the next
// line. The result must still land right below the chosen line. `1e400` is beyond what a
// JavaScript number holds and has to survive as written.
it.each<[string, (view: EditorView) => unknown, string, string, string]>([
  ['decoding', runDecodeSelection, 'a [%D0%AF ]b\nc', 'a %D0%AF b\n[Я]\nc', 'Декодировано: URL'],
  [
    'decoding a whole line',
    runDecodeSelection,
    'a\n[%D0%AF\n]b',
    'a\n%D0%AF\n[Я]\nb',
    'Декодировано: URL',
  ],
  [
    'MD5',
    view => runHashSelection(view, 'md5'),
    '[a]b',
    'ab\n[md5: 0cc175b9c0f1b6a831c399e269772661]',
    'Хеш MD5 вставлен под выделением',
  ],
  [
    'SHA-256',
    view => runHashSelection(view, 'sha256'),
    '[abc]d\ne',
    'abcd\n[sha256: ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad]\ne',
    'Хеш SHA-256 вставлен под выделением',
  ],
  ['formatting a line', runFormatSelection, 'a\n[[1]\n]b', 'a\n[[\n  1\n]]\nb', ''],
  ['formatting', runFormatSelection, 'x = [ {"a":1e400} ];', 'x = [{\n  "a": 1e400\n}];', ''],
])('%s', async (_name, run, before, after, toast) => {
  const view = open(before)
  await run(view)
  expect(marked(view)).toBe(after)
  // Formatting shows a toast only when it fails, so its cases have none to compare.
  if (toast) expect(lastToast()).toBe(toast)
})

it('a digest of a text that has changed since is dropped', async () => {
  const view = open('[abc]')
  // Not awaited yet: the digest is still pending when the next line deletes "b".
  const hashing = runHashSelection(view, 'sha256')
  view.dispatch({ changes: { from: 1, to: 2 } })
  await hashing
  expect(view.state.doc.toString()).toBe('ac')
  expect(lastToast()).toBe('Текст изменился во время хеширования\u00a0— повторите')
})

it('without a selection the pane decodes the whole text, unless that is long', () => {
  const shown = () => useCodeDecodeStore.getState().views.get('a')?.output
  // Nothing is selected, so the whole text is decoded, here a Unix time with blanks around it.
  runDecodeToPane(viewOf({ doc: ' 1704189600\n' }), 'a')
  expect(shown()).toBe('2024-01-02T10:00:00.000Z')
  // One character over the limit, the text is not read at all. The pane keeps its earlier output
  // and a warning asks for a selection.
  runDecodeToPane(viewOf({ doc: '%20'.padEnd(SELECTION_TOOLS_MAX_CHARS + 1) }), 'a')
  expect(shown()).toBe('2024-01-02T10:00:00.000Z')
  expect(lastToast()).toBe('Сначала выделите текст')
})

it('unescaped JSON is copied, and says so only if it was', async () => {
  // `open` takes the square brackets for its marks, so the quotes lie outside the selection and
  // only the escaped object is unescaped. The number has more digits than a double can hold:
  // printing it from a parsed value would change it.
  const view = open('"[{\\"a\\": 12345678901234567890}]"')
  await runUnescapeSelection(view)
  expect(copied).toHaveBeenLastCalledWith('{\n  "a": 12345678901234567890\n}')
  expect(lastToast()).toMatch(/^Развёрнуто и скопировано:\n{/)
  // Fails the next write only. The toast of success must then not appear.
  copied.mockRejectedValueOnce(new Error('denied'))
  await runUnescapeSelection(view)
  expect(lastToast()).toBe('Не удалось скопировать код')
})

// Three refusals with a message each: no escaped JSON, escaped text that turns out not to be JSON,
// and nothing but blanks.
it.each([
  ['"a"', 'Выделение\u00a0— не экранированная JSON-строка'],
  ['\\"a', 'Развёрнутая строка\u00a0— не JSON'],
  [' ', 'Пустое выделение'],
])('refuses to unescape %j', async (text, message) => {
  await runUnescapeSelection(open(`[${text}]`))
  expect(lastToast()).toBe(message)
})

it('the menu offers what applies to the selection', () => {
  // The length is given apart from the text because the menu passes "" for a selection too long to
  // read. At 4,000,001 characters even hashing is no longer offered.
  const offered = (text: string, length = text.length) =>
    Object.entries(buildPlainSelectionTools(text, length)).flatMap(([name, can]) =>
      can ? name : [],
    )
  expect(offered('{"a": 1}')).toEqual(['canHash', 'canFormatJson'])
  expect(offered('{\\"a\\": 1}')).toEqual(['canHash', 'canUnescapeJson'])
  expect(offered('1704189600')).toEqual(['canHash'])
  expect(offered('%20')).toEqual(['canDecodeUrl', 'canHash'])
  expect(offered('', 4_000_001)).toEqual([])
})
