/*
 * Lets the user narrow the board by label, priority and due date from a button that carries the
 * number of active filters. The choices live in the board store: each tick sends a patch for its
 * own group, and the button, the number and the ticks redraw from there. Nothing is kept in the
 * popover itself, so closing it loses no choice.
 */
import { Funnel } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { normalizePrioritySettings } from '../../shared/board/priorities'
import { localizedPriorityLevelLabel } from '../../shared/board/priority-labels'
import { collectTaskLabelFilters } from '../projects'
import { useAppStore } from '../shell'
import { Button, Checkbox, cn, ICON_MD, MENU_ITEM_CLASS, Popover, SectionLabel, useT } from '../ui'
import { boardCommands, useBoardStore } from './board-store'
import { activeBoardFilterCount, DUE_FILTER_KEYS } from './model/board-filters'
import { useBoard } from './use-board-view-model'

export function BoardFilterPopover() {
  const t = useT()
  const filters = useBoardStore(state => state.filters)
  // Zero removes both the number and the highlight of the button.
  const activeCount = activeBoardFilterCount(filters)
  return (
    <Popover
      label={t('boardFilter.aria')}
      tip={t('boardFilter.title')}
      contentClassName="flex max-h-[70vh] w-72 flex-col"
      trigger={
        <Button size="sm" className={cn(activeCount > 0 && 'bg-selected text-accent')}>
          <Funnel aria-hidden size={ICON_MD} />
          {t('boardFilter.filter')}
          {activeCount > 0 && (
            <span className="grid h-4 min-w-4 place-items-center rounded-full bg-accent-solid px-1 font-strong text-[10px]/none text-on-solid tabular-nums">
              {activeCount}
            </span>
          )}
        </Button>
      }
    >
      <FilterChoices />
      <Button
        size="sm"
        // Always there: if it came with the first tick, a long list would make room for it.
        aria-disabled={activeCount === 0}
        className="w-full shrink-0"
        onClick={boardCommands.resetFilters}
      >
        {t('boardFilter.resetAll')}
      </Button>
    </Popover>
  )
}

/**
 * The labels are gathered from the tasks and projects of the board, so their group is left out
 * when there are none. The groups for priority and due date are there in any case.
 */
function FilterChoices() {
  const t = useT()
  const { boardTasks, projectById } = useBoard()
  const filters = useBoardStore(state => state.filters)
  const priorities = useAppStore(state => state.priorities)
  const labels = collectTaskLabelFilters(boardTasks, [...projectById.values()])
  // Answers with a new array and leaves the store's own untouched: ['a', 'b'] with 'a' gives
  // ['b'], with 'c' it gives ['a', 'b', 'c']. As setFilters merges its patch, the other groups
  // keep their ticks.
  const toggled = <Value extends string>(values: readonly Value[], value: Value) =>
    values.includes(value) ? values.filter(each => each !== value) : [...values, value]

  return (
    <>
      {labels.length > 0 && (
        <FilterGroup isLong={labels.length > 4} title={t('boardFilter.labels')}>
          {labels.map(({ name, color }) => {
            // Filters hold the name in lower case while the row shows it as written: 'Bug' is
            // ticked when the filters include 'bug'. Whatever compares labels with the filters has
            // to lower them too.
            const key = name.toLowerCase()
            return (
              <FilterCheckRow
                key={key}
                checked={filters.labels.includes(key)}
                accent={color}
                onToggle={() => boardCommands.setFilters({ labels: toggled(filters.labels, key) })}
              >
                {name}
              </FilterCheckRow>
            )
          })}
        </FilterGroup>
      )}
      <FilterGroup title={t('boardFilter.priority')}>
        {normalizePrioritySettings(priorities).levels.map(level => (
          <FilterCheckRow
            key={level.id}
            checked={filters.priorities.includes(level.id)}
            accent={level.color}
            onToggle={() =>
              boardCommands.setFilters({ priorities: toggled(filters.priorities, level.id) })
            }
          >
            {localizedPriorityLevelLabel(level, t)}
          </FilterCheckRow>
        ))}
      </FilterGroup>
      <FilterGroup title={t('boardFilter.due')}>
        {DUE_FILTER_KEYS.map(key => (
          <FilterCheckRow
            key={key}
            checked={filters.due.includes(key)}
            onToggle={() => boardCommands.setFilters({ due: toggled(filters.due, key) })}
          >
            {t(`boardFilter.due.${key}`)}
          </FilterCheckRow>
        ))}
      </FilterGroup>
    </>
  )
}

interface FilterGroupProps {
  title: string
  // Scrolls by itself, so that what follows stays in sight.
  isLong?: boolean
  children: ReactNode
}

/**
 * A long group may shrink, down to a minimum height, and scrolls inside; the others keep their
 * full height. Labels count as long from the fifth on. The list needs min-h-0, as a flex child
 * otherwise doesn't get smaller than its content.
 */
function FilterGroup({ title, isLong = false, children }: FilterGroupProps) {
  return (
    <section
      aria-label={title}
      className={cn('flex shrink-0 flex-col', isLong && 'min-h-36 shrink')}
    >
      <SectionLabel density="menu" className="px-2">
        {title}
      </SectionLabel>
      <ul className={cn(isLong && 'list-fade min-h-0 overflow-y-auto')}>{children}</ul>
    </section>
  )
}

function FilterCheckRow(props: {
  checked: boolean
  /**
   * Without a colour there is no dot, as with the due dates.
   */
  accent?: string
  onToggle(): void
  children: string
}) {
  // Ties the label to its checkbox, so that a click on the dot or the text ticks it too. The id
  // has to differ from row to row, which a fixed one wouldn't.
  const id = useId()
  return (
    <li>
      <label htmlFor={id} className={MENU_ITEM_CLASS}>
        <Checkbox id={id} checked={props.checked} onChange={props.onToggle} />
        {props.accent && (
          <span
            aria-hidden
            className="size-2 shrink-0 rounded-full"
            style={{ backgroundColor: props.accent }}
          />
        )}
        <span className="truncate">{props.children}</span>
      </label>
    </li>
  )
}
