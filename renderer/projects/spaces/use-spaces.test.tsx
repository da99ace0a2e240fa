// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { DEFAULT_SPACE_ID, type WorkspaceSpace } from '../../../shared/projects/spaces'
import { useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { SpaceSwitcher } from '../../sidebar/space-switcher'
import { TooltipProvider, useToastStore } from '../../ui'
import { spaceOperations } from './use-spaces'

// React's act expects this flag in the global scope and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// jsdom has no ResizeObserver, so a rendered component that creates one would throw.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
)

const { createSpace, deleteSpace, renameSpace } = spaceOperations
let backend: TestBackend
let page: ReturnType<typeof connectPage>
let root: Root

const app = useAppStore.getState
const folderNames = () => backend.invoke('folders:list').map(({ name }) => name)
const toasts = () => useToastStore.getState().toasts.map(({ message }) => message)

beforeEach(() => {
  backend = startTestBackend()
  // The operations reach the same backend that the tests query directly, so what they store can be
  // checked there.
  page = connectPage((channel, payload) => backend.request(channel, payload))
  // The stores outlive a single test: toasts left from one would break the exact lists expected in
  // the next.
  useToastStore.setState({ toasts: [] })
  useAppStore.setState({
    activeSpaceId: DEFAULT_SPACE_ID,
    defaultSpaceName: null,
  })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(async () => {
  await act(async () => root.unmount())
  document.body.replaceChildren()
  await backend.close()
})

it('counts a space as made once it is stored, though the lists cannot be read', async () => {
  // Only reading fails here. The refresh swallows that, so createSpace still goes on to open the
  // new space.
  page.failing.add('projects:list')
  const work = await createSpace('Работа')
  expect(app().activeSpaceId).toBe(work?.id)
  expect(toasts()).toEqual([])

  page.failing.add('folders:create')
  expect(await createSpace('Дом')).toBeNull()
  expect(toasts()).toEqual(['Не удалось создать спейс'])
})

it('moves what a deleted space held, and follows it when the space was open', async () => {
  // Each creation also opens its space, so home, made last, is the open one from here on.
  const [work, home] = [await createSpace('Работа'), await createSpace('Дом')]
  if (!work || !home) throw new Error('no spaces')
  const project = backend.invoke('projects:create', { name: 'Склад', folder_id: work.id })

  // The deleted space isn't the open one, so deleteSpace selects nothing and home stays open.
  await deleteSpace(work.id, home.id)
  expect(app().activeSpaceId).toBe(home.id)
  const projects = backend.invoke('projects:list')
  expect(projects.find(({ id }) => id === project.id)?.folder_id).toBe(home.id)

  // Now the open space itself goes, so its transfer target is selected, and the settings must hold
  // that choice, too.
  await deleteSpace(home.id, DEFAULT_SPACE_ID)
  expect(app().activeSpaceId).toBe(DEFAULT_SPACE_ID)
  expect(backend.invoke('settings:get').activeSpaceId).toBe(DEFAULT_SPACE_ID)
  // Home is gone already. The backend's own message is shown, and it is the only toast: the
  // deletions before it succeeded.
  await deleteSpace(home.id, DEFAULT_SPACE_ID)
  expect(toasts()).toEqual(['Спейс не найден'])
})

it('keeps the name of the default space in the settings', async () => {
  // The default id takes the branch that saves a setting and then updates the store, instead of
  // renaming a folder.
  await renameSpace(DEFAULT_SPACE_ID, 'Личное')
  expect(backend.invoke('settings:get').defaultSpaceName).toBe('Личное')
  expect(app().defaultSpaceName).toBe('Личное')
})

it('gives up a typed name on Escape, and only then closes the menu', async () => {
  const spaces: WorkspaceSpace[] = [{ id: DEFAULT_SPACE_ID, name: 'Основной' }]
  await act(async () =>
    root.render(
      <TooltipProvider>
        <SpaceSwitcher spaces={spaces} activeSpaceId={DEFAULT_SPACE_ID} onSelect={() => {}} />
      </TooltipProvider>,
    ),
  )
  const press = (element: Element | null | undefined) =>
    act(async () => element?.dispatchEvent(new MouseEvent('click', { bubbles: true })))
  const key = (name: string) => {
    const event = new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true })
    return act(async () => (document.querySelector('input') ?? document.body).dispatchEvent(event))
  }
  const type = async (text: string) => {
    const rows = [...document.querySelectorAll('[role=menuitem]')]
    await press(rows.find(row => row.textContent === 'Новый спейс'))
    const field = document.querySelector('input')
    if (!field) throw new Error('no field')
    // React tracks the value through a property on the input itself. The prototype's setter goes
    // past it, so the input event counts as a change.
    const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set
    setValue?.call(field, text)
    await act(async () => field.dispatchEvent(new Event('input', { bubbles: true })))
  }

  await press(document.querySelector('[data-testid=space-switcher]'))
  await type('Не надо')
  // With the field open, Escape drops only the field; the menu must remain for the second attempt.
  await key('Escape')
  expect(document.querySelector('[role=menu]')).not.toBeNull()
  await type('Работа')
  await key('Enter')
  // Enter starts a chain of asynchronous calls that nobody here can await, so a short wait inside
  // act lets them settle.
  await act(() => new Promise(resolve => setTimeout(resolve, 20)))
  expect(folderNames()).toEqual(['Работа'])
})
