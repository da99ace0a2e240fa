// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { ErrorBoundary } from './error-boundary'
import { buildErrorReport } from './error-report'
import { connectPage } from './testing'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const build = {
  appVersion: '1.2.3',
  packaged: true,
  shellVersion: '1.2.3',
  engineVersion: '120',
  runtimeVersion: '20',
  scriptEngineVersion: '11',
  platform: 'linux',
  osVersion: '6.1',
  arch: 'x64',
  autoUpdateSupported: false,
}

/**
 * Read at each drawing, so the test can mend the part between the fault and the retry.
 */
let isBroken = true

function Board() {
  if (isBroken) throw new TypeError('Не разобрать «Дневник»')
  return <p>Карточки</p>
}

it('loses one zone to a fault, tells of it without its words, and brings it back', async () => {
  // Both React and the boundary log a caught fault, which would fill the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const writeText = vi.fn(async (_text: string) => {})
  vi.stubGlobal('navigator', { ...navigator, clipboard: { writeText } })
  const page = connectPage(channel => (channel === 'app:about' ? build : { ok: true }))
  const element = document.createElement('div')
  const root = createRoot(element)
  const click = (name: string) =>
    act(async () =>
      [...element.querySelectorAll('button')].find(each => each.textContent === name)?.click(),
    )
  await act(async () =>
    root.render(
      <>
        <ErrorBoundary label="errorZone.board">
          <Board />
        </ErrorBoundary>
        <p>Чат</p>
      </>,
    ),
  )
  // The zone's name comes from the label, and the neighbour outside the boundary is still drawn.
  expect(element.textContent).toContain('Ошибка в разделе «Доска»')
  expect(element.textContent).toContain('Чат')
  expect(page.sent.map(({ channel }) => channel)).toContain('telemetry:record')

  await click('Скопировать сведения об ошибке')
  const report = writeText.mock.calls[0]?.[0] ?? ''
  // The class is on the list of names that may be told and the label is a known zone, so both
  // lines appear.
  expect(report).toMatch(/^Ошибка: TypeError\nМесто: errorZone\.board\nВремя: .*Z\n--\nZelkora 1/)
  // The word stands in the thrown message, which the window shows but the report leaves out.
  expect(report).not.toContain('Дневник')

  // Must come before the click: retrying only clears the error and draws the same children again.
  isBroken = false
  await click('Повторить')
  expect(element.textContent).toBe('КарточкиЧат')
  await act(async () => root.unmount())
})

/**
 * The first flag goes down when the dialog is closed; the second keeps the dialog failing even
 * then.
 */
let isOpen = true
let isRotten = false

function Dialog() {
  if (isOpen || isRotten) throw new Error('Сломано')
  return null
}

it('lets the user close a dialog that failed, and gives up one that fails without being open', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  connectPage(channel => (channel === 'app:about' ? build : { ok: true }))
  const root = createRoot(document.createElement('div'))
  // The same key keeps the boundary and its state, another key mounts a fresh one.
  const draw = (key: string) =>
    act(async () =>
      root.render(
        <ErrorBoundary
          key={key}
          label="errorZone.dialogs"
          onClose={() => {
            isOpen = false
          }}
        >
          <Dialog />
        </ErrorBoundary>,
      ),
    )
  // The root's own element is never attached, so this finds what the modal shell puts into the
  // document itself.
  const message = () => document.querySelector('[role=dialog]')
  const close = () =>
    act(async () =>
      [...document.querySelectorAll('button')]
        .find(each => each.textContent === 'Закрыть')
        ?.click(),
    )

  await draw('first')
  expect(message()?.textContent).toContain('Сломано')
  await close()
  expect(message()).toBeNull()
  // The close went well and the children were drawn without a fault, which ended the closing. A
  // new fault therefore counts as a first one and shows its message again.
  isOpen = true
  await draw('first')
  expect(message()).not.toBeNull()

  isRotten = true
  await draw('second')
  // Closing lowers `isOpen`, yet the dialog throws once more while the boundary is closing, so it
  // gives up and the message stays away.
  await close()
  expect(message()).toBeNull()
  await act(async () => root.unmount())
})

it('names neither an unknown class nor an unknown place', () => {
  // The unknown class is replaced by a fixed phrase, while the unknown place loses its whole line,
  // so the time comes second. Zero milliseconds give the start of 1970.
  const report = buildErrorReport({ errorName: 'Дневник', scope: 'Дневник', at: 0, build: null })
  expect(report.split('\n').slice(0, 4)).toEqual([
    'Ошибка: тип не распознан',
    'Время: 1970-01-01T00:00:00.000Z',
    '--',
    'Сборка: недоступна',
  ])
})
