/*
 * Shows an item's status as a chip and offers the others in a popover. The choices are the given
 * board's columns in their order, followed by the archive. Nothing is kept here: a click hands the
 * chosen id to the parent, and the chip changes when a new value comes back.
 */
import { kanbanColumnLabel } from '../../shared/board/column-labels'
import { ARCHIVED_STATUS, type KanbanSettings } from '../../shared/board/columns'
import { getStatusIconName } from '../items'
import {
  cn,
  DynamicIcon,
  ICON_MD,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  Popover,
  useT,
} from '../ui'
import { PropertyChip, PropertyChipTrigger } from './controls/property-chip'

interface StatusControlProps {
  value: string
  kanban: KanbanSettings
  onChange(status: string): void
}

export function StatusControl({ value, kanban: { columns }, onChange }: StatusControlProps) {
  const t = useT()
  // Undefined when no column has this id; the chip is then drawn without a colour.
  const column = columns.find(each => each.id === value)
  const isArchived = value === ARCHIVED_STATUS
  // A status that is neither archived nor a known column gets no name, and the chip shows the id
  // itself: "review" without such a column reads "review".
  const name = isArchived ? t('statusControl.archive') : column && kanbanColumnLabel(column, t)
  const choices = [
    ...columns.map(each => ({ id: each.id, name: kanbanColumnLabel(each, t), color: each.color })),
    { id: ARCHIVED_STATUS, name: t('statusControl.archive'), color: undefined },
  ]
  return (
    <Popover
      label={t('statusControl.status')}
      trigger={
        <PropertyChipTrigger property={t('statusControl.status')}>
          <PropertyChip accent={column?.color}>
            <DynamicIcon
              aria-hidden
              name={getStatusIconName(value, columns)}
              size={ICON_MD}
              color={column?.color}
            />
            <span className="truncate">{name ?? value}</span>
          </PropertyChip>
        </PropertyChipTrigger>
      }
    >
      {choices.map(choice => (
        <button
          key={choice.id}
          type="button"
          aria-pressed={choice.id === value}
          className={cn(MENU_ITEM_CLASS, choice.id === value && MENU_SELECTED_CLASS)}
          onClick={() => onChange(choice.id)}
        >
          <DynamicIcon
            aria-hidden
            name={getStatusIconName(choice.id, columns)}
            size={ICON_MD}
            color={choice.color}
          />
          {choice.name}
        </button>
      ))}
    </Popover>
  )
}
