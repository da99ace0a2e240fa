/*
 * Builds the context menu of board cards and carries out what is chosen in it. A right click finds
 * the card, settles which cards the menu is for, and keeps their ids; the rows are then built from
 * the current state of those cards. A chosen row comes back as a plain string id, which is either
 * an item action or a move to a column. The selection is cleared only after an action that reports
 * success. The menu frame and its rows can also be used alone, with rows and a handler from
 * elsewhere.
 */
import { type MouseEvent, useEffect, useState } from 'react'
import { kanbanColumnLabel } from '../../../shared/board/column-labels'
import type { Item } from '../../../shared/records'
import { hasSchedule } from '../../../shared/schedule/schedule'
import type { Translate } from '../../../shared/translate'
import { bulkActions } from '../../item-panel'
import {
  buildItemActionMenu,
  copyItemLink,
  duplicateItem,
  type ItemActionFacts,
  type ItemActionId,
  isItemActionId,
  resolveBoardItemIdAtTarget,
  useMoveDialogStore,
} from '../../items'
import { activeProjects, findProject, useProjectsStore } from '../../projects'
import {
  type ContextMenuEntry,
  cn,
  MENU_DANGER_CLASS,
  MENU_ITEM_CLASS,
  MenuSeparator,
  PointMenu,
  useT,
} from '../../ui'
import { askBoard } from '../board-questions'
import { boardCommands, useBoardStore } from '../board-store'
import { openCard } from '../open-card'
import { quickSchedule } from '../quick-schedule'
import { type BoardViewModel, useBoard } from '../use-board-view-model'

// What can be done with the card under the pointer, or with all that are selected with it.

export function boardItemRows(
  items: readonly Item[],
  board: BoardViewModel,
  t: Translate,
): ContextMenuEntry[] {
  const rows = buildItemActionMenu('boardMenu', factsOf(items, board), t)
  // A column is offered if at least one of the cards is not in it yet. With A, B and C shown, one
  // card in A gets B and C, while two cards in A and B get all three.
  const columns = board.shownColumns
    .filter(({ id }) => items.some(item => item.status !== id))
    .map(column => ({
      id: TO_COLUMN + column.id,
      label: t('board.toColumn', { column: kanbanColumnLabel(column, t) }),
    }))
  // Behind those that open and finish it.
  const place = rows.findIndex(row => row.separator)
  // The columns go in front of the first separator, with a separator of their own before them. If
  // there are none, the rows are returned as they are, so that two separators never meet here.
  return columns.length === 0
    ? rows
    : rows.toSpliced(place, 0, { id: 'sep-columns', label: '', separator: true }, ...columns)
}

/**
 * Marks a row id as a move, so that columns and item actions can share one string. What follows
 * the mark is the column id.
 */
const TO_COLUMN = 'to-column:'

function factsOf(items: readonly Item[], { isDoneItem }: BoardViewModel): ItemActionFacts {
  const [item] = items
  // Undefined for several cards. The facts that make sense for one card only, such as done,
  // recurring or scheduled, are then all false.
  const single = items.length === 1 ? item : undefined
  return {
    selectionCount: items.length,
    onBoard: items.every(each => each.on_board),
    canOpenFullscreen: true,
    canMoveToTree: activeProjects(useProjectsStore.getState().projects).length > 0,
    canMoveToBoard: false,
    canArchive: true,
    done: single !== undefined && isDoneItem(single),
    recurring: Boolean(single?.recurrence),
    hasSchedule: single !== undefined && hasSchedule(single),
    // A copy would show what a lock hides.
    canDuplicate: single !== undefined && !single.locked,
    moveToBoardClearsDate: false,
  }
}

export async function runBoardItemAction(
  id: string,
  items: readonly Item[],
  { clearsSelection }: { clearsSelection: boolean },
): Promise<void> {
  // An empty list ends here. Actions that can take only one card use this first one, while moving,
  // completing, archiving and deleting take the whole list.
  const [first] = items
  if (!first) return
  // The results are left as unknown because the actions differ in what they return; only a plain
  // true counts further down.
  const run: Partial<Record<ItemActionId, () => unknown>> = {
    open: () => openCard(first),
    'open-fullscreen': () => openCard(first, { fullscreen: true }),
    complete: () => bulkActions.complete(items),
    'due-today': () => quickSchedule(first.id, 'due-today'),
    'due-tomorrow': () => quickSchedule(first.id, 'due-tomorrow'),
    'due-next-week': () => quickSchedule(first.id, 'due-next-week'),
    'due-clear': () => quickSchedule(first.id, 'due-clear'),
    duplicate: () => duplicateItem(first.id),
    'move-to-tree': () =>
      useMoveDialogStore.getState().open({
        itemId: first.id,
        projectId: first.project_id,
        folderId: first.sidebar_folder_id ?? null,
        onBoard: first.on_board,
        hasSchedule: hasSchedule(first),
        recurring: Boolean(first.recurrence),
      }),
    'copy-link': () => copyItemLink(first, findProject(first.project_id)),
    // One card is archived at once, several only after a question. Deleting asks even for one. The
    // question is told whether to clear the selection.
    archive: () =>
      items.length > 1
        ? askBoard('archive', items, { clearsSelection })
        : bulkActions.archive(items),
    delete: () => askBoard('delete', items, { clearsSelection }),
  }
  // The mark is tested first: "to-column:B" moves the cards to "B". Any other id must be a known
  // action, and one with no entry in the table does nothing.
  const isDone = id.startsWith(TO_COLUMN)
    ? await bulkActions.move(items, id.slice(TO_COLUMN.length))
    : isItemActionId(id) && (await run[id]?.())
  // The strict comparison matters: an action that returns nothing, or something other than true,
  // leaves the selection in place.
  if (isDone === true && clearsSelection) boardCommands.clearSelection()
}

interface OpenMenu {
  anchor: { x: number; y: number }
  /**
   * Ids and not cards, so that each render looks up the cards as they are now.
   */
  targetIds: readonly string[]
}

export function useBoardItemMenu() {
  const board = useBoard()
  const [menu, setMenu] = useState<OpenMenu | null>(null)
  const targets = board.boardTasks.filter(item => menu?.targetIds.includes(item.id))
  // One missing card is enough. If three were chosen and two are found, the menu goes away and
  // does not act on a smaller set than it was opened for.
  const isGone = menu !== null && targets.length < menu.targetIds.length
  // A card can leave the board while its menu is open.
  useEffect(() => {
    if (isGone) setMenu(null)
  }, [isGone])

  function onContextMenu(event: MouseEvent) {
    const id = resolveBoardItemIdAtTarget(event.target)
    const item = board.boardTasks.find(each => each.id === id)
    // Outside a card the event is left alone, and the browser shows its own menu.
    if (!item) return
    event.preventDefault()
    // Taken before the selection is changed below, so both later checks ask whether the card was
    // selected at the time of the click.
    const selected = useBoardStore.getState().selection.ids
    if (!selected.has(item.id)) boardCommands.selectTasks([item])
    // A click on a selected card takes the whole selection, in the order of the board. A click on
    // any other card takes that one alone.
    const targetIds = selected.has(item.id)
      ? board.boardTasks.map(each => each.id).filter(each => selected.has(each))
      : [item.id]
    setMenu({ anchor: { x: event.clientX, y: event.clientY }, targetIds })
  }

  // Already left out in the render that finds a card missing; the effect above then only tidies up
  // the state.
  const element = menu && !isGone && (
    <BoardItemContextMenu anchor={menu.anchor} items={targets} onClose={() => setMenu(null)} />
  )
  return { onContextMenu, element }
}

/**
 * Works on the cards it was last drawn with. The click that opened the menu made sure they are
 * selected, so success also clears the selection.
 */
function BoardItemContextMenu(props: {
  anchor: OpenMenu['anchor']
  items: readonly Item[]
  onClose(): void
}) {
  const { anchor, items, onClose } = props
  const t = useT()
  const board = useBoard()
  return (
    <ItemMenu
      anchor={anchor}
      rows={boardItemRows(items, board, t)}
      onAction={id => void runBoardItemAction(id, items, { clearsSelection: true })}
      onClose={onClose}
    />
  )
}

interface ItemMenuProps {
  anchor: OpenMenu['anchor']
  rows: readonly ContextMenuEntry[]
  onAction(id: string): void
  onClose(): void
}

export function ItemMenu({ anchor, rows, onAction, onClose }: ItemMenuProps) {
  const t = useT()
  return (
    <PointMenu
      anchor={anchor}
      layers={[1000, 1001]}
      className="min-w-[200px]"
      label={t('boardMenu.aria')}
      onClose={onClose}
    >
      <div data-board-item-menu>
        <ItemActionRows
          rows={rows}
          onAction={id => {
            // The action is started before the menu closes, and the menu does not wait for it to
            // finish.
            onAction(id)
            onClose()
          }}
        />
      </div>
    </PointMenu>
  )
}

/**
 * The rows without a frame, for use inside any menu. A separator needs an id too, since that is
 * its key.
 */
export function ItemActionRows(props: {
  rows: readonly ContextMenuEntry[]
  onAction(id: string): void
}) {
  return props.rows.map(row =>
    row.separator ? (
      <MenuSeparator key={row.id} />
    ) : (
      <button
        key={row.id}
        type="button"
        role="menuitem"
        className={cn(MENU_ITEM_CLASS, row.danger && MENU_DANGER_CLASS)}
        onClick={() => props.onAction(row.id)}
      >
        {row.label}
      </button>
    ),
  )
}
