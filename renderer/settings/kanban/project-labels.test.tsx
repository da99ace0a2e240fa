// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { projectOperations } from '../../projects'
import { useConfirmStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { TooltipProvider } from '../../ui'
import { mayRemovePriorities } from './priority-removal'
import { ProjectLabels } from './project-labels'

// React looks at this global before it accepts act: without it, state updates under act log a
// warning that the environment isn't set up for it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// jsdom brings no ResizeObserver, so a component that constructs one would throw as it mounts. The
// empty methods mean that a change of size is not reported.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
)

let backend: TestBackend
let page: ReturnType<typeof connectPage>
let root: Root

beforeEach(() => {
  // Each test gets its own backend, and the page's requests are routed to it, so the task that one
  // test creates can't change the counts of the other.
  backend = startTestBackend()
  page = connectPage((channel, payload) => backend.request(channel, payload))
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(async () => {
  // Unmounting comes first, so that the effects are cleaned up while the page and the backend that
  // they use still stand.
  await act(async () => root.unmount())
  document.body.replaceChildren()
  await backend.close()
})

/**
 * Searches the whole document, since a dialog may be rendered outside the root's element. Null
 * means that no dialog is open, which the last step of the first test relies on.
 */
const question = () => document.querySelector('[role=dialog]')?.textContent ?? null
/**
 * One click starts a chain of requests and state updates. Waiting 50 real milliseconds inside act
 * lets them settle and render before the next expectation.
 */
const pause = () => act(() => new Promise(resolve => setTimeout(resolve, 50)))

it('removes a label unasked only when it is certain that neither a task nor a page has it', async () => {
  const [project] = backend.invoke('projects:list')
  if (!project) throw new Error('There is no project')
  const label = { name: 'срочно', color: '#ef4444' }
  backend.invoke('items:create', {
    type: 'task',
    title: 'Позвонить',
    project_id: project.id,
    labels: [label],
  })
  const removeFirst = async () => {
    // The first match is the topmost label, so the order of the calls decides which label is
    // removed.
    const button = document.querySelector<HTMLElement>('[aria-label="Удалить метку"]')
    await act(async () => button?.click())
    await pause()
  }
  const palette = () => backend.invoke('projects:list')[0]?.label_palette?.map(({ name }) => name)
  await projectOperations.fetchProjects()
  // Set before the first render, so both the list's own read and the one made on the click fail.
  // The count is then unknown, and the question has to say so.
  page.failing.add('items:list')
  await act(async () =>
    root.render(
      <TooltipProvider>
        <ProjectLabels />
      </TooltipProvider>,
    ),
  )
  await removeFirst()
  expect(question()).toContain('Посчитать их не удалось')
  const answer = async (text: string) => {
    const buttons = [...document.querySelectorAll<HTMLElement>('[role=dialog] button')]
    await act(async () => buttons.find(each => each.textContent === text)?.click())
    await pause()
  }
  // Cancelling keeps the label in place, so the next call meets the same one, this time with
  // readable items.
  await answer('Отмена')

  page.failing.clear()
  await removeFirst()
  expect(question()).toContain('«Срочно»')
  expect(question()).toContain('снята с 1 задачи')
  await answer('Удалить')
  // The task was given «срочно» while the question names «Срочно»: it is counted and loses the
  // label in spite of the different case.
  expect(backend.invoke('items:list')[0]?.labels).toEqual([])

  // "Баг" is the next one.
  const recipe = { type: 'note', title: 'Плов', project_id: project.id } as const
  // A note, so the count has to speak of a page where the first one spoke of a task.
  backend.invoke('items:create', { ...recipe, labels: [{ name: 'баг', color: '#f97316' }] })
  await removeFirst()
  expect(question()).toContain('снята с 1 страницы')
  await answer('Удалить')

  // No item has the third label: the count is 0 and it goes without a dialog.
  await removeFirst()
  expect(question()).toBeNull()
  expect(palette()).toEqual(['Дизайн'])
})

it('asks before tasks lose their priority, also when nobody can say how many', async () => {
  const [project] = backend.invoke('projects:list')
  if (!project) throw new Error('There is no project')
  backend.invoke('items:create', {
    type: 'task',
    title: 'Позвонить',
    project_id: project.id,
    priority: 'high',
  })
  const level = (id: string) => ({ id, label: id, color: '#000000' })
  // The only task has 'high', so 'low' counts 0 and resolves at once. A question would leave this
  // await pending, as nothing here answers it.
  expect(await mayRemovePriorities([level('low')])).toBe(true)

  // The request appears only after the items have been read, so the store is polled for it.
  const asked = () => vi.waitUntil(() => useConfirmStore.getState().request)
  const removal = mayRemovePriorities([level('high')])
  expect((await asked())?.message).toContain('у 1 задачи')
  // Null stands for a dismissed question. Only true lets the removal go on.
  useConfirmStore.getState().resolve(null)
  expect(await removal).toBe(false)

  page.failing.add('items:list')
  // The same 'low' that went unasked above is asked about now, because a failed read gives no
  // count rather than 0.
  const blind = mayRemovePriorities([level('low')])
  expect((await asked())?.message).toContain('Не удалось посчитать')
  useConfirmStore.getState().resolve(true)
  expect(await blind).toBe(true)
})
