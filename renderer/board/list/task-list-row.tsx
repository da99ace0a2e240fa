/*
 * Draws one task as a row of the list, which can be selected, opened, dragged and acted on. The
 * row is a card to the drag code: it has the same kind as on the board, so the surface for cards
 * serves both. Its cells follow the columns of `listGrid`, and have to keep to their order and
 * number. The selection comes from the board's store and the drag from the drag context, while
 * checkbox and menu carry `ownPresses`, apart from the presses of the row.
 */
import { Ellipsis } from 'lucide-react'
import { useCallback, useState } from 'react'
import { getPriorityLevel } from '../../../shared/board/priorities'
import type { Item, Label } from '../../../shared/records'
import {
  formatScheduleExactLabel,
  formatScheduleRangeLabel,
} from '../../../shared/schedule/schedule-labels'
import { KANBAN_CARD_KIND, useDragContext, useDraggable } from '../../dnd'
import { LabelPill, localizedPriorityLabel, useEditedItem } from '../../item-panel'
import { boardItemAttrs } from '../../items'
import { ProjectBullet } from '../../projects'
import { useAppStore } from '../../shell'
import {
  Button,
  Checkbox,
  CutText,
  cn,
  DOM_TIP_ATTR,
  ICON_SM,
  PART_START_ATTR,
  Popover,
  Tip,
  useLocaleTag,
  useT,
} from '../../ui'
import { boardCommands, useBoardStore } from '../board-store'
import { useCardPresses, useIsNear } from '../cards/card'
import { CardChecklistBadge, ownPresses } from '../cards/card-parts'
import { KanbanCardQuickActions } from '../cards/card-quick-actions'
import { DUE_TONE_CLASS, useDue } from '../cards/due-part'
import { boardItemRows, ItemActionRows, runBoardItemAction } from '../menu/item-menu'
import { shouldMultiDragCard } from '../model/card-selection'
import { openCard } from '../open-card'
import { useBoard } from '../use-board-view-model'
import { ListCell, listGrid } from './list-cell'

interface TaskListRowProps {
  item: Item
  /**
   * The place within the zone, handed to the drag as the index of its source.
   */
  index: number
  zoneId: string
  // Of the group, as shown.
  rowIds: readonly string[]
  /**
   * Draws the line that shows where a drop would land. The row itself doesn't work out whether it
   * is the one.
   */
  hasLineAbove: boolean
}

export function TaskListRow({
  item: stored,
  index,
  zoneId,
  rowIds,
  hasLineAbove,
}: TaskListRowProps) {
  const t = useT()
  const locale = useLocaleTag()
  const board = useBoard()
  // Everything below uses this item and not `stored`, so title, date and labels all come from the
  // same version.
  const item = useEditedItem(stored)
  const priorities = useAppStore(state => state.priorities)
  // The two selectors give booleans, so a change of the selection redraws the row through them
  // only if its own answer differs. The second keeps the checkboxes of all rows in view as soon as
  // one is chosen.
  const isSelected = useBoardStore(state => state.selection.ids.has(item.id))
  const isAnySelected = useBoardStore(state => state.selection.ids.size > 0)
  const isDragged = useIsDragged(item.id)
  // The rows go in as a function, which stays the same for as long as `rowIds` is the same array.
  // A new array at each render would undo that.
  const presses = useCardPresses(
    item,
    useCallback(() => rowIds, [rowIds]),
  )
  // The press for the drag isn't spread onto the row with the other props. It goes through
  // `presses.onPointerDown`, which gets it as its second argument, so that both share one handler.
  const { draggableProps, dragHandleProps } = useDraggable({
    kind: KANBAN_CARD_KIND,
    id: item.id,
    zoneId,
    index,
    label: item.title,
  })
  // The quick actions are put into the row only while this is true, which spares a long list from
  // drawing them for each row.
  const [isNear, nearProps] = useIsNear()
  const isDone = board.isDoneItem(item)
  // May be missing, in which case the cell shows a dash and no bullet.
  const project = board.projectById.get(item.project_id)
  // Without a level there is no coloured dot, but the label beside it is still drawn.
  const level = getPriorityLevel(priorities, item.priority)
  // `tone` does two things: it colours the date and decides which tip is shown, the exact date or
  // just the text that was cut off.
  const { resolved, tone } = useDue(item, isDone)
  const due = formatScheduleRangeLabel(resolved.schedule, locale)

  return (
    // biome-ignore lint/a11y/useSemanticElements: rows are dragged and open, which no table does
    <div
      role="row"
      tabIndex={0}
      {...{ [PART_START_ATTR]: '' }}
      aria-label={item.title}
      aria-selected={isSelected}
      {...boardItemAttrs(item.id)}
      {...draggableProps}
      {...presses}
      {...nearProps}
      onPointerDown={event => presses.onPointerDown(event, dragHandleProps.onPointerDown)}
      onKeyDown={event => {
        // Enter in the checkbox or on a button bubbles up to here as well. The comparison lets it
        // open the card only when the row itself has the focus.
        if (event.key === 'Enter' && event.target === event.currentTarget) openCard(item)
      }}
      className={cn(
        listGrid(board.showProjectNames),
        'group relative min-h-8 cursor-default py-[3px] rounded-sm border-surface-border border-b hover:bg-hover',
        isSelected && 'bg-selected',
        isDragged && 'opacity-45',
        hasLineAbove &&
          'before:absolute before:inset-x-0 before:-top-px before:h-0.5 before:bg-accent',
      )}
    >
      <ListCell>
        <Checkbox
          aria-label={t('list.selectRow', { title: item.title })}
          checked={isSelected}
          className={cn(
            !isAnySelected && 'opacity-0 group-focus-within:opacity-100 group-hover:opacity-100',
          )}
          onChange={() => boardCommands.toggleRowSelected(item.id)}
          {...ownPresses}
        />
      </ListCell>
      <ListCell className="flex min-w-0 items-center gap-2">
        <CutText className={cn('text-chrome-sm', isDone && 'text-subtle line-through')}>
          {item.title}
        </CutText>
        <span className="shrink-0 text-subtle">
          <CardChecklistBadge checklist={item.checklist} />
        </span>
      </ListCell>
      {board.showProjectNames && (
        <ListCell className="flex min-w-0 items-center gap-1.5 text-muted">
          {project && <ProjectBullet color={project.color} />}
          <CutText>{project?.name ?? '—'}</CutText>
        </ListCell>
      )}
      <Tip
        content={
          tone && t('board.dueExact', { date: formatScheduleExactLabel(resolved.schedule, locale) })
        }
      >
        <ListCell className={cn('truncate text-muted tabular-nums', tone && DUE_TONE_CLASS[tone])}>
          {/* With a tone, the tip around it says more. */}
          {tone ? due : <CutText className="block">{due}</CutText>}
        </ListCell>
      </Tip>
      <ListCell className="flex min-w-0 items-center gap-1.5 text-muted">
        {level && (
          <span
            aria-hidden
            className="size-2 shrink-0 rounded-full"
            style={{ backgroundColor: level.color }}
          />
        )}
        <span className="truncate">{localizedPriorityLabel(priorities, item.priority, t)}</span>
      </ListCell>
      <ListCell className="min-w-0">
        <RowLabels labels={item.labels} />
      </ListCell>
      <ListCell className="col-[-2] justify-self-end">
        <RowMenu item={item} />
        {isNear && (
          <KanbanCardQuickActions
            item={item}
            isDone={isDone}
            className="right-10 bottom-1/2 translate-y-1/2 not-has-[[aria-expanded=true]]:hidden group-focus-within:flex! group-hover:flex!"
          />
        )}
      </ListCell>
    </div>
  )
}

// On one line, so that all rows are equally high. In a narrow column the second is counted too.
function RowLabels({ labels = [] }: { labels: readonly Label[] | undefined }) {
  const t = useT()
  // Further labels are only counted; their names stand in the tip, which lists them all.
  const [first, second] = labels
  if (!first) return null
  // Tells how many labels are left when `shown` of them are drawn, and gives nothing when none
  // are. With four labels, the wide form shows two and says 2 more, the narrow one shows one and
  // says 3 more. With two labels, only the narrow form has a number.
  const rest = (shown: number) =>
    labels.length > shown && (
      <span className="shrink-0 text-subtle">
        {t('labelsControl.more', { count: labels.length - shown })}
      </span>
    )
  // Both forms are in the page at once, and the width of this container decides which is seen,
  // with 10rem as the border. So a change of width needs no new render.
  return (
    <span
      {...{ [DOM_TIP_ATTR]: labels.map(({ name }) => name).join(', ') }}
      className="@container block min-w-0"
    >
      {/* A long name gives way before a short one. */}
      <span className="grid grid-cols-[minmax(0,max-content)_minmax(0,max-content)_max-content] items-center gap-1">
        <LabelPill label={first} />
        <span className="@max-[10rem]:hidden contents">
          {second && <LabelPill label={second} />}
          {rest(2)}
        </span>
        <span className="@max-[10rem]:contents hidden">{rest(1)}</span>
      </span>
    </span>
  )
}

/**
 * True for the row under the pointer and for those that travel with it. If A and B are chosen and
 * A is dragged, both fade; if C, which isn't chosen, is dragged, C fades alone.
 */
function useIsDragged(id: string): boolean {
  const selectedIds = useBoardStore(state => state.selection.ids)
  // The answer is a boolean, so the moves of the pointer don't redraw each row, only a change of
  // its own answer does.
  return useDragContext(({ state }) => {
    // Columns are dragged through the same context, so the kind has to be checked and not just the
    // phase.
    if (state.phase !== 'dragging' || state.source.kind !== KANBAN_CARD_KIND) return false
    return (
      state.source.id === id ||
      (shouldMultiDragCard(state.source.id, selectedIds) && selectedIds.has(id))
    )
  })
}

/**
 * The same actions as for cards on the board, for this one item, whatever else is selected.
 */
function RowMenu({ item }: { item: Item }) {
  const t = useT()
  const board = useBoard()
  // Held here and not left to the popover, because choosing an action has to close it as well.
  const [isOpen, setOpen] = useState(false)
  return (
    <span {...ownPresses}>
      <Popover
        open={isOpen}
        onOpenChange={setOpen}
        align="right"
        label={t('list.rowActions')}
        trigger={
          <Button
            size="xs"
            className="opacity-0 focus-visible:opacity-100 aria-expanded:opacity-100 group-focus-within:opacity-100 group-hover:opacity-100"
            title={t('list.actions')}
            aria-label={t('list.actionsFor', { title: item.title })}
          >
            <Ellipsis aria-hidden size={ICON_SM} />
          </Button>
        }
      >
        <ItemActionRows
          rows={boardItemRows([item], board, t)}
          onAction={id => {
            // Closes first and doesn't wait for the action, which may take a while or ask
            // something.
            setOpen(false)
            // The action concerns this row alone, so the selection, which may hold other rows, is
            // kept.
            void runBoardItemAction(id, [item], { clearsSelection: false })
          }}
        />
      </Popover>
    </span>
  )
}
