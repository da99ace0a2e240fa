// @vitest-environment jsdom
import { forEachDiagnostic } from '@codemirror/lint'
import { Compartment } from '@codemirror/state'
import { expect, it } from 'vitest'
import { viewOf } from '../editor/testing'
import { codeLintExtension } from './lint'
import { CODE_LINT_MAX_CHARS, structuredDiagnostics } from './structure-lint'

// The stray brace is at offset 8, hence column 9. "[1" breaks off at its end, so there is no
// character to mark and the range is empty.
it.each([
  ['json', '{"a": 1,}', '}', 'Ошибка JSON: строка 1, столбец 9'],
  ['json', '[1', '', 'Ошибка JSON: строка 1, столбец 3'],
  ['xml', '<a>\n</b></a>', '</b>', 'Ошибка XML: ожидался </a>, найден </b>'],
] as const)('marks what is broken in %s', async (language, text, marked, message) => {
  const found = await structuredDiagnostics(language, text)
  expect(found.map(({ from, to, message }) => [text.slice(from, to), message])).toEqual([
    [marked, message],
  ])
})

it('checks a text while it is written, and tells until its language changes', async () => {
  const statuses: unknown[] = []
  const language = new Compartment()
  const lint = codeLintExtension('json', status => statuses.push(status))
  const view = viewOf({ doc: '[1', extensions: language.of(lint) })
  const marks = () => {
    const found: number[] = []
    forEachDiagnostic(view.state, (_diagnostic, from) => found.push(from))
    return found
  }
  // The linter waits for a pause before it checks, so marks and statuses have to be polled.
  await expect.poll(marks).toEqual([2])
  expect(statuses).toEqual([
    { language: 'json', diagnostics: [expect.objectContaining({ from: 2 })] },
  ])

  view.dispatch({ changes: { from: 2, insert: ']' } })
  // An empty list is told as well: that is how a listener learns that the error is gone.
  await expect.poll(() => statuses[1]).toEqual({ language: 'json', diagnostics: [] })
  expect(marks()).toEqual([])

  // Blanks keep the JSON valid, so it is the length alone that stops the check. Null then says
  // "not checked", unlike the empty list.
  view.dispatch({ changes: { from: 0, insert: ' '.repeat(CODE_LINT_MAX_CHARS) } })
  await expect.poll(() => statuses[2]).toBeNull()

  view.dispatch({ effects: language.reconfigure([]) })
  // Taking the linter out tells its listener a fourth time, and at once, so nothing is polled
  // here.
  expect(statuses).toHaveLength(4)
  view.destroy()
})
