// How places and ghosts answer a drag. Allowed: a tint of the accent; refused: grey,
// dashed and without colour.

const ALLOWED = 'bg-accent/10 outline outline-1 -outline-offset-1 outline-accent'
const REFUSED = 'bg-subtle/15 outline-dashed outline-2 -outline-offset-2 outline-subtle grayscale'

const forbiddenDropOverlayClass = `pointer-events-none absolute inset-0 z-10 rounded-md ${REFUSED}`

export function dropZoneListHighlightClass(allowed: boolean): string {
  return allowed ? ALLOWED : REFUSED
}

// Over a whole row: the drop goes into it, not beside it.
export function rowDropInsideClass(allowed: boolean): string {
  return allowed
    ? `pointer-events-none absolute inset-0 z-10 rounded-md ${ALLOWED}`
    : forbiddenDropOverlayClass
}

export function dragGhostClass(allowed: boolean, hovered: boolean): string {
  return hovered && !allowed
    ? 'bg-raised text-subtle outline outline-1 outline-subtle/50 grayscale opacity-80'
    : 'bg-raised text-fg outline outline-1 outline-accent shadow-float'
}
