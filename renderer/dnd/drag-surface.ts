import type { ComponentType } from 'react'
import type { Item } from '../../shared/records'
import type { Locale } from '../../shared/settings/record'
import type { Translate } from '../../shared/translate'
import type { DropPlace, Point } from './drag-state'
import type { CrossSurfaceZone, DragSource } from './zone-ids'

// A part of the window that takes part in dragging brings its whole half in one of these, and the
// engine knows nothing else of it. What is absent it doesn't do.
export interface DragSurface {
  // What is dragged from here. Each kind belongs to one surface.
  kinds?: readonly string[]
  // How it hangs at the pointer, drawn in an `AtPointer`. Absent: by its name alone.
  Ghost?: ComponentType<DragGhostProps>
  // What another surface is told when it comes there. Null: no more than its kind and id.
  // Absent: it never leaves this one.
  give?(source: DragSource): DropIntentItemFacts | null

  // The place under the pointer. Null: none here for such a thing.
  hitTest?(source: DragSource, point: Point): DropPlace | null
  // What a drop there would do with a thing from here.
  move?(drop: DragCommitBase): DropOffer | null
  // What would happen with an item from elsewhere. Null: as if there were no place.
  take?(drop: DragCommitBase, item: DropIntentItemFacts | null): DropOffer | null

  autoScroll?: AutoScroll
  // Called at every press that may become a drag, on whatever surface.
  onPress?(source: DragSource, pressed: Element): void
}

export interface DragCommitBase extends DropPlace {
  source: DragSource
  pointer: Point
}

export interface DropOffer {
  // Null: refused. What answers with a promise is not waited for; it tells of its own failures.
  commit: (() => unknown) | null
  // What the drop would do, or why it can't be.
  caption?(t: Translate, locale: Locale): string | null
}

export interface DropIntentItemFacts extends Pick<Item, 'project_id' | 'on_board'> {
  // Undefined: not loaded yet. Null: it doesn't repeat.
  recurrence?: Item['recurrence'] | null
  // How many are dragged along with it, itself included. Absent: it comes alone.
  count?: number
}

// What a surface's own rules are asked about a thing that comes from another one, and say.
export interface DropIntentInput {
  sourceKind: string
  sourceId: string
  item: DropIntentItemFacts | null
  zone: CrossSurfaceZone | null
}

export type CrossSurfaceVerdict<Intent, Reason> =
  | { kind: 'intent'; intent: Intent }
  // Without a reason there is nothing that the user could do about it.
  | { kind: 'forbidden'; reasonKey: Reason | null }

// Scrolls while the pointer is near an edge. `rerun` is called after each step: something else
// lies under the resting pointer then.
export interface AutoScroll {
  update(source: DragSource, point: Point, rerun: () => void): void
  stop(): void
}

// What was pressed, as it lay in the window.
export interface HeldThing {
  label: string
  rowPreview: RowPreview | null
  size: { width: number; height: number }
  // Where the pointer took hold, from the top left corner.
  grabOffset: Point
}

export interface RowPreview {
  icon: string
  color?: string | undefined
}

export interface DragGhostProps extends HeldThing {
  source: DragSource
  // Says whether the place under the pointer takes it.
  className: string
}

const surfaces = new Set<DragSurface>()

// Answers how to take it out. Who registers anew during a drag is heard from the next move on.
export function registerDragSurface(surface: DragSurface): () => void {
  surfaces.add(surface)
  return () => surfaces.delete(surface)
}

export const dragSurfaces: Iterable<DragSurface> = surfaces

export function surfaceOf({ kind }: DragSource): DragSurface | undefined {
  return [...surfaces].find(surface => surface.kinds?.includes(kind))
}
