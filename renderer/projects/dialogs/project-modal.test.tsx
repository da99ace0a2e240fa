// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Project } from '../../../shared/records'
import { connectWorkspacePorts } from '../../shell'
import { TooltipProvider } from '../../ui'
import { ProjectModal, type ProjectModalProps } from './project-modal'

// React warns about updates made inside `act` unless this global is set.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// jsdom has no ResizeObserver, so whatever makes one here gets a stub that never reports a size.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
)

let root: Root
const onClose = vi.fn()

const fields = () => document.querySelectorAll<HTMLInputElement>('form input, form textarea')
const dialogText = () => document.querySelector('[role=dialog]')?.textContent
/**
 * The event goes to the form itself, not to the button, so a submit also arrives while the button
 * is disabled.
 */
const submit = () =>
  act(async () =>
    document
      .querySelector('form')
      ?.dispatchEvent(new SubmitEvent('submit', { bubbles: true, cancelable: true })),
  )
const pressEscape = () =>
  act(async () =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })),
  )
const type = (place: number, text: string) => act(async () => write(place, text))
/**
 * React keeps track of the value through a property on the element itself. The setter of the
 * prototype goes round it, so the input event counts as a change and `onChange` runs. There is no
 * `act` here because the held keys are written from within one.
 */
function write(place: number, text: string) {
  const field = fields()[place]
  if (!field) throw new Error('no such field')
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, text)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
const show = (props: Omit<ProjectModalProps, 'open' | 'onClose'>) =>
  act(async () =>
    root.render(
      <TooltipProvider>
        <ProjectModal open onClose={onClose} {...props} />
      </TooltipProvider>,
    ),
  )

beforeEach(() => {
  onClose.mockClear()
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(async () => {
  await act(async () => root.unmount())
  document.body.replaceChildren()
})

it('keeps what was typed until the project is made', async () => {
  const answers: { resolve(): void; reject(error: Error): void }[] = []
  const onCreate = vi.fn(
    () => new Promise<void>((resolve, reject) => answers.push({ resolve, reject })),
  )
  await show({ mode: 'create', onCreate })
  // Blanks trim to an empty name: the dialog asks for one and `onCreate` is not called, which the
  // single call expected below confirms.
  await type(0, '  ')
  await submit()
  expect(dialogText()).toContain('Введите название проекта')

  await type(0, ' Запуск ')
  // Typed on while it was being made.
  connectWorkspacePorts({ holdKeysOfDialog: () => async () => write(0, ' Запуск сайта ') })
  // The first submit leaves its promise open. The second one and Escape must then do nothing: one
  // call, and no close.
  await submit()
  await submit()
  await pressEscape()
  expect(onCreate.mock.calls).toEqual([[{ name: 'Запуск' }]])
  expect(onClose).not.toHaveBeenCalled()

  // The rejection lets the held keys be written, and that change of the name clears the error. The
  // message is seen only because the dialog sets it last.
  await act(async () => answers[0]?.reject(new Error('Диск переполнен')))
  expect(dialogText()).toContain('Диск переполнен')
  expect(fields()[0]?.value).toBe(' Запуск сайта ')
  await submit()
  await act(async () => answers[1]?.resolve())
  expect(onClose).toHaveBeenCalledOnce()
})

it('sends the folder of a project as it is where none can be chosen', async () => {
  const onUpdate = vi.fn(async () => {})
  const project = {
    id: 'p',
    name: 'Склад',
    goal: 'Переезд',
    status: 'archived',
    color: '#EF4444',
    folder_id: 'f',
  }
  await show({ mode: 'edit', project: project as Project, onUpdate })
  // An emptied goal is left out of the fields, and `began` alone tells that there was one. The
  // folder 'f' is sent though no choice of folder is shown.
  await type(1, '')
  await submit()
  const fields = { name: 'Склад', color: '#ef4444', folder_id: 'f' }
  expect(onUpdate).toHaveBeenCalledWith('p', { ...fields, began: { goal: 'Переезд' } })
})

it('leaves alone what was changed elsewhere while one typed something else', async () => {
  const onUpdate = vi.fn(async () => {})
  const project = { id: 'p', name: 'Склад', status: 'active', color: '#ef4444' } as Project
  await show({ mode: 'edit', project, onUpdate })
  await type(1, 'Переезд до осени')
  // Same mode and same id, so the dialog keeps its state: the typed goal stays while the untouched
  // name follows the project.
  await show({ mode: 'edit', project: { ...project, name: 'Новый склад' }, onUpdate })
  await submit()
  expect(onUpdate).toHaveBeenCalledWith(
    'p',
    expect.objectContaining({ name: 'Новый склад', goal: 'Переезд до осени' }),
  )
})
