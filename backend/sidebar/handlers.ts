/*
 * Answers the sidebar's request with all that it shows in one go: rows and board counts by
 * project, folders, and projects split by status. Rows and cards come from the tree lists in the
 * context, which read again only projects where something has changed. Packed rows and counts are
 * kept beside those lists, so a request after a small change makes little anew.
 */
import { isBoardBaseVisible, resolveKanbanDoneDisplay } from '../../shared/board/done-display'
import type { sidebarChannels } from '../../shared/channels/sidebar'
import type { TodayData } from '../../shared/items/lists'
import { groupedBy } from '../../shared/lists/grouped-by'
import { Recurring } from '../../shared/wire/recurring'
import type { Basis, HandlersOf } from '../basis'
import { listFolders } from '../folders/store'
import { listItemFolders } from '../item-folders/store'
import { boardsOf } from '../kanban/boards'
import { listProjects } from '../projects/store'
import { type TreeLists, treeRows } from './tree-lists'

type Needs = Basis & { treeLists: TreeLists }

export const sidebarHandlers: HandlersOf<typeof sidebarChannels, Needs> = {
  'sidebar:today': (_payload, context) => {
    const { store, now } = context
    const projects = listProjects(store)
    const lists = context.treeLists.read()
    const rowsOf = (kind: 'pages' | 'diagrams') =>
      Object.fromEntries(
        projects.flatMap(project => {
          // A project without rows of this kind gets no key, not an empty list: flatMap drops the
          // empty array. That covers projects missing from the lists and those with cards alone.
          const ownLists = lists.get(project.id)
          const rows = ownLists && treeRows(ownLists, project)[kind]
          return rows ? [[project.id, rows]] : []
        }),
      )
    return new Recurring<TodayData>({
      date: localDay(now()),
      notesByProject: rowsOf('pages'),
      diagramsByProject: rowsOf('diagrams'),
      itemFoldersByProject: Object.fromEntries(
        groupedBy(listItemFolders(store), folder => folder.project_id),
      ),
      projects: projects.filter(project => project.status === 'active'),
      archived: projects.filter(project => project.status === 'archived'),
      folders: listFolders(store),
      boardCountsByProject: boardCounts(context),
    })
  },
}

// How many cards each project's board shows before any filter.
function boardCounts(context: Needs): Record<string, number> {
  const { treeLists, settings, now } = context
  const { kanbanDoneDisplay, kanbanDoneHideDays } = settings.get()
  const mode = resolveKanbanDoneDisplay(kanbanDoneDisplay)
  const boards = boardsOf(context)
  const time = now()
  // The day goes into the key of the kept count, the exact time doesn't: a count made at 09:00
  // still serves at 17:00 and is made again after local midnight.
  const day = localDay(time)
  const counts: Record<string, number> = {}
  for (const [projectId, { cardCount, cards }] of treeLists.read()) {
    if (cards.length === 0) continue
    const doneColumnId = boards.doneColumn(projectId)
    const options = { doneColumnId, mode, hideDays: kanbanDoneHideDays }
    // How old a card is counts in days.
    const count = cardCount(
      JSON.stringify([options, day]),
      () => cards.filter(card => isBoardBaseVisible(card, { ...options, now: time })).length,
    )
    // A board whose cards are all hidden is left out, just like one without cards.
    if (count > 0) counts[projectId] = count
  }
  return counts
}

function localDay(date: Date): string {
  const part = (value: number) => String(value).padStart(2, '0')
  // Local time, not UTC, and getMonth() counts from 0: 5 March 2024 gives 2024-03-05.
  return `${date.getFullYear()}-${part(date.getMonth() + 1)}-${part(date.getDate())}`
}
