// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { DEFAULT_SPACE_ID } from '../../../shared/projects/spaces'
import type { DragSource } from '../../dnd'
import {
  collectFolderDescendantIds,
  useProjectsStore,
  useTreeStore,
  workspaceFolderSiblingIds,
} from '../../projects'
import { refreshWorkspace, useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useToastStore } from '../../ui'
import { entryListDroppableId, itemFolderDroppableId, projectListDroppableId } from '../sidebar-ids'
import { resetSidebar, useSidebarStore } from '../sidebar-store'
import { buildSidebarTree } from '../tree/sidebar-tree'
import { applySidebarDragAction } from './apply-drag-action'
import { resolveSidebarDropOutcome } from './drag-action'
import { entriesIn, type SidebarDragSnapshot } from './drop-rules'

import '../../items/area'
import '../../projects/area'

let backend: TestBackend
let page: ReturnType<typeof connectPage>

// The stores live as long as the module, so toasts, the current project and the sidebar's state
// are reset for each test, beside a new backend.
beforeEach(async () => {
  backend = startTestBackend()
  // What the page asks for goes straight to the test backend. The connection also notes the
  // channels used and can let chosen ones fail, which the second test relies on.
  page = connectPage((channel, payload) => backend.request(channel, payload))
  useToastStore.setState({ toasts: [] })
  useAppStore.setState({ currentProjectId: null })
  resetSidebar()
})
afterEach(() => backend.close())

// Each step makes a random drop and repeats it on plain arrays. The arrays are then compared with
// the tree as drawn, with the tree after a refresh, and with the order in the database.
it('puts a row where the line was, a hundred times', async () => {
  await fillStore()
  // A fixed seed gives the same hundred drops on every run, so a failing step can be reached
  // again.
  const random = randomFrom(7)
  const pick = <T>(list: readonly T[]) => list[random(list.length)] as T
  let moves = 0
  for (let step = 0; step < 100; step++) {
    const tree = drawnTree()
    const lists = listsOf(tree)
    const [zoneId, ids] = pick(Object.entries(lists).filter(([, list]) => list.length > 0))
    // The first part of a zone's id tells what its rows are: 'item-folders:a:__root__' gives
    // 'item-folders' and so the kind 'item-folder'. The target is picked among zones with the same
    // first part.
    const [prefix = ''] = zoneId.split(':')
    const id = pick(ids)
    const source: DragSource = { kind: KINDS[prefix] ?? 'note', id, zoneId, index: ids.indexOf(id) }
    const target = pick(Object.keys(lists).filter(each => each.startsWith(`${prefix}:`)))
    const targetIds = lists[target] ?? []
    // A list of three rows has four gaps, 0 to 3, hence the one more.
    const insertIndex = random(targetIds.length + 1)

    const hover = { source, hoveredZoneId: target, insertIndex, band: null, snapshot: tree }
    const action = resolveSidebarDropOutcome(hover)
    // For a folder dropped into its own branch the expected lists stay as they are.
    if (!isInside(tree, id, target)) {
      // The index counts the dragged row too, so the list is cut first and the row taken out
      // afterwards. With a, b, c and a dropped at 2, the halves a, b and c become b and c, and the
      // result is b, a, c.
      const [above, below] = [targetIds.slice(0, insertIndex), targetIds.slice(insertIndex)]
      const without = (list: string[]) => list.filter(each => each !== id)
      // The source is written before the target. Within one list both are the same key, and the
      // other way round the row would be lost.
      lists[zoneId] = without(ids)
      lists[target] = [...without(above), id, ...without(below)]
    }
    const drop = `${step}: ${source.kind} ${id} from ${zoneId} to ${target} at ${insertIndex}`

    // Not awaited yet: the check that follows looks at the tree while the write is still under
    // way.
    const isWritten = applySidebarDragAction(action, tree, id)
    // A page doesn't go back to its old place while the new one is being written.
    if (prefix === 'entries') expect(listsOf(drawnTree())[target], drop).toEqual(lists[target])
    await isWritten
    await refreshWorkspace()
    // What lies in a folder goes with it into another project.
    const shown = listsOf(drawnTree())
    expect(shown[zoneId], drop).toEqual(lists[zoneId])
    expect(shown[target], drop).toEqual(lists[target])
    // Nothing is lost or doubled anywhere. The ids are sorted because a folder moved to another
    // project takes its inner lists to other zones, which changes the order in which they are
    // joined.
    expect(Object.values(shown).flat().sort(), drop).toEqual(Object.values(lists).flat().sort())
    if (action.kind === 'noop') continue
    moves += 1
    expect(storedOrder(lists[target] ?? []), drop).toEqual(lists[target])
  }
  // Guards against a run in which most drops were refused and little was tested.
  expect(moves).toBeGreaterThan(70)
  expect(useToastStore.getState().toasts.filter(({ level }) => level === 'warn')).toEqual([])
})

it('stops at a failure and tells it once', async () => {
  await fillStore()
  const tree = drawnTree()
  const [project, other] = tree.grouped.get(null) ?? []
  // The lists of pages that lie directly in the first two projects, outside of folders.
  const [zoneId, target] = [project, other].map(each => entryListDroppableId(each?.id ?? '', null))
  const id = listsOf(tree)[zoneId ?? '']?.[0] ?? ''
  const source: DragSource = { kind: 'note', id, zoneId: zoneId ?? '', index: 0 }
  const drop = (hoveredZoneId = '', insertIndex = 0) => {
    const hover = { source, hoveredZoneId, insertIndex, band: null, snapshot: tree }
    return applySidebarDragAction(resolveSidebarDropOutcome(hover), tree)
  }
  const warnings = () => useToastStore.getState().toasts.filter(({ level }) => level === 'warn')
  // Forgets the requests made while filling the store, so that only those of the drop are counted.
  page.sent.length = 0
  page.failing.add('items:move-to-folder').add('items:reorder-sidebar')

  await expect(drop(target)).rejects.toThrow()
  // The failed move is the only request, and the other project isn't unfolded: what would follow a
  // success is left out.
  expect(page.sent.map(({ channel }) => channel)).toEqual(['items:move-to-folder'])
  expect(useSidebarStore.getState().ui.expandedProjects).not.toContain(other?.id)
  expect(warnings()).toHaveLength(1)
  useToastStore.setState({ toasts: [] })
  // The first project's own list has three pages, so 3 is the gap behind the last one and the drop
  // becomes a reorder. Moves and reorders report failures in different ways, and each must end in
  // a single warning.
  await expect(drop(zoneId, 3)).rejects.toThrow()
  expect(warnings()).toHaveLength(1)
  // The row goes back.
  await expect.poll(() => listsOf(drawnTree())).toEqual(listsOf(tree))
  await refreshWorkspace()
})

/**
 * Covers the three sorts of zone that listsOf makes.
 */
const KINDS: Record<string, DragSource['kind']> = {
  folder: 'project',
  'item-folders': 'item-folder',
  entries: 'note',
}

/**
 * Reads the stores anew on each call, so it also shows a row placed ahead of the backend's answer.
 */
function drawnTree(): SidebarDragSnapshot {
  const { tree: data } = useTreeStore.getState()
  const tree = buildSidebarTree(data, useProjectsStore.getState().projects, DEFAULT_SPACE_ID)
  return { ...tree, activeSpaceRootId: null }
}

// Every list by its zone, as the tree draws it.
function listsOf(tree: SidebarDragSnapshot): Record<string, string[]> {
  const projectIds = (tree.grouped.get(null) ?? []).map(({ id }) => id)
  const lists = { [projectListDroppableId(null)]: projectIds }
  for (const projectId of projectIds) {
    const folders = tree.itemFoldersByProject[projectId] ?? []
    // Null stands for the project's own level. Empty folders get their lists as well, so they can
    // be picked as targets.
    for (const folderId of [null, ...folders.map(({ id }) => id)]) {
      const entries = entriesIn(tree, projectId, folderId)
      lists[entryListDroppableId(projectId, folderId)] = entries.map(({ id }) => id)
      lists[itemFolderDroppableId(projectId, folderId)] = workspaceFolderSiblingIds(
        folders,
        folderId,
      )
    }
  }
  return lists
}

function storedOrder(ids: readonly string[]): string[] {
  // Ranks of pages and numbers of the other rows share one column here. Their order against each
  // other means nothing, but each list asked about holds rows of one kind only.
  const rows = backend.store.all<{ id: string }>(
    `SELECT id, sort_order AS place FROM projects UNION ALL SELECT id, sort_order FROM item_folders
     UNION ALL SELECT id, sidebar_rank FROM items ORDER BY place`,
  )
  // An id missing from the database drops out here, and the comparison then fails.
  return rows.map(({ id }) => id).filter(id => ids.includes(id))
}

// A folder can't go into itself.
function isInside(tree: SidebarDragSnapshot, folderId: string, zoneId: string): boolean {
  const folders = Object.values(tree.itemFoldersByProject).flat()
  const branch = [folderId, ...collectFolderDescendantIds(folders, folderId)]
  // Zones of pages and of folders both end in the id of the folder they belong to. The colon makes
  // sure that the whole id matches.
  return branch.some(id => zoneId.endsWith(`:${id}`))
}

/**
 * Gives three projects the same content: nested folders, and three pages each at the project's own
 * level, in a folder and in a folder within it.
 */
async function fillStore(): Promise<void> {
  const projectIds = [backend.projectId]
  for (const name of ['бета', 'Альфа']) {
    projectIds.push(backend.invoke('projects:create', { name }).id)
  }
  for (const project_id of projectIds) {
    const folder = (name: string, parent_id: string | null = null) =>
      backend.invoke('item-folders:create', { project_id, name, parent_id }).id
    const first = folder('Первая')
    const gone = folder('Лишняя')
    folder('вторая')
    folder('Из лишней', gone)
    // Deleted while another folder still lies in it, so the drops also run on a store that has
    // been through this.
    backend.invoke('item-folders:delete', { project_id, id: gone })
    folder('Третья')
    for (const sidebar_folder_id of [null, first, folder('Внутри', first)]) {
      for (const type of ['note', 'diagram', 'note'] as const) {
        backend.invoke('items:create', { type, title: 'Страница', project_id, sidebar_folder_id })
      }
    }
  }
  // The rows were made in the backend behind the page's back; the stores learn of them only now.
  await refreshWorkspace()
}

function randomFrom(seed: number): (below: number) => number {
  let state = seed
  return below => {
    // Kept to 32 bits without a sign, so the quotient stays below 1 and the result below the
    // limit. Seed 7 gives 1025555898 first, about 0.239 of 2 ** 32, so a limit of 10 yields 2.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}
