import type { PayloadOf } from '../../../shared/channels/channel'
import type { ContainerImport, ContainerSource } from '../../../shared/channels/files'
import type { itemChannels } from '../../../shared/channels/items'
import type { MessageKey } from '../../../shared/messages'
import { createEmptyDiagramBody } from '../../../shared/pages/diagram-body'
import { type Item, type ItemType, newItemId, type Project } from '../../../shared/records'
import {
  ensureFallbackProject,
  findProject,
  spaceMemoryKey,
  useLastUsedStore,
  usePickerStore,
  useProjectsStore,
} from '../../projects'
import {
  type AwaitedPage,
  isStartupLandingClaimed,
  loadSidebarUiState,
  useAppStore,
  useScopeStore,
  useSidebarRevealStore,
  workspacePorts,
} from '../../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../../ui'
import { refuseIfBodyOverCap } from '../body-cap'
import { emitItemFilesChanged } from '../files/item-files'
import { useMoveDialogStore } from '../move/move-dialog-store'
import { useItemsStore } from '../store/items-store'
import { itemFolderOperations } from '../use-item-folders'
import {
  type CreateTarget,
  clampTargetToVisibleFolder,
  flushedBeforeCreate,
  requestEditorFocus,
} from './create-target'
import {
  buildResolveTargetInput,
  resolveCreateTarget,
  resolveDefaultCreateTarget,
} from './resolve-target'

export interface CreateOptions {
  // Blank: the type's own title.
  title?: string | undefined
  // A page that keeps its text as it is typed.
  bodyFormat?: 'text' | undefined
  templateBody?: string | undefined
  // One of the user's own.
  isTemplate?: boolean
  // It is to be read first. On any other page one goes on at the end of what it begins with.
  opensAtTop?: boolean
  // The editors are written already, or hold nothing that matters here.
  skipFlush?: boolean
  // The item whose content this one is made from: a locked one refuses.
  sourceItemId?: string | undefined
  // These five are for tasks.
  columnId?: string | undefined
  due_date?: string | undefined
  due_end_date?: string | undefined
  scheduled_at?: string | undefined
  scheduled_end_at?: string | undefined
  all_day?: boolean | undefined
  // The item is in the store, nothing is opened yet.
  onCreated?: () => void
  // Opens nothing when a navigation from outside has claimed the start meanwhile.
  yieldToExternalNav?: boolean
  // Only creates: nothing on screen changes.
  background?: boolean
  // The current project stays, and a task isn't opened.
  silent?: boolean
  // Narrows board and tree to the item's project.
  switchScope?: boolean
}

export interface RequestOptions extends CreateOptions {
  // Null, as without it: the one that the user looks at.
  projectId?: string | null
  // Even when a folder is selected in the sidebar.
  atProjectRoot?: boolean
}

// The way on which every new page, diagram and task is made. Null: nothing was created,
// and the user knows why.
export const createOperations = {
  requestCreate(type: ItemType, options: RequestOptions = {}) {
    return awaited(type, options, page => requestCreate(type, options, page))
  },
  createInProject(
    type: ItemType,
    projectId: string,
    sidebarFolderId: string | null,
    options: CreateOptions = {},
  ) {
    return awaited(type, options, page =>
      createInProject(type, projectId, sidebarFolderId, options, page),
    )
  },
  importContainerInProject,
  requestImportContainer,
  placeForFiles,
}

// The operations never change, so that effects can depend on them.
export function useCreateItem() {
  return createOperations
}

const toast = useToastStore.getState().push

const PROJECTS_KNOWN_LATEST_MS = 3000

// From the request on, the user types into the page that comes of it.
async function awaited(
  type: ItemType,
  { background, silent }: CreateOptions,
  create: (page: AwaitedPage | null) => Promise<Item | null>,
): Promise<Item | null> {
  const isShown = !background && !(type === 'task' && silent)
  const page = isShown ? workspacePorts.awaitPage(newItemId(type)) : null
  try {
    return await create(page)
  } finally {
    page?.end()
  }
}

async function requestCreate(
  type: ItemType,
  options: RequestOptions,
  page: AwaitedPage | null,
): Promise<Item | null> {
  await projectsKnown()
  const target = await resolveVisibleTarget(options.atProjectRoot, options.projectId)
  if (target.kind === 'ready') {
    return createInProject(type, target.projectId, target.folderId, options, page)
  }
  const allowedProjectIds = target.kind === 'needs-picker' ? target.allowedProjectIds : null
  return createInDefaultProject(type, allowedProjectIds, options, page)
}

// Who asks for a page as soon as he sees the window isn't asked for a project in turn.
async function projectsKnown(): Promise<void> {
  const areKnown = () => useAppStore.getState().activeSpaceProjectIds !== null
  if (areKnown()) return
  await new Promise<void>(resolve => {
    const stop = useAppStore.subscribe(() => areKnown() && end())
    const latest = setTimeout(end, PROJECTS_KNOWN_LATEST_MS)
    function end() {
      stop()
      clearTimeout(latest)
      resolve()
    }
  })
}

async function createInDefaultProject(
  type: ItemType,
  allowedProjectIds: string[] | null,
  options: CreateOptions,
  page: AwaitedPage | null,
): Promise<Item | null> {
  const { activeSpaceId, activeSpaceProjectIds } = useAppStore.getState()
  const { lastUsedProjectId, lastProjectByFolder } = useLastUsedStore.getState()
  const target = resolveDefaultCreateTarget({
    allowedProjectIds,
    projects: useProjectsStore.getState().projects,
    spaceProjectIds: activeSpaceProjectIds,
    lastUsedProjectId,
    lastProjectByFolder,
    spaceKey: spaceMemoryKey(activeSpaceId),
  })
  if (target.kind !== 'ready' && target.kind !== 'create-project') {
    const picked = await pickProject(type, allowedProjectIds)
    if (!picked) return null
    const { projectId, switchScope } = picked
    return createInProject(type, projectId, null, { ...options, switchScope }, page)
  }

  const place =
    target.kind === 'ready'
      ? { project: findProject(target.projectId), created: false }
      : await fallbackProjectOrToast()
  if (!place?.project) return null
  const item = await createInProject(type, place.project.id, null, options, page)
  if (item && !options.background) announce(item, place.project, place.created)
  return item
}

// The order is what matters here: nothing is created while an edit isn't stored, and the
// item is known everywhere before its editor opens.
async function createInProject(
  type: ItemType,
  projectId: string,
  sidebarFolderId: string | null,
  options: CreateOptions,
  page: AwaitedPage | null,
): Promise<Item | null> {
  const { templateBody, background, opensAtTop, silent, switchScope, yieldToExternalNav } = options
  const isTextPage = type === 'note' && options.bodyFormat === 'text'
  if (isTextPage && templateBody && refuseIfBodyOverCap('', templateBody)) return null
  const id = page?.itemId ?? newItemId(type)
  const wanted = newItem(id, type, projectId, sidebarFolderId, options)
  const isTypedInto = page && !options.onCreated && !yieldToExternalNav
  if (!options.skipFlush && !(await flushedBeforeCreate())) {
    toast(t(isTypedInto ? 'editorOpen.unsavedFlushWarn' : 'create.blockedUnsaved'), 'error')
    if (isTypedInto) openUnmade(wanted, page)
    return null
  }

  const workspaceFolderId = findProject(projectId)?.folder_id ?? null
  let item: Item
  try {
    item = await invoke('items:create', wanted)
  } catch (error) {
    toast(localizeIpcError(error, t('create.itemFailed')), 'error')
    if (isTypedInto) openUnmade(wanted, page)
    return null
  }
  useItemsStore.getState().updateLocal(item)
  try {
    options.onCreated?.()
  } catch (error) {
    console.error('What follows a creation failed', error)
  }
  if (yieldToExternalNav && isStartupLandingClaimed()) return item
  useLastUsedStore.getState().rememberProject(projectId, workspaceFolderId)
  if (background) return item

  if (type === 'task') {
    const { openItem, setActiveScope, setCurrentProjectId } = useAppStore.getState()
    if (switchScope) setActiveScope({ kind: 'project', projectId })
    else if (!silent) setCurrentProjectId(projectId)
    if (!silent) openItem(item.id)
    return item
  }
  const behind = page?.isLeft()
  // The one that the start makes by itself leaves the tree as it was.
  if (!behind && !yieldToExternalNav) showInTree(item)
  if (!behind && !opensAtTop) requestEditorFocus(item.id)
  workspacePorts.prepareCreatedItemEditor(item, projectId, { behind, silent, switchScope })
  // A blank page is nothing to come back to: it counts from its first word on.
  if (!templateBody && !options.title?.trim()) workspacePorts.markFreshDraft(item.id)
  else useLastUsedStore.getState().rememberItem(projectId, item.id)
  if (!behind) await openPrepared(item, yieldToExternalNav)
  return item
}

// Whoever asked for the page is writing in it by now. It gets its tab all the same, and is made when
// that can be saved.
function openUnmade(wanted: Creation, page: AwaitedPage): void {
  const { id, project_id, type } = wanted
  const now = new Date().toISOString()
  const item: Item = {
    ...{ slug: id, status: '', priority: '', created_at: now, updated_at: now },
    ...{ all_day: true, on_board: type === 'task' },
    ...wanted,
    body: wanted.body ?? '',
    // A task has the editor of a page.
    type: type === 'task' ? 'note' : type,
  }
  const behind = page.isLeft()
  if (!behind) requestEditorFocus(id)
  try {
    workspacePorts.prepareCreatedItemEditor(item, project_id, { behind, silent: true })
    workspacePorts.markFreshDraft(id)
  } catch (error) {
    console.error('The editor in front stays: it can not be read', error)
  }
}

async function requestImportContainer(
  source: ContainerSource,
  options: { background?: boolean; atProjectRoot?: boolean } = {},
): Promise<ContainerImport | null> {
  const place = await placeForFiles(options.atProjectRoot)
  return place && importContainerInProject(source, place.projectId, place.folderId, options)
}

// Where the user looks, or what he answers. Null: he doesn't.
async function placeForFiles(
  atProjectRoot?: boolean,
): Promise<{ projectId: string; folderId: string | null } | null> {
  const target = await resolveVisibleTarget(atProjectRoot)
  if (target.kind === 'ready') return target
  if (target.kind === 'needs-picker') {
    const picked = await pickProject('note', target.allowedProjectIds)
    return picked && { projectId: picked.projectId, folderId: null }
  }
  if (!useAppStore.getState().activeSpaceProjectIds) {
    toast(t('create.projectFirst'), 'warn')
    return null
  }
  const place = await fallbackProjectOrToast()
  return place && { projectId: place.project.id, folderId: null }
}

async function importContainerInProject(
  source: ContainerSource,
  projectId: string,
  folderId: string | null,
  { background }: { background?: boolean } = {},
): Promise<ContainerImport | null> {
  // The file is brought in either way: what isn't stored stays in its tab.
  await flushedBeforeCreate()
  let imported: ContainerImport
  try {
    imported = await invoke('files:import-container', { projectId, folderId, source })
  } catch (error) {
    toast(localizeIpcError(error, t('create.itemFailed')), 'error')
    return null
  }
  const { item } = imported
  useItemsStore.getState().updateLocal(item)
  const workspaceFolderId = findProject(projectId)?.folder_id ?? null
  useLastUsedStore.getState().rememberProject(projectId, workspaceFolderId)
  emitItemFilesChanged(item.id)
  if (background) return imported
  showInTree(item)
  workspacePorts.prepareCreatedItemEditor(item, projectId)
  useLastUsedStore.getState().rememberItem(projectId, item.id)
  await openPrepared(item)
  return imported
}

// The project and folder that the user looks at.
async function resolveVisibleTarget(
  atProjectRoot = false,
  projectId: string | null = null,
): Promise<CreateTarget> {
  const target = resolveCreateTarget(
    buildResolveTargetInput({
      scope: projectId ? { kind: 'project', projectId } : useScopeStore.getState().scope,
      projects: useProjectsStore.getState().projects,
      items: useItemsStore.getState().items,
      activeTabId: workspacePorts.activeTabId(),
      selectedItemId: useAppStore.getState().selectedItemId,
      selectedItemFolderByProject: atProjectRoot
        ? {}
        : loadSidebarUiState().selectedItemFolderByProject,
    }),
  )
  if (target.kind !== 'ready' || !target.folderId) return target
  const folders = await itemFolderOperations.listItemFolders(target.projectId).catch(() => [])
  return clampTargetToVisibleFolder(
    target,
    folders.map(folder => folder.id),
  )
}

const NEW_TITLES = {
  note: 'create.newPageTitle',
  diagram: 'home.newDiagram',
  task: 'home.newTask',
} as const satisfies Record<ItemType, MessageKey>

type Creation = PayloadOf<(typeof itemChannels)['items:create']> & { id: string }

function newItem(
  id: string,
  type: ItemType,
  projectId: string,
  sidebarFolderId: string | null,
  options: CreateOptions,
): Creation {
  const { templateBody, sourceItemId } = options
  const common = {
    id,
    type,
    title: options.title?.trim() || t(NEW_TITLES[type]),
    project_id: projectId,
    ...(sourceItemId && { source_item_id: sourceItemId }),
  }
  const place = sidebarFolderId ? { sidebar_folder_id: sidebarFolderId } : {}
  switch (type) {
    case 'note':
      return {
        ...common,
        ...place,
        ...(options.bodyFormat === 'text' && { body_format: 'text' }),
        ...(options.isTemplate && { from_template: true }),
        prepend_note_date: false,
        body: templateBody,
      }
    case 'diagram':
      return { ...common, ...place, body: templateBody ?? createEmptyDiagramBody() }
    case 'task': {
      const { due_date, due_end_date, scheduled_at, scheduled_end_at, all_day } = options
      return {
        ...common,
        // Without a column the backend takes the first one of the project's own board. The
        // columns on screen may be another space's, and the task would never show.
        status: options.columnId,
        due_date,
        due_end_date,
        scheduled_at,
        scheduled_end_at,
        all_day,
      }
    }
  }
}

function showInTree({ id, project_id, sidebar_folder_id = null }: Item): void {
  const place = { projectId: project_id, folderId: sidebar_folder_id, itemId: id }
  useSidebarRevealStore.getState().requestReveal(place)
}

// An expanded editor shows the prepared tab by itself.
async function openPrepared(item: Item, yieldToExternalNav = false): Promise<void> {
  if (workspacePorts.isExpanded()) return
  const options = { fullscreen: false, skipPrepare: true, yieldToExternalNav }
  if (item.type === 'diagram') await workspacePorts.openDiagramEditor(item.id, options)
  else await workspacePorts.openNoteEditor(item.id, options)
}

// The user didn't choose this project: tells which one it is, and offers to correct it.
function announce(item: Item, project: Project, isNewProject: boolean): void {
  const { name } = project
  if (isNewProject) {
    const rename = () => useAppStore.getState().requestProjectEdit(project.id)
    toast(t('create.inNewProjectToast', { name }), 'info', {
      actions: [{ label: t('create.renameProjectAction'), onClick: rename }],
    })
    return
  }
  const move = () =>
    useMoveDialogStore.getState().open({
      itemId: item.id,
      projectId: item.project_id,
      folderId: item.sidebar_folder_id ?? null,
      onBoard: item.on_board,
      hasSchedule: Boolean(item.due_date || item.scheduled_at),
      recurring: Boolean(item.recurrence),
    })
  toast(
    t('create.inProjectToast', { name }),
    'info',
    item.type === 'note' ? { actions: [{ label: t('create.moveAction'), onClick: move }] } : {},
  )
}

function pickProject(itemType: ItemType, allowedProjectIds: readonly string[] | null) {
  return usePickerStore.getState().openPicker({
    itemType,
    allowedProjectIds: allowedProjectIds && [...allowedProjectIds],
    workspaceFolderId: null,
  })
}

async function fallbackProjectOrToast() {
  try {
    return await ensureFallbackProject(invoke)
  } catch (error) {
    toast(localizeIpcError(error, t('create.itemFailed')), 'error')
    return null
  }
}
