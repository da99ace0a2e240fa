/*
 * Draws the face of a card from an item and a few flags: its marks, labels, project, title, due
 * date and checklist count. State becomes class names on the root, and the accent color is passed
 * to the styles as the variable --own. The parts that act, namely the opener, the inline checklist
 * and the quick actions, are handed in ready made, so the same face can be drawn without them. All
 * other props, such as drag and press handlers, go to the root div.
 */
import { Check } from 'lucide-react'
import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import { getPriorityLevel } from '../../../shared/board/priorities'
import type { Item } from '../../../shared/records'
import { boardItemAttrs } from '../../items'
import { useAppStore } from '../../shell'
import { CutText, cn, DynamicIcon, Tip, useT } from '../../ui'
import { CardChecklistBadge, CardLabels } from './card-parts'
import { DuePart } from './due-part'

interface KanbanCardBodyProps extends ComponentProps<'div'> {
  item: Item
  projectColor: string | undefined
  projectName?: string | undefined
  isDone: boolean
  isSelected?: boolean
  // The whole card as a button. Absent: it can't be opened.
  opener?: ReactNode
  checklistInline?: ReactNode
  /**
   * False draws nothing, just as when absent; Card passes it until the pointer or the focus has
   * come.
   */
  quickActions?: ReactNode
}

// The face of a card: on the board, and hanging at the pointer.
export function KanbanCardBody(props: KanbanCardBodyProps) {
  const { item, projectColor, projectName, isDone, isSelected = false } = props
  // className is taken out of root because root is spread after the card's own classes and would
  // replace them.
  const { opener, checklistInline, quickActions, className, ...root } = withoutOwn(props)
  const t = useT()
  const priorities = useAppStore(state => state.priorities)
  const level = getPriorityLevel(priorities, item.priority)
  // No matching level, or one without emphasis, counts as not high.
  const isHigh = level?.emphasis === true
  // Selection shows the check mark as well, but doesn't make a card marked.
  const isMarked = isDone || isHigh
  // The first color that is set wins: a high card takes its level's, or its project's if the level
  // has none. A card that isn't high skips the level's color even if there is one.
  const own = (isHigh && level?.color) || projectColor || 'var(--color-subtle)'
  return (
    <div
      {...boardItemAttrs(item.id)}
      className={cn(
        'kanban-card',
        isMarked && 'card-marked',
        isHigh && 'card-high',
        level?.id === 'low' && !isHigh && 'card-low',
        isDone && 'card-done',
        isSelected && 'card-selected',
        className,
      )}
      style={{ '--own': own } as CSSProperties}
      {...root}
    >
      {opener}
      {(isSelected || isDone) && (
        <Tip content={isSelected ? undefined : t('board.done')}>
          <span className="card-mark">
            <Check aria-hidden size={12} />
          </span>
        </Tip>
      )}
      {isHigh && level?.icon && (
        <Tip content={t('board.highPriority')}>
          <span className="card-flag">
            <DynamicIcon aria-hidden name={level.icon} size={14} />
            <span className="sr-only">{t('board.highPriority')}</span>
          </span>
        </Tip>
      )}
      {item.labels && item.labels.length > 0 && (
        <div className="mb-[5px]">
          <CardLabels labels={item.labels} />
        </div>
      )}
      {projectName && <CutText className="block text-chrome-xs text-subtle">{projectName}</CutText>}
      <div className="card-title">{item.title}</div>
      {checklistInline}
      <div className="mt-1.5 flex items-center justify-between text-chrome-xs text-subtle tabular-nums empty:hidden">
        <DuePart item={item} isDone={isDone} />
        <CardChecklistBadge checklist={item.checklist} />
      </div>
      {quickActions}
    </div>
  )
}

/**
 * Drops the props that are no attributes of a div; one added to the interface must be named here,
 * or it reaches the page's element. The opener, checklistInline and quickActions pass through and
 * are taken out by the caller.
 */
function withoutOwn({
  item: _item,
  projectColor: _color,
  projectName: _name,
  isDone: _done,
  isSelected: _selected,
  ...rest
}: KanbanCardBodyProps) {
  return rest
}
