// @vitest-environment jsdom
import { Compartment } from '@codemirror/state'
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TooltipProvider, useToastStore } from '../../ui'
import type { CodeEditorHandle } from '../editor/code-editor-handle'
import { buildWrapCompartment } from '../editor/line-wrap'
import { viewOf } from '../editor/testing'
import { handleOfView } from '../page/view-handle'
import { CodeToolbar, type CodeToolbarProps } from './code-toolbar'

// Tells React that updates are wrapped in act; otherwise it warns about the environment.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// jsdom has no ResizeObserver. This one never calls back, so no size is ever reported to the
// components.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
)

let root: Root
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  // Unmounting comes before the nodes are removed, so that effects are cleaned up while their
  // elements still stand.
  act(() => root.unmount())
  document.body.replaceChildren()
})

/**
 * Renders the toolbar over a real editor view. The given props are spread last and so override the
 * defaults, such as json as the language.
 */
function show(doc: string, props: Partial<CodeToolbarProps>): CodeEditorHandle {
  const wrap = new Compartment()
  // The same compartment goes into the view and into the handle, so that the handle can switch the
  // wrapping this view started with.
  const view = viewOf({ doc, extensions: wrap.of(buildWrapCompartment(doc, wrap).extension) })
  const editor = handleOfView(view, wrap, () => {})
  act(() =>
    root.render(
      <TooltipProvider>
        <CodeToolbar
          editorRef={{ current: editor }}
          language="json"
          isLarge={false}
          pageItemId="page"
          onLanguageChange={() => {}}
          {...props}
        />
      </TooltipProvider>,
    ),
  )
  return editor
}

/**
 * Queried anew at each call, since a rendering may have changed the row.
 */
const buttons = () => [...document.querySelectorAll<HTMLButtonElement>('[role=toolbar] button')]
// Without the value, which stands behind it.
const nameOf = (button: HTMLButtonElement) =>
  (button.ariaLabel ?? button.textContent).replace(/: .*/, '')
/**
 * A name that isn't there gives undefined, and a click through ?. then does nothing; the
 * expectation after it has to notice.
 */
const button = (name: string) => buttons().find(each => nameOf(each) === name)
const lastToast = () => useToastStore.getState().toasts.at(-1)?.message

const LANGUAGE = 'Язык подсветки'
const FIND = expect.stringMatching(/^Найти/)
const FOLD = ['Свернуть всё', 'Развернуть всё']
const SHAPE = ['Форматировать', 'Минифицировать']
const VIEW = ['Исходник', 'Сплит']

it.each<[string, Partial<CodeToolbarProps>, unknown[]]>([
  ['JSON', { language: 'json' }, [...SHAPE, 'Конвертировать в YAML', ...FOLD, 'Инструменты', FIND]],
  ['YAML', { language: 'yaml' }, ['Конвертировать в JSON', ...FOLD, 'Инструменты', FIND]],
  ['TOML', { language: 'toml' }, ['Инструменты', FIND]],
  ['a log', { language: 'log' }, ['Инструменты', FIND, 'Фильтр логов (уровни + grep)']],
  ['a very long text', { language: 'json', isLarge: true }, ['Инструменты', FIND]],
  ['a very long code block', { isLarge: true, pageItemId: undefined }, [FIND]],
])('offers what fits %s', (_name, props, expected) => {
  // The text is empty, so the row depends on the props alone.
  show('', props)
  expect(buttons().map(nameOf)).toEqual([LANGUAGE, ...expected, 'Перенос строк'])
  expect(button(LANGUAGE)?.disabled).toBe(props.isLarge ?? false)
})

it('a diagram has templates, and its picture unless it is too long', () => {
  show('', { language: 'mermaid', diagramOverCap: true, onPickDiagramTemplate: () => {} })
  const names = buttons().map(nameOf)
  // Over the cap, the two modes that draw the diagram carry the length limit as their name; the
  // source keeps its own.
  expect(names.slice(-4)).toEqual([
    'Заготовки схем',
    'Исходник',
    ...Array(2).fill(expect.stringMatching(/^Схема длиннее 50\s000 знаков/)),
  ])
  show('', { language: 'markdown', onPickDiagramTemplate: () => {} })
  expect(buttons().map(nameOf).slice(-3)).toEqual([...VIEW, 'Превью'])
})

it('what is no JSON stays as it is, and what is becomes one step to undo', () => {
  // Two JSON values in a row are no single JSON document, so both tools must refuse.
  const editor = show('{"a": 1} {"b": 2}', {})
  for (const name of SHAPE) {
    act(() => button(name)?.click())
    expect(lastToast()).toBe('Некорректный JSON')
  }
  // Checked after both clicks: neither refusal may have touched the text.
  expect(editor.getValue()).toBe('{"a": 1} {"b": 2}')
  act(() => editor.replaceContent('{"a": 1}'))
  act(() => button('Минифицировать')?.click())
  expect(editor.getValue()).toBe('{"a":1}')
})

it('the button tells whether lines wrap, whoever has ended it', async () => {
  const editor = show('a', {})
  const isPressed = () => button('Перенос строк')?.ariaPressed
  expect(isPressed()).toBe('true')
  // One character over the limit of 1 000 000. The awaited act lets the MutationObserver deliver
  // the changed class before the button is read.
  await act(async () => editor.replaceContent('a'.repeat(1_000_001)))
  expect(isPressed()).toBe('false')
  // This click asks for wrapping again; the editor refuses, so the button stays unpressed and the
  // toast gives the reason.
  act(() => button('Перенос строк')?.click())
  expect(isPressed()).toBe('false')
  expect(lastToast()).toMatch(/^Строка длиннее 1\s000\s000 символов/)
})
