/*
 * Performs one random edit on a device per call, so that repeated calls build up a mixed history
 * of changes. Candidate ids are drawn first, then the rarer cases (task levels, board lists,
 * locked items, checklists) may each take the turn and return early. What remains falls through a
 * ladder of weighted branches that call the device's own methods or its invoke channel. Some turns
 * change nothing, because the chosen branch finds no id to work on.
 */
import { DEFAULT_SPACE_ID } from '../../shared/projects/spaces'
import { allLists } from './board-lists'
import type { Device } from './device'
import type { Random } from './random'

// One thing that somebody does in the program, by chance. Most of it meets in a few items.
export function editByChance(
  device: Device,
  random: Random,
  newWord: (kind: string) => string,
  // Half of what people do here.
  withChecklists = false,
): void {
  const { invoke } = device
  // Only the first six ids are candidates, so edits keep landing on the same few rows. An empty
  // list gives null, which the branches below have to allow for.
  const someOf = (ids: readonly string[]) => (ids.length > 0 ? random.pick(ids.slice(0, 6)) : null)
  const item = someOf(device.items())
  const project = someOf(device.idsOf('projects'))
  const folder = someOf(device.idsOf('item_folders'))
  const space = someOf(device.idsOf('folders'))
  // One draw is compared with rising bounds, so a branch's share is the gap to the bound before
  // it: 240 fails 80, 150 and 230 but passes 400, a branch 170 wide. Inserting a branch shifts the
  // shares of its neighbours.
  const chance = random.below(1000)
  if (project && random.oneIn(50)) {
    const task = someOf(
      device.idsOf(`items WHERE type = 'task' AND deleted_at IS NULL AND NOT locked`),
    )
    // With no open task to pick, this is null and a new task is made instead.
    const isOld = task && !random.oneIn(3)
    device.giveLevel(isOld ? task : device.newItem(project, newWord('text'), 'task'), random)
    return
  }
  if (random.oneIn(25)) {
    const list = random.pick(Object.keys(allLists))
    const places: Record<string, string | null> = {
      columns: space ?? DEFAULT_SPACE_ID,
      'labels of an item': item && !device.isLocked(item) ? item : null,
    }
    // Testing with "in" keeps a listed but null place apart from an unlisted one: a locked item
    // gives null and skips the change, while other lists fall back to the project.
    const place = list in places ? places[list] : project
    if (place) device.changeBoard(list, place, newWord('entry'), random)
    return
  }
  // Has to come before the ladder, whose branches edit the item as an unlocked one.
  if (item && editLocked(device, item, random, newWord)) return
  if (item && withChecklists && random.oneIn(2)) {
    device.changeChecklist(item, newWord('entry'), random)
    return
  }
  if (!project) {
    invoke('projects:create', { name: newWord('project') })
  } else if (!item || chance < 80) {
    device.newItem(project, newWord('text'))
  } else if (chance < 150) {
    const gone = someOf(device.openAndDeleted())
    if (gone) device.write(gone, 'text', newWord('text'))
    else device.openPage(item)
  } else if (chance < 230) device.write(item, 'text', newWord('text'))
  else if (chance < 400) device.writeOn(item, newWord('text'), random)
  else if (chance < 500) device.write(item, 'title', newWord('title'))
  else if (chance < 570) device.changeChecklist(item, newWord('entry'), random)
  else if (chance < 620) invoke('items:update', { id: item, project_id: project })
  else if (chance < 660) moveIntoFolder(item, folder)
  else if (chance < 700) invoke('items:set-board', { id: item, onBoard: random.oneIn(2) })
  else if (chance < 740) device.delete(item)
  else if (chance < 770) {
    const gone = someOf(device.items(true))
    if (gone) invoke('items:trash-restore', { id: gone })
  } else if (chance < 800) {
    // Deleting comes before the list is read again, so the item just deleted can be a candidate
    // for final removal.
    if (random.oneIn(2)) device.delete(item)
    const gone = someOf(device.items(true))
    if (gone) device.deleteForGood(gone)
  } else if (chance < 820) device.addFile(item, newWord('file'), random.below(20))
  else if (chance < 830) {
    const file = someOf(
      device.idsOf(
        'files WHERE item_id IN (SELECT id FROM items WHERE deleted_at IS NULL AND NOT locked)',
      ),
    )
    if (file) invoke('files:delete', { fileId: file, force: true })
  } else if (chance < 860) {
    // Folder and project are drawn separately, so a folder of another project is dropped and the
    // new one gets no parent.
    const parent_id = folder && projectOf(folder) === project ? folder : null
    invoke('item-folders:create', { project_id: project, name: newWord('folder'), parent_id })
  } else if (chance < 890) moveFolder(folder)
  else if (chance < 900) {
    if (folder) invoke('item-folders:delete', { project_id: projectOf(folder), id: folder })
  } else if (chance < 915) invoke('projects:create', { name: newWord('project') })
  else if (chance < 930) device.writeGoal(project, newWord('goal'))
  else if (chance < 935) device.deleteProject(project)
  else if (chance < 945) invoke('folders:create', { name: newWord('space') })
  else if (chance < 960) invoke('projects:update', { id: project, folder_id: space })
  else if (chance < 965) {
    if (space) invoke('folders:delete', { id: space })
  } else if (chance < 980) {
    invoke('templates:save', { name: newWord('template'), body: '<p>Кто был</p>' })
  } else {
    invoke('settings:save', { kanbanColumnsByProject: { [project]: ['todo', 'done'] } })
  }

  function projectOf(folderId: string): string {
    const row = device.store.get<{ project_id: string }>(
      'SELECT project_id FROM item_folders WHERE id = ?',
      folderId,
    )
    return row?.project_id ?? ''
  }

  function moveIntoFolder(id: string, folderId: string | null): void {
    // Without a folder the project key is left out altogether rather than sent empty.
    const project_id = folderId ? { project_id: projectOf(folderId) } : {}
    invoke('items:move-to-folder', { item_id: id, folder_id: folderId, ...project_id })
  }

  function moveFolder(id: string | null): void {
    if (!id) return
    const parent = someOf(device.idsOf('item_folders'))
    const target = parent ? projectOf(parent) : random.pick(device.idsOf('projects'))
    // The parent comes from the same table as the moved folder and may be that very folder. A
    // refusal ends the turn quietly here, while errors from the other invoke calls reach the
    // caller.
    try {
      invoke('item-folders:move', {
        project_id: projectOf(id),
        id,
        parent_id: parent,
        target_project_id: target,
      })
    } catch {
      // Into itself: the program refuses.
    }
  }
}

// True: it has a lock, or has one now.
function editLocked(
  device: Device,
  item: string,
  random: Random,
  newWord: (kind: string) => string,
): boolean {
  const isProtected = device.protection.isProtected()
  if (!device.isLocked(item)) {
    // Locking needs protection to be on, and then happens about once in 30 turns; otherwise the
    // item goes on to the ordinary edits.
    if (!isProtected || !random.oneIn(30)) return false
    device.setLocked(item, true)
  } else if (isProtected && device.isSealed(item)) {
    void device.openSealed(item, random.pick(passwords))
  } else if (random.oneIn(4)) device.write(item, 'title', newWord('title'))
  else if (isProtected && random.oneIn(10)) device.setLocked(item, false)
  else if (isProtected) device.writeLocked(item, newWord('text'))
  // Also reached when nothing was done, as for a locked item with protection off that misses the
  // one-in-four title change.
  return true
}

export const passwords = ['first', 'second']
