/*
 * Shows the menu of a column: a popover with actions on its cards and its visibility, and a field
 * for its card limit. The popover's open state is held in one place, and both parts get a callback
 * that closes it. The actions depend on what the board says of the column, while the limit is
 * written to the column set at each valid change of the field.
 */
import { Ellipsis } from 'lucide-react'
import { useId, useState } from 'react'
import { type KanbanColumn, updateKanbanColumnWipLimit } from '../../../shared/board/columns'
import type { Item } from '../../../shared/records'
import { isTaskOverdue } from '../../../shared/schedule/due-state'
import { useAppStore } from '../../shell'
import {
  Button,
  ICON_SM,
  Input,
  MENU_ITEM_CLASS,
  MENU_NOTE_CLASS,
  MenuSeparator,
  Popover,
  useT,
} from '../../ui'
import { boardCommands } from '../board-store'
import { ownPresses } from '../cards/card-parts'
import { toggleColumnSelected } from '../column-selection'
import { changeColumns } from '../column-set-writer'
import { useBoard } from '../use-board-view-model'

interface KanbanColumnMenuProps {
  column: KanbanColumn
  /**
   * Picks the wording of the first row; the state itself belongs to the caller.
   */
  isCollapsed: boolean
  onToggleCollapsed(): void
  /**
   * Gets all cards that the board lists for the menu, and is offered in the done column alone,
   * when it has any.
   */
  onArchive(items: readonly Item[]): void
}

export function KanbanColumnMenu(props: KanbanColumnMenuProps) {
  const { column } = props
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  return (
    <span className="shows-on-header has-[[aria-expanded=true]]:opacity-100!" {...ownPresses}>
      <Popover
        open={isOpen}
        onOpenChange={setOpen}
        align="right"
        label={t('board.columnActions')}
        contentClassName="w-60"
        trigger={
          <Button size="xs" aria-label={t('board.columnActions')}>
            <Ellipsis aria-hidden size={ICON_SM} />
          </Button>
        }
      >
        <ColumnActions {...props} onClose={() => setOpen(false)} />
        <WipLimit key={column.id} column={column} onClose={() => setOpen(false)} />
      </Popover>
    </span>
  )
}

function ColumnActions(props: KanbanColumnMenuProps & { onClose(): void }) {
  const { column, isCollapsed, onToggleCollapsed, onArchive, onClose } = props
  const t = useT()
  const board = useBoard()
  const items = board.getColumnTasksForMenu(column.id)
  const overdue = items.filter(item => isTaskOverdue(item, board.isDoneItem(item)))
  const isLeftOut = board.safetyNetColumnIds.has(column.id)
  // Null takes away the row that shows or hides the column, together with its note.
  const projectId = board.canEditSelection ? board.currentProjectId : null
  const isLast = board.scopeVisibleKanban.columns.length <= 1
  // The last visible column can't be hidden. One that is left out can still be shown, even when a
  // single column is visible, so its row stays enabled.
  const isBlocked = isLast && !isLeftOut

  // Every row closes the menu right after its action has been started, without waiting for a
  // result.
  const row = (text: string, run: () => void, isDisabled = false) => (
    <button
      type="button"
      className={MENU_ITEM_CLASS}
      disabled={isDisabled}
      onClick={() => {
        run()
        onClose()
      }}
    >
      {text}
    </button>
  )

  return (
    <>
      {row(t(isCollapsed ? 'board.expandColumn' : 'board.collapseColumn'), onToggleCollapsed)}
      {projectId &&
        row(
          t(isLeftOut ? 'board.showColumnInProject' : 'board.hideColumnInProject'),
          () => toggleColumnSelected(projectId, column.id, !isLeftOut),
          isBlocked,
        )}
      {projectId && isBlocked && (
        <p className={`${MENU_NOTE_CLASS} px-2 pb-1`}>{t('board.lastVisibleColumn')}</p>
      )}
      {items.length > 0 && row(t('board.selectAll'), () => boardCommands.selectTasks(items))}
      {overdue.length > 0 &&
        row(`${t('board.selectOverdue')} (${overdue.length})`, () =>
          boardCommands.selectTasks(overdue),
        )}
      {column.id === board.doneColumnId &&
        items.length > 0 &&
        row(`${t('board.archiveCompleted')} (${items.length})`, () => onArchive(items))}
      <MenuSeparator />
    </>
  )
}

// Written with every digit. What is no limit is put back when the menu opens again.
function WipLimit({ column, onClose }: { column: KanbanColumn; onClose(): void }) {
  const t = useT()
  const id = useId()
  // The text is held apart from the stored limit, as the two may differ while someone types.
  const [draft, setDraft] = useState(String(column.wipLimit ?? ''))

  function commit(text: string) {
    // Fractions are cut off: 12.7 becomes 12, and 0.5 becomes 0, which is refused below.
    const limit = Math.trunc(Number(text))
    // Written as a negation so that NaN is refused too. Blank text passes, since it stands for no
    // limit; Number would turn it into 0.
    if (text.trim() !== '' && !(limit >= 1)) {
      // With a stored limit of 5, typing 0 brings the 5 back and saves nothing.
      setDraft(String(column.wipLimit ?? ''))
      return
    }
    setDraft(text)
    // Too high a number is stored as 999, though the field goes on showing what was typed.
    // Undefined stands for no limit.
    const next = text.trim() === '' ? undefined : Math.min(limit, 999)
    // Read at the time of writing, so the change builds on the columns as they are now and not as
    // they were when the menu was drawn.
    const { kanban } = useAppStore.getState()
    void changeColumns(
      updateKanbanColumnWipLimit(kanban, column.id, next),
      'board.saveColumnLimitFailed',
    )
  }

  return (
    <div className="flex items-center gap-2 px-2 py-1 text-chrome-xs">
      <label htmlFor={id} className="grow text-muted">
        {t('board.wipLimit')}
      </label>
      <Input
        id={id}
        type="number"
        inputSize="sm"
        className="w-16"
        min={1}
        max={999}
        placeholder="—"
        value={draft}
        onChange={event => commit(event.target.value)}
        onKeyDown={event => {
          // Enter has nothing to save, because each change was committed as it was typed.
          if (event.key !== 'Enter') return
          // The button of the menu has the focus at once, and would be pressed by it.
          event.preventDefault()
          onClose()
        }}
      />
      {draft !== '' && (
        <Button size="xs" onClick={() => commit('')}>
          {t('board.reset')}
        </Button>
      )}
    </div>
  )
}
