import type { DragHover, Point } from './drag-state'
import {
  type DragCommitBase,
  type DragSurface,
  type DropOffer,
  dragSurfaces,
  surfaceOf,
} from './drag-surface'
import type { DragSource } from './zone-ids'

// What lies under the pointer for this source, and what would come of a drop. Null: nothing.
export function hoverAt(source: DragSource, pointer: Point, rerun: () => void): DragHover | null {
  for (const { autoScroll } of dragSurfaces) autoScroll?.update(source, pointer, rerun)
  for (const surface of dragSurfaces) {
    const place = surface.hitTest?.(source, pointer)
    if (!place) continue
    const offer = resolveDrop(surface, { source, pointer, ...place })
    return offer && { ...place, hoverAllowed: offer.commit !== null, offer }
  }
  return null
}

export function stopAutoScroll(): void {
  for (const { autoScroll } of dragSurfaces) autoScroll?.stop()
}

// On its own surface that one decides alone. Onto another one, both have a say: the one that it
// leaves tells what leaves, the one that it comes to what becomes of it.
function resolveDrop(surface: DragSurface, drop: DragCommitBase): DropOffer | null {
  const home = surfaceOf(drop.source)
  if (home === surface) return surface.move?.(drop) ?? null
  return (home?.give && surface.take?.(drop, home.give(drop.source))) ?? null
}
