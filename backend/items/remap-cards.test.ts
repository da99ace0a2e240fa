/*
 * Moves whole projects and single cards between spaces in a test backend and checks the status
 * each card ends with. The tests save different columns for the default space and for a folder,
 * and give each card a title that tells where it began, so that its new status can be matched to
 * the old one. Where a project moves, the preflight is asked first and has to announce what the
 * move then does.
 */
import { expect, it } from 'vitest'
import { startTestBackend } from '../testing'

it('cards stay in a column that the other space has, too, when their project moves there', async () => {
  const app = startTestBackend()
  // The ids differ between the two spaces, so only the label can lead a card on: Согласование1 has
  // to find Согласование2.
  const column = (label: string, space: string) => ({ id: label + space, label, color: '#22c55e' })
  const folder = app.invoke('folders:create', { name: 'Клиника' })
  const labels = ['Идеи', 'Согласование', 'Макет', 'Готово']
  // `toSpliced` leaves `labels` whole and drops Макет from the folder's columns alone.
  app.invoke('settings:save', {
    kanbanBySpace: {
      __default__: { columns: labels.map(label => column(label, '1')) },
      [folder.id]: { columns: labels.toSpliced(2, 1).map(label => column(label, '2')) },
    },
  })
  const place = { type: 'task', project_id: app.projectId } as const
  for (const title of labels) app.invoke('items:create', { ...place, title, status: `${title}1` })

  const move = {
    kind: 'move-project',
    projectId: app.projectId,
    targetFolderId: folder.id,
  } as const
  // Asked before the move, while the project is still in its old space. Only Макет1 finds no
  // column like its own, hence 1. Готово1 goes from one last column to another, so no card enters
  // or leaves done.
  const { count, doneShift } = app.invoke('kanban:remap-preflight', move)
  expect([count, doneShift]).toEqual([1, undefined])
  app.invoke('projects:update', { id: app.projectId, folder_id: folder.id })
  const statuses = app.invoke('items:list').map(({ title, status }) => [title, status])
  expect(Object.fromEntries(statuses)).toEqual({
    Идеи: 'Идеи2',
    Согласование: 'Согласование2',
    Макет: 'Идеи2',
    Готово: 'Готово2',
  })
  await app.close()
})

it('one card, too, stays in such a column, and done, in a project of another space', async () => {
  const app = startTestBackend()
  const folder = app.invoke('folders:create', { name: 'Клиника' })
  // The number of labels becomes part of the id: Проверка4 in the default space, Проверка3 in the
  // folder. No id exists in both.
  const columns = (...labels: string[]) => ({
    columns: labels.map(label => ({ id: label + labels.length, label, color: '#22c55e' })),
  })
  app.invoke('settings:save', {
    kanbanBySpace: {
      __default__: columns('Идеи', 'Проверка', 'Макет', 'Готово'),
      [folder.id]: columns('Идеи', 'Проверка', 'Сдано'),
    },
  })
  const clinic = app.invoke('projects:create', { name: 'Сайт', folder_id: folder.id })
  // Three ways to a column: Проверка4 finds its label, Макет4 has none and falls to the first
  // column, and Готово4 takes the last one, Сдано3, because it was done.
  const moved = ['Проверка4', 'Макет4', 'Готово4'].map(status => {
    const place = { type: 'task', project_id: app.projectId, title: status, status } as const
    const { id } = app.invoke('items:create', place)
    return app.invoke('items:update', { id, project_id: clinic.id }).status
  })
  expect(moved).toEqual(['Проверка3', 'Идеи3', 'Сдано3'])
  await app.close()
})

// All spaces begin with equal ids.
const board = (labels: Record<string, string>) => ({
  columns: Object.entries(labels).map(([id, label]) => ({ id, label, color: '#22c55e' })),
})
const own = {
  todo: 'Идеи',
  // English users read "In progress".
  in_progress: 'В работе',
  wait: 'Ждёт',
  pause: 'Пауза',
  new: 'Макет',
  next: 'Новая',
  last: 'Новая',
  done: 'Готово',
}
const other = {
  todo: 'In progress',
  in_progress: 'Идеи',
  wait: 'Пауза',
  next: 'Новая',
  last: 'Новая',
  done: 'Готово',
  paid: 'Сдано',
}
/**
 * `next` and `last` share one label, so the id has to decide between them.
 */
const statusThere = {
  todo: 'in_progress',
  in_progress: 'todo',
  // It has been renamed there.
  wait: 'wait',
  pause: 'wait',
  new: 'todo',
  next: 'next',
  last: 'last',
  // What was done has not been paid.
  done: 'done',
}

it.each(['a card', 'a project'])(
  '%s that goes to another space finds its columns by their names, and back again',
  async moved => {
    const app = startTestBackend()
    const { id: folder_id } = app.invoke('folders:create', { name: 'Клиника' })
    const kanbanBySpace = { __default__: board(own), [folder_id]: board(other) }
    app.invoke('settings:save', { kanbanBySpace })
    const place = { type: 'task', project_id: app.projectId } as const
    const cards = Object.keys(own).map(status =>
      app.invoke('items:create', { ...place, title: status, status }),
    )
    const statuses = () =>
      Object.fromEntries(app.invoke('items:list').map(({ title, status }) => [title, status]))
    if (moved === 'a project') {
      const move = { kind: 'move-project', projectId: app.projectId } as const
      const preview = app.invoke('kanban:remap-preflight', { ...move, targetFolderId: folder_id })
      // The card in `done` keeps that id, but the last column there is `paid`: one card is no
      // longer done.
      const doneShift = { fromLabel: 'Готово', toLabel: 'Сдано', affected: 1 }
      expect(preview).toEqual({ count: 1, targetColumnLabel: 'In progress', doneShift })
      app.invoke('projects:update', { id: app.projectId, folder_id })
      expect(statuses()).toEqual(statusThere)
    } else {
      const clinic = app.invoke('projects:create', { name: 'Сайт', folder_id })
      const left = cards.map(({ id }) => app.invoke('items:update', { id, project_id: clinic.id }))
      expect(statuses()).toEqual(statusThere)
      // `wait` and `pause` now both stand in `wait`, so only the title still tells them apart.
      // `place` is spread last and brings back the first project's id.
      for (const item of left) {
        const { project_id, title: status } = { ...item, ...place }
        app.invoke('items:update', { id: item.id, project_id, status, left: item })
      }
      expect(statuses()).toEqual(Object.fromEntries(cards.map(({ status }) => [status, status])))
    }
    await app.close()
  },
)
