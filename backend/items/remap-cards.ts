import { columnLike } from '../../shared/board/column-labels'
import type { KanbanColumn, KanbanSettings } from '../../shared/board/columns'
import type { RemapPreview } from '../../shared/channels/kanban'
import type { Basis } from '../basis'
import {
  type BoardLayout,
  boardColumns,
  hasColumn,
  readLayout,
  spaceColumns,
  spaceOf,
} from '../kanban/boards'
import { changeItem } from './write'

// Where cards go that lose their column: to the first column of the project's own
// board, or to the first one of its space.
export type RemapTarget = 'board' | 'space'

interface ProjectChange {
  projectId: string
  before: { space: KanbanSettings; board: KanbanSettings }
  after: { space: KanbanSettings; board: KanbanSettings }
  // Was the project's own selection of columns changed?
  selected: boolean
  isInOtherSpace: boolean
  // Those among which its cards find another one.
  columns: readonly KanbanColumn[]
}

// Runs a write that may take columns away from cards, and moves exactly the cards
// that `previewRemap` counts for the same change.
export function writeWithRemap<T>(context: Basis, target: RemapTarget, change: () => T): T {
  return context.store.write(() => {
    const before = readLayout(context)
    const result = change()
    moveLostCards(context, before, readLayout(context), target)
    return result
  })
}

// Answers the projects whose cards were moved.
export function moveLostCards(
  context: Basis,
  before: BoardLayout,
  after: BoardLayout,
  target: RemapTarget,
): ReadonlySet<string> {
  const { store } = context
  const moved = new Set<string>()
  const untouched = store.all<{ id: string }>(
    `SELECT project_id AS id FROM project_origin WHERE origin = 'demo'`,
  )
  for (const change of projectChanges(before, after, target)) {
    const cards = store.all<{ id: string; status: string }>(
      `SELECT id, status FROM items
       WHERE project_id = ? AND on_board = 1 AND status <> 'archived' AND deleted_at IS NULL
       ORDER BY board_rank IS NULL, board_rank, id`,
      change.projectId,
    )
    for (const { id, status } of cards) {
      const { id: next } = columnAfter(change, status) ?? firstColumn(change)
      if (next === status) continue
      // Without a rank of its own a card goes behind the last one of the column.
      changeItem(context, id, { status: next })
      moved.add(change.projectId)
    }
  }
  // Nobody has worked in a demo project whose cards only had to make way.
  for (const { id } of untouched) {
    store.run(`UPDATE project_origin SET origin = 'demo' WHERE project_id = ?`, id)
  }
  return moved
}

export function previewRemap(
  context: Pick<Basis, 'store'>,
  before: BoardLayout,
  after: BoardLayout,
  target: RemapTarget,
  label: (column: KanbanColumn) => string,
  fallbackTarget: KanbanColumn,
): RemapPreview {
  const changes = projectChanges(before, after, target)
  let count = 0
  let affected = 0
  for (const change of changes) {
    const cards = context.store.all<{ status: string; cards: number }>(
      `SELECT status, COUNT(*) AS cards FROM items
       WHERE project_id = ? AND on_board = 1 AND status <> 'archived' AND deleted_at IS NULL
       GROUP BY status`,
      change.projectId,
    )
    const doneBefore = lastColumn(change.before.board)
    const doneAfter = lastColumn(change.after.board)
    for (const { status, cards: number } of cards) {
      const next = columnAfter(change, status)
      if (!next) count += number
      if (doneBefore.id === doneAfter.id && !change.isInOtherSpace) continue
      const { id: statusAfter } = next ?? firstColumn(change)
      if ((status === doneBefore.id) !== (statusAfter === doneAfter.id)) affected += number
    }
  }

  const [first] = changes
  const preview: RemapPreview = {
    count,
    targetColumnLabel: label(first ? firstColumn(first) : fallbackTarget),
  }
  if (first && affected > 0) {
    const sets = changes.length === 1 ? 'board' : 'space'
    preview.doneShift = {
      fromLabel: label(lastColumn(first.before[sets])),
      toLabel: label(lastColumn(first.after[sets])),
      affected,
    }
  }
  return preview
}

function projectChanges(
  before: BoardLayout,
  after: BoardLayout,
  target: RemapTarget,
): ProjectChange[] {
  const changes: ProjectChange[] = []
  for (const projectId of before.projects.keys()) {
    if (!after.projects.has(projectId)) continue
    const change = {
      projectId,
      before: { space: spaceColumns(before, projectId), board: boardColumns(before, projectId) },
      after: { space: spaceColumns(after, projectId), board: boardColumns(after, projectId) },
      selected:
        JSON.stringify(before.kanbanColumnsByProject[projectId]) !==
        JSON.stringify(after.kanbanColumnsByProject[projectId]),
      isInOtherSpace: spaceOf(before, projectId) !== spaceOf(after, projectId),
    }
    if (
      !change.isInOtherSpace &&
      sameIds(change.before.space, change.after.space) &&
      sameIds(change.before.board, change.after.board)
    ) {
      continue
    }
    const { columns } = change.after[change.selected ? 'board' : target]
    changes.push({ ...change, columns })
  }
  return changes
}

// Undefined: the card has lost its column, and there is none like it. In another space what is done
// stays so then. A card without a valid column before is left alone: else a new column would move
// cards without a word.
function columnAfter(change: ProjectChange, status: string): Pick<KanbanColumn, 'id'> | undefined {
  const { after, before, columns, isInOtherSpace } = change
  const stays = isInOtherSpace ? !hasColumn(before.space, status) : !losesColumn(change, status)
  if (stays) return { id: status }
  const next = columnLike(status, before.space, columns)
  const isDone = isInOtherSpace && status === lastColumn(before.board).id
  return next ?? (isDone ? lastColumn(after.board) : undefined)
}

function losesColumn({ before, after, selected }: ProjectChange, status: string): boolean {
  return (
    (hasColumn(before.space, status) && !hasColumn(after.space, status)) ||
    (selected && hasColumn(before.board, status) && !hasColumn(after.board, status))
  )
}

// Every set is cleaned when read and has at least one column.
function firstColumn({ columns }: ProjectChange): KanbanColumn {
  return columns[0] as KanbanColumn
}

function lastColumn(set: KanbanSettings): KanbanColumn {
  return set.columns.at(-1) as KanbanColumn
}

function sameIds(a: KanbanSettings, b: KanbanSettings): boolean {
  return (
    a.columns.map(column => column.id).join('\n') === b.columns.map(column => column.id).join('\n')
  )
}
