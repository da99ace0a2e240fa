/*
 * Answers the project channels: reading, creating, changing, ordering, archiving and deleting.
 * Changes run inside a store write, and `items:changed` is emitted after it, so that listeners
 * read the finished state. It names the project when one is concerned, and carries nothing when a
 * reorder or a deletion can touch more. An update that brings `began`, the values its editing
 * started from, is merged with what has been stored since.
 */
import type { projectChannels } from '../../shared/channels/projects'
import { orderNumbers } from '../../shared/lists/order-numbers'
import { mergeChanges, orderAfterDrag } from '../../shared/merging/merge-changes'
import { mergeUnversioned } from '../../shared/merging/merge-unversioned'
import { normalizeProjectColor } from '../../shared/projects/colors'
import { normalizeLabelPalette } from '../../shared/projects/label-palette'
import type { Project } from '../../shared/records'
import type { Basis, HandlersOf } from '../basis'
import { requireFolder } from '../folders/store'
import { writeWithRemap } from '../items/remap-cards'
import { removeLabel } from '../items/remove-label'
import { trashItem } from '../items/trash'
import { createProject } from './create'
import { removeProject } from './deleted-projects'
import {
  listProjects,
  nextProjectOrder,
  requireName,
  requireProject,
  touchProject,
  writeStatus,
} from './store'

export const projectHandlers: HandlersOf<typeof projectChannels> = {
  'projects:list': (_payload, { store }) => listProjects(store),

  'projects:create': (payload, context) => {
    const project = context.store.write(() => createProject(context, payload))
    context.emit('items:changed', { projectId: project.id })
    return project
  },

  'projects:update': ({ id, began, ...change }, context) => {
    const { store } = context
    const project = writeWithRemap(context, 'board', () => {
      const before = requireProject(store, id)
      const fields: Record<string, unknown> = { ...change }
      // These two texts are merged only if the request tells what they began as; otherwise the new
      // text simply replaces the stored one.
      for (const name of ['goal', 'body'] as const) {
        const [from, mine, stored] = [began?.[name], change[name], before[name] ?? '']
        // Only undefined means "not sent". A null is a cleared text, and is merged as an empty
        // one.
        if (from === undefined || mine === undefined) continue
        // A merge that ends up empty is stored as null.
        fields[name] = mergeUnversioned({ began: from, mine: mine ?? '', stored }) || null
      }
      if (change.name !== undefined) fields.name = requireName(change.name)
      if (change.color !== undefined) fields.color = normalizeProjectColor(change.color)
      if (change.label_palette) {
        const [mine, stored] = [change.label_palette, normalizeLabelPalette(before.label_palette)]
        const from = began?.label_palette
        // Without the beginning there is nothing to compare with, so the sent palette wins whole.
        const palette = from ? mergeChanges({ began: from, mine, stored }) : mine
        fields.label_palette = JSON.stringify(palette)
      }
      // Null and an absent folder count as the same place, so sending null for a project outside
      // folders is no move. A real move takes a new place in the target folder, even over a
      // `sort_order` that was sent along.
      if (change.folder_id !== undefined && change.folder_id !== (before.folder_id ?? null)) {
        if (change.folder_id !== null) requireFolder(store, change.folder_id)
        fields.sort_order = nextProjectOrder(store, change.folder_id)
      }
      // Column names go into the SQL as text, so they come from the fixed list and not from the
      // request. A null passes and clears its column; undefined leaves it alone.
      const names = updatable.filter(name => fields[name] !== undefined)
      if (names.length > 0) {
        store.run(
          `UPDATE projects SET ${names.map(name => `${name} = :${name}`).join(', ')} WHERE id = :id`,
          { ...fields, id },
        )
        // Only when something was written: an empty update leaves the project untouched.
        touchProject(context, id)
      }
      return requireProject(store, id)
    })
    context.emit('items:changed', { projectId: id })
    return project
  },

  'projects:reorder': ({ updates, dragged }, context) => {
    const { store } = context
    writeWithRemap(context, 'space', () => {
      for (const { folder_id, project_ids } of updates) {
        if (folder_id !== null) requireFolder(store, folder_id)
        // Read anew for each folder inside the loop, so a project that an earlier update moved is
        // already seen in its new place.
        const standing = store.all<{ id: string; sort_order: number }>(
          'SELECT id, sort_order FROM projects WHERE folder_id IS ? ORDER BY sort_order, name, id',
          folder_id,
        )
        const numbers = new Map(standing.map(({ id, sort_order }) => [id, sort_order]))
        const order = orderAfterDrag(numbers, project_ids, dragged)
        for (const [id, number] of orderNumbers(order, numbers, dragged)) {
          // The folder is written along with the number, which is how a project dragged in from
          // another folder changes its home.
          store.run(
            'UPDATE projects SET folder_id = ?, sort_order = ? WHERE id = ?',
            ...[folder_id, number, id],
          )
        }
      }
    })
    context.emit('items:changed', {})
  },

  'projects:archive': ({ id }, context) => setStatus(context, id, 'archived'),
  'projects:unarchive': ({ id }, context) => setStatus(context, id, 'active'),

  'projects:count-items': ({ id }, { store }) => {
    const found = store.get<{ items: number }>(
      'SELECT COUNT(*) AS items FROM items WHERE project_id = ? AND deleted_at IS NULL',
      id,
    )
    return { items: found?.items ?? 0 }
  },

  'projects:delete': ({ id }, context) => {
    const { store } = context
    // One write for all of it, with the pages going to the trash before the project goes.
    // `removeProject` relies on that: it expects only trashed pages, and keeps the project's row
    // for bringing it back only if there are some.
    store.write(() => {
      requireProject(store, id)
      const items = store.all<{ id: string }>(
        'SELECT id FROM items WHERE project_id = ? AND deleted_at IS NULL',
        id,
      )
      for (const item of items) trashItem(context, item.id)
      removeProject(context, id)
    })
    context.emit('items:changed', {})
  },

  'projects:remove-label': async ({ projectId, labelName }, context) => {
    try {
      // Awaited here so that the event follows the end of the removal, whether it succeeded or
      // failed.
      return await removeLabel(context, projectId, labelName)
    } finally {
      context.emit('items:changed', { projectId })
    }
  },
}

/**
 * The columns that an update may set. `status` isn't among them: it changes through archiving and
 * unarchiving.
 */
const updatable = [
  'name',
  'color',
  'goal',
  'body',
  'icon',
  'due',
  'folder_id',
  'sort_order',
  'label_palette',
] as const

function setStatus(context: Basis, id: string, status: Project['status']): void {
  const { store } = context
  store.write(() => {
    // Fails on an unknown id before the status is written, and then no event goes out either.
    requireProject(store, id)
    writeStatus(context, id, status)
  })
  context.emit('items:changed', { projectId: id })
}
