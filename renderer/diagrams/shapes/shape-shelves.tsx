/*
 * Draws the parts of the palette: shelves that fold, and shapes as large tiles or small chips.
 * Nothing here keeps state. Whether a shelf is open comes from above, and a press only reports its
 * id through onToggle. Tiles and chips differ in looks alone, as both take their click and drag
 * handlers from shapeEvents, which ties the two given actions to one template.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import type { DragEvent, ReactNode } from 'react'
import type { ShapeTemplate } from '../../../shared/shapes/template'
import { Button, ICON_SM, useLocaleTag, useT } from '../../ui'
import { BASIC_MORE_GROUP_ID } from './palette-state'
import { ShapeThumb } from './shape-thumb'

interface ShelfProps {
  id: string
  title: string
  hint?: string
  /**
   * Left out, no number is shown; a 0 is shown.
   */
  count?: number
  open: boolean
  onToggle(id: string): void
  children: ReactNode
}

/**
 * The contents are mounted only while the shelf is open, so anything they hold is lost when it
 * folds.
 */
export function Shelf({ id, title, hint, count, open, onToggle, children }: ShelfProps) {
  const Chevron = open ? ChevronDown : ChevronRight
  return (
    <section>
      <button
        type="button"
        data-shape-shelf={id}
        aria-expanded={open}
        className="flex h-7 w-full items-center gap-0.5 rounded-md pr-1 text-left text-chrome-xs hover:bg-hover"
        onClick={() => onToggle(id)}
      >
        <Chevron aria-hidden size={ICON_SM} className="shrink-0 text-subtle" />
        <span className="min-w-0 flex-1 truncate">
          <span data-shape-shelf-title className="font-current">
            {title}
          </span>
          {hint && (
            <span data-shape-shelf-hint className="text-subtle tracking-tight">
              {` — ${hint}`}
            </span>
          )}
        </span>
        {count !== undefined && (
          <span data-shape-shelf-count className="text-subtle tabular-nums">
            {count}
          </span>
        )}
      </button>
      {open && <div className="pt-0.5 pb-2">{children}</div>}
    </section>
  )
}

interface MoreToggleProps {
  // The tiles that wait.
  count: number
  /**
   * True once the waiting tiles are on show; the button then offers to hide them and count isn't
   * used.
   */
  open: boolean
  onToggle(id: string): void
}

/**
 * Reports a fixed id through the same kind of callback as a shelf, so the owner can keep both in
 * one list of open ids.
 */
export function MoreToggle({ count, open, onToggle }: MoreToggleProps) {
  const t = useT()
  return (
    <Button
      variant="text"
      size="xs"
      data-shape-shelf={BASIC_MORE_GROUP_ID}
      aria-expanded={open}
      className="mt-1 px-1.5 text-chrome-xs"
      onClick={() => onToggle(BASIC_MORE_GROUP_ID)}
    >
      <span data-shape-shelf-title>
        {open ? t('shapePalette.less') : t('shapePalette.more', { n: count })}
      </span>
    </Button>
  )
}

/**
 * What a shape can do, handed down unchanged from the palette to each tile and chip.
 */
export interface ShapeActions {
  onInsert(template: ShapeTemplate): void
  onStartDrag(template: ShapeTemplate, event: DragEvent): void
}

interface ShapesProps extends ShapeActions {
  shapes: readonly ShapeTemplate[]
}

/**
 * Template ids serve as keys, so a shape may stand only once in a grid. The actions travel on as
 * rest props.
 */
export function TileGrid({ shapes, ...actions }: ShapesProps) {
  return (
    <div data-shape-tile-grid className="grid grid-cols-2 gap-1">
      {shapes.map(template => (
        <ShapeTile key={template.id} template={template} {...actions} />
      ))}
    </div>
  )
}

export function ChipRow({ shapes, ...actions }: ShapesProps) {
  return (
    <div data-shape-chip-row className="flex flex-wrap gap-1">
      {shapes.map(template => (
        <ShapeChip key={template.id} template={template} {...actions} />
      ))}
    </div>
  )
}

interface ShapeProps extends ShapeActions {
  template: ShapeTemplate
}

/**
 * The name follows the interface language. It may take two lines and is cut after that, while its
 * fixed height keeps the tiles of a row even.
 */
function ShapeTile({ template, ...actions }: ShapeProps) {
  const name = template.name[useLocaleTag()]
  return (
    <button
      type="button"
      data-shape-tile={template.id}
      className={`${SHAPE_CLASS} flex min-w-0 flex-col items-center gap-1 rounded-md px-0.5 pt-2 pb-1`}
      {...shapeEvents(template, actions)}
    >
      <ShapeThumb template={template} aspect={1.6} stroke={0.02} className="h-10 w-full" />
      <span className="line-clamp-2 h-8 w-full hyphens-auto text-center text-chrome-xs/4 text-subtle">
        {name}
      </span>
    </button>
  )
}

/**
 * Small enough to stand several in a row. A long name is cut at the end of its single line.
 */
function ShapeChip({ template, ...actions }: ShapeProps) {
  const name = template.name[useLocaleTag()]
  return (
    <button
      type="button"
      data-shape-chip={template.id}
      className={`${SHAPE_CLASS} flex h-6 max-w-full items-center gap-1 rounded-md border border-surface-border px-1.5 text-chrome-xs`}
      {...shapeEvents(template, actions)}
    >
      <ShapeThumb template={template} aspect={1} stroke={0.06} className="size-4 shrink-0" />
      <span className="truncate">{name}</span>
    </button>
  )
}

/**
 * Declared below its users, which is fine as they read it only when they render.
 */
const SHAPE_CLASS = 'text-fg hover:bg-hover hover:text-accent focus-visible:text-accent'

/**
 * Spread onto the button, so that one element serves both the click and the drag.
 */
function shapeEvents(template: ShapeTemplate, { onInsert, onStartDrag }: ShapeActions) {
  return {
    draggable: true,
    onClick: () => onInsert(template),
    // The event goes along because the drag's data can be set only while dragstart is being
    // handled.
    onDragStart: (event: DragEvent) => onStartDrag(template, event),
  }
}
