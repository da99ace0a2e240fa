// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { MAX_EDIT_TEXT_BYTES } from '../../../shared/limits'
import { useProjectsStore } from '../../projects'
import {
  connectWorkspacePorts,
  places,
  useAppStore,
  useSidebarRevealStore,
  workspacePorts,
} from '../../shell'
import { connectPage } from '../../shell/testing'
import { useToastStore } from '../../ui'
import { createTaskInSight } from '../actions/place-actions'
import { useItemsStore } from '../store/items-store'
import { createOperations } from './create-item'
import { consumeEditorFocus } from './create-target'

const { createInProject, requestCreate } = createOperations
/**
 * Copied at load, before a test connects ports of its own, so that beforeEach can put these back.
 */
const noEditor = { ...workspacePorts }
/**
 * The function and not its result: each app() reads the state of that moment.
 */
const app = useAppStore.getState
let backend: TestBackend
let projectId: string

const toasts = () => useToastStore.getState().toasts
/**
 * What the backend has stored, whatever the client's list says.
 */
const created = () => backend.invoke('items:list')
/**
 * Clicks the first action with this label in any toast. Without one it does nothing, and the
 * expectation after it has to notice.
 */
const press = (label: string) =>
  toasts()
    .flatMap(toast => toast.actions ?? [])
    .find(action => action.label === label)
    ?.onClick()

/**
 * Puts the window into a space: the store gets all the projects, and the space gets the ids of
 * those directly in its folder. Null means the projects that are in no folder.
 */
function enterSpace(spaceId: string | null) {
  const projects = backend.invoke('projects:list')
  useProjectsStore.getState().setProjects(projects)
  // A missing folder_id counts as null, or such a project would match no space.
  const own = projects.filter(project => (project.folder_id ?? null) === spaceId)
  useAppStore.setState({
    activeSpaceId: spaceId,
    activeSpaceProjectIds: new Set(own.map(project => project.id)),
  })
}

// The stores outlast a test while the backend is new each time, so what the tests read is set back
// here. Entering the space comes last, as it reads the projects from the new backend.
beforeEach(() => {
  backend = startTestBackend()
  projectId = backend.projectId
  connectPage((channel, payload) => backend.request(channel, payload))
  connectWorkspacePorts(noEditor)
  useItemsStore.setState({ items: [] })
  useToastStore.setState({ toasts: [] })
  app().setActiveScope({ kind: 'all' })
  useAppStore.setState({ selectedItemId: null })
  enterSpace(null)
})
afterEach(() => backend.close())

describe('creating in a project', () => {
  it('saves open edits first, and opens the page when it is known everywhere', async () => {
    // The ports and the callback write down their turn along with the counts of that moment, so
    // both the order and the state at each step are checked.
    const steps: string[] = []
    connectWorkspacePorts({
      flushAndSaveAll: async () => {
        steps.push(`saved, ${created().length} items`)
        // True lets the creation go on; a test below answers false and gets no page.
        return true
      },
      prepareCreatedItemEditor: () => steps.push('tab'),
      openNoteEditor: async () => steps.push('open'),
    })
    const item = await createInProject('note', projectId, null, {
      title: ' План ',
      // By now the list already holds the item, though its tab isn't prepared yet.
      onCreated: () => steps.push(`stored, ${useItemsStore.getState().items.length} rows`),
    })
    expect(steps).toEqual(['saved, 0 items', 'stored, 1 rows', 'tab', 'open'])
    expect(item).toMatchObject({ title: 'План', body: '', project_id: projectId })
  })

  it.each([
    ['the end of what it begins with', false],
    ['the top of what is to be read first', true],
  ])('opens a page at %s', async (_place, opensAtTop) => {
    const page = { templateBody: '<h1>План</h1><p>Когда?</p>', opensAtTop }
    const item = await createInProject('note', projectId, null, page)
    // The answer is the opposite of opensAtTop: a page to be read from its top leaves no request
    // for the focus.
    expect(consumeEditorFocus(item?.id ?? '')).toBe(!opensAtTop)
  })

  // The third case is about bytes, not letters: "я" takes two in UTF-8, so half the limit plus one
  // letter is just over it.
  it.each<[string, { flush?: () => Promise<boolean>; text?: string; target?: string }, string]>([
    ['an edit is not saved', { flush: async () => false }, 'Правки не сохранились'],
    [
      'an editor cannot be read',
      { flush: () => Promise.reject(new Error('refused')) },
      'Правки не сохранились',
    ],
    ['the text is too long', { text: 'я'.repeat(MAX_EDIT_TEXT_BYTES / 2 + 1) }, 'Вставка слишком'],
    ['the backend refuses', { target: 'gone' }, 'Проект не найден'],
  ])('creates nothing when %s', async (_case, { flush, text, target = projectId }, message) => {
    // The cases that give no flush keep the ports from beforeEach and fail at a later point.
    if (flush) connectWorkspacePorts({ flushAndSaveAll: flush })
    const options = { bodyFormat: 'text', templateBody: text } as const
    // A refusal is null together with a toast, not a rejected promise, even where the flush itself
    // rejects.
    expect(await createInProject('note', target, null, options)).toBeNull()
    expect(toasts()[0]?.message).toContain(message)
    expect(created()).toEqual([])
    expect(useItemsStore.getState().items).toEqual([])
  })

  it('changes nothing on screen in the background', async () => {
    // Takes away a request that an earlier test may have left, so that the null below speaks of
    // this creation.
    useSidebarRevealStore.getState().consume()
    await createInProject('note', projectId, null, { background: true })
    expect(created()).toHaveLength(1)
    expect(app()).toMatchObject({ selectedItemId: null, currentProjectId: null })
    expect(useSidebarRevealStore.getState().request).toBeNull()
  })

  it("puts a task into the first column of its own project's board", async () => {
    // With "done" as its single column, this project's board also begins with it, and the new task
    // must take that status.
    backend.invoke('settings:save', { kanbanColumnsByProject: { [projectId]: ['done'] } })
    const task = await createInProject('task', projectId, null)
    expect(task).toMatchObject({ status: 'done', title: 'Новая задача' })
    // Unlike a creation in the background, this one makes the project current.
    expect(app().currentProjectId).toBe(projectId)
  })
})

describe('creating where the user is', () => {
  it('files a page into the folder selected in the sidebar, while it exists', async () => {
    const folder = backend.invoke('item-folders:create', { project_id: projectId, name: 'Папка' })
    const selectedItemFolderByProject = { [projectId]: folder.id }
    // The sidebar's selection is read from the stored places, one folder for each project, so the
    // test writes that entry itself.
    places.setItem('qz.sidebar.v2', JSON.stringify({ selectedItemFolderByProject }))
    app().setCurrentProjectId(projectId)
    expect((await requestCreate('note'))?.sidebar_folder_id).toBe(folder.id)
    // Asking for the project's root wins over the selected folder.
    expect((await requestCreate('note', { atProjectRoot: true }))?.sidebar_folder_id).toBeNull()
    backend.invoke('item-folders:delete', { project_id: projectId, id: folder.id })
    // The test leaves the selection as it was, naming a folder that is gone; the page then goes to
    // the root and is still created.
    expect((await requestCreate('note'))?.sidebar_folder_id).toBeNull()
  })

  it('asks for no project while they are still being read', async () => {
    // Null says that the projects aren't known yet. An empty set would be a space without
    // projects, which gets a new one.
    useAppStore.setState({ activeSpaceProjectIds: null })
    // Not awaited here: the request has to be waiting already when the next line brings the
    // projects.
    const page = requestCreate('note')
    enterSpace(null)
    expect((await page)?.project_id).toBe(projectId)
  })

  it('makes one project for two quick pages in an empty space, and says where they are', async () => {
    const space = backend.invoke('folders:create', { name: 'Дом' })
    enterSpace(space.id)
    // Both begin before a project exists, so the second has to share the one that the first brings
    // about.
    const items = await Promise.all([requestCreate('note'), requestCreate('note')])
    const made = backend.invoke('projects:list').filter(each => each.folder_id === space.id)
    // The array must match in length too, so a second project would fail here.
    expect(made).toMatchObject([{ name: 'Новый проект' }])
    expect(items.map(item => item?.project_id)).toEqual([made[0]?.id, made[0]?.id])
    // One message tells of the new project, and the other just names it.
    expect(toasts().map(toast => toast.message)).toEqual([
      'Создано в новом проекте «Новый проект»',
      'Создано в «Новый проект»',
    ])
    press('Переименовать')
    // Renaming is asked for by putting the project's id into the app's store.
    expect(app().projectEditRequestId).toBe(made[0]?.id)

    // Archived meanwhile: the next page gets a project of its own.
    backend.invoke('projects:archive', { id: made[0]?.id ?? '' })
    // Reads the projects again, so that the store learns of the archiving. The archived one is
    // still among the space's ids, so being listed there must not be enough to be chosen.
    enterSpace(space.id)
    // The scope and the selection still come from the pages made above, and would point to the
    // archived project.
    app().setActiveScope({ kind: 'all' })
    useAppStore.setState({ selectedItemId: null })
    expect((await requestCreate('note'))?.project_id).not.toBe(made[0]?.id)
  })
})

describe('a task typed onto board or calendar', () => {
  // The second value is the name of the project on screen, null for all of them; the third is
  // where the task must land.
  it.each([
    ['all projects', null, 'Текущий'],
    ['an archived one', 'Архив', 'Архив'],
  ])('goes where it is shown: %s', async (_name, shown, expected) => {
    // With the backend's own project archived, the first active one is "Текущий".
    backend.invoke('projects:archive', { id: projectId })
    const archived = backend.invoke('projects:create', { name: 'Архив' })
    backend.invoke('projects:archive', { id: archived.id })
    backend.invoke('projects:create', { name: 'Текущий' })
    enterSpace(null)
    const projects = backend.invoke('projects:list')
    // No project is named null, so the first case leaves no current project.
    app().setCurrentProjectId(projects.find(({ name }) => name === shown)?.id ?? null)
    // The current project is looked for among all those of the space, archived ones included. Only
    // when it isn't found does the first active project get the task.
    const task = await createTaskInSight({ title: 'Позвонить' })
    expect(projects.find(({ id }) => id === task?.project_id)?.name).toBe(expected)
  })
})
