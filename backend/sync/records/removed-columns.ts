/*
 * Gives a column back to its space when cards still lie in it although the present layout lacks
 * it. `bringBackColumns` goes through each project and status in use, compares the layout of now
 * with `before`, and gathers the columns in a copy. Only if something came back is the setting
 * written, stamped and told of, all inside one write.
 */
import { moveAmong } from '../../../shared/merging/merge-orders'
import { type KanbanBySpace, spaceIdOfFolder } from '../../../shared/projects/spaces'
import { hasColumn, readLayout, spaceColumns } from '../../kanban/boards'
import { boardSettingsOf, writeBoardSettings } from '../../settings/settings'
import type { Store } from '../../store/store'
import type { Local } from './news'
import { settingOf } from './settings'
import { stampRecord } from './stamp-changes'

export function columnsBySpace(store: Store): KanbanBySpace {
  return boardSettingsOf(store).kanbanBySpace ?? {}
}

// E5. Whoever removed a column has moved the cards that he knew in it. To be called when everything was
// read; `before`: the columns as they were until then.
export function bringBackColumns(local: Local, before: KanbanBySpace): void {
  const { store } = local
  store.write(() => {
    const layout = readLayout({ store, settings: { get: () => boardSettingsOf(store) } })
    // A copy that grows in the loop: a second project of the same space with cards in the same
    // column already finds it there and is skipped.
    const kanbanBySpace = { ...layout.kanbanBySpace }
    const places = store.all<{ project: string; status: string }>(
      `SELECT DISTINCT project_id AS project, status FROM items
       WHERE on_board = 1 AND status <> 'archived' AND deleted_at IS NULL`,
    )
    let isChanged = false
    for (const { project, status } of places) {
      const now = spaceColumns({ ...layout, kanbanBySpace }, project)
      const former = spaceColumns({ ...layout, kanbanBySpace: before }, project)
      if (hasColumn(now, status) || !hasColumn(former, status)) continue
      // Of a column that both have, the entry of now wins, since it comes later in the map.
      const columns = new Map([...former.columns, ...now.columns].map(each => [each.id, each]))
      const [ids, formerIds] = [now, former].map(set => set.columns.map(({ id }) => id))
      const order = moveAmong(ids!, formerIds!, new Set([status]))
      const space = spaceIdOfFolder(layout.projects.get(project), layout.folders)
      kanbanBySpace[space] = { columns: order.flatMap(id => columns.get(id) ?? []) }
      isChanged = true
    }
    if (!isChanged) return
    writeBoardSettings(store, { kanbanBySpace })
    stampRecord(local, settingOf('folder')!)
    local.news.items()
  })
}
