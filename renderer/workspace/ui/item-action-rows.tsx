/*
 * Puts the board and task actions of an open page into its menu. The shared menu builder decides
 * the rows from the state of the item, this code cuts off the end of the list, and a click looks
 * its action up in `RUN`.
 */
import { ARCHIVED_STATUS } from '../../../shared/board/columns'
import type { Item } from '../../../shared/records'
import { hasSchedule } from '../../../shared/schedule/schedule'
import { bulkActions } from '../../item-panel'
import {
  boardLocation,
  buildItemActionMenu,
  duplicateItem,
  type ItemActionId,
  isItemActionId,
} from '../../items'
import { useProjectDoneColumn } from '../../projects'
import { areaOf } from '../../shell'
import { MENU_ITEM_CLASS, MenuSeparator, useT } from '../../ui'

// What can be done with an open page as a task or a card. Deleting stands at the menu's end.
export function ItemActionRows({ item, close }: { item: Item; close(): void }) {
  // Both hooks stand before the early return, as React needs the same hooks at each render.
  const t = useT()
  const doneColumnOf = useProjectDoneColumn()
  if (item.type === 'diagram' || !areaOf('board')) return null
  const rows = buildItemActionMenu(
    'docActions',
    {
      selectionCount: 1,
      onBoard: item.on_board,
      done: item.status === doneColumnOf(item.project_id),
      recurring: Boolean(item.recurrence),
      hasSchedule: hasSchedule(item),
      canOpenFullscreen: false,
      canDuplicate: !item.locked,
      canMoveToTree: false,
      canMoveToBoard: true,
      canArchive: item.status !== ARCHIVED_STATUS,
      moveToBoardClearsDate: false,
    },
    t,
  )
  // Cuts before the first dangerous row and the one ahead of it: with that row at index 5, rows 0
  // to 3 stay. Without a dangerous row findIndex gives -1, the end becomes 0 and nothing is shown.
  const shown = rows.slice(0, Math.max(0, rows.findIndex(row => row.danger) - 1))
  if (shown.length === 0) return null
  return (
    <>
      {shown.map(row =>
        row.separator ? (
          <MenuSeparator key={row.id} />
        ) : (
          <button
            key={row.id}
            type="button"
            className={MENU_ITEM_CLASS}
            onClick={() => {
              // The menu closes first, without waiting for the action.
              close()
              if (isItemActionId(row.id)) void RUN[row.id]?.(item)
            }}
          >
            {row.label}
          </button>
        ),
      )}
      <MenuSeparator />
    </>
  )
}

/**
 * An id without an entry here closes the menu and does nothing more.
 */
const RUN: Partial<Record<ItemActionId, (item: Item) => unknown>> = {
  complete: item => bulkActions.complete([item]),
  'to-board': boardLocation.moveToBoard,
  'return-to-tree': boardLocation.returnToTree,
  duplicate: item => duplicateItem(item.id),
  archive: item => bulkActions.archive([item]),
}
