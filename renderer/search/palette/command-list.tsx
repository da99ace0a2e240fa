/*
 * Finds the palette commands that fit a query, lists them under their group labels and runs a
 * chosen one. usePaletteRows makes the rows and CommandList draws them. The active row belongs to
 * the caller, who is told of pointer moves and clicks by index or command.
 */
import { useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { cn, Kbd, SectionLabel, useT } from '../../ui'
import { type ActiveRow, hasMoved } from '../active-row'
import { type PaletteCommand, paletteCommands, usePaletteContext } from './palette-commands'
import { buildPaletteRows, filterCommands, type PaletteRow } from './palette-filter'

// Null: something else is looked for.
export function usePaletteRows(query: string | null): PaletteRow[] {
  const t = useT()
  const context = usePaletteContext()
  // The hooks above run for null too, since React does not allow them to be skipped.
  return query === null ? [] : buildPaletteRows(filterCommands(paletteCommands(t), query, context))
}

// Without waiting for it. The window is as it was before the list came.
export function runCommand({ run }: PaletteCommand, closeList: () => void): void {
  // flushSync makes React take the list away before the next line. Otherwise the command could
  // start while the list is still in the page.
  flushSync(closeList)
  void run()
}

interface CommandListProps {
  rows: readonly PaletteRow[]
  /**
   * Its index counts rows only; group labels are not counted.
   */
  active: ActiveRow
  onActivate(index: number): void
  onRun(command: PaletteCommand): void
}

export function CommandList({ rows, active, onActivate, onRun }: CommandListProps) {
  const t = useT()
  const list = useRef<HTMLDivElement>(null)
  const { index: activeIndex, isByKeyboard } = active
  // Scrolls for the keyboard only. A row under the pointer is in sight already, and moving the
  // list would put another one there.
  useLayoutEffect(() => {
    if (!isByKeyboard) return
    // For the first row it goes to the very top, so that the group label above is seen too. Other
    // rows are found by index, which works because each row draws exactly one option.
    if (activeIndex === 0) list.current?.scrollTo({ top: 0 })
    else list.current?.querySelectorAll('[role=option]')[activeIndex]?.scrollIntoView(NEAREST)
  }, [activeIndex, isByKeyboard])
  if (rows.length === 0) {
    return (
      <p className="border-surface-border border-t px-5 py-10 text-center text-chrome-sm text-muted">
        {t('search.noCommands')}
      </p>
    )
  }
  return (
    <div
      ref={list}
      role="listbox"
      aria-label={t('search.hintCommands')}
      className="max-h-[min(70vh,760px)] min-h-0 overflow-y-auto border-surface-border border-t bg-chrome p-2"
    >
      {rows.map(({ command, groupLabel }, index) => (
        <div key={command.id} role="presentation">
          {groupLabel && (
            <SectionLabel density="menu" className={cn('px-2.5 pb-1', index > 0 && 'pt-3')}>
              {t(groupLabel)}
            </SectionLabel>
          )}
          <button
            type="button"
            role="option"
            tabIndex={-1}
            aria-selected={index === activeIndex}
            data-command-id={command.id}
            className={cn(
              'flex h-[30px] w-full scroll-my-8 items-center gap-3 rounded-md px-2.5 text-left text-chrome-sm text-fg',
              index === activeIndex ? 'bg-current-row shadow-current-row' : 'hover:bg-hover',
            )}
            onPointerMove={event => hasMoved(event) && onActivate(index)}
            onClick={() => onRun(command)}
          >
            <span className="min-w-0 flex-1 truncate">{command.title}</span>
            {command.hint && <Kbd>{command.hint}</Kbd>}
          </button>
        </div>
      ))}
    </div>
  )
}

/**
 * Scrolls no further than needed, and not at all for a row in full view. It may stand below its
 * use, as the effect runs after the module has loaded.
 */
const NEAREST = { block: 'nearest' } as const
