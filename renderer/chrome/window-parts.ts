import { focusableIn, isFocusByKey, keepFocusIn, PART_ATTR, PART_START_ATTR } from '../ui'
import { focusActivePage } from '../workspace'

// One key leads from each part of the window to the next: the rail, the tree, what one works on, the
// assistant, a notice. Tab would pass all that stands between.

const PAGE = 'page'

// What had the focus last in each.
const lastOnes = new WeakMap<Element, HTMLElement>()

export function followParts(): () => void {
  const note = ({ target }: FocusEvent) => {
    const part = partOf(target)
    if (!part || !(target instanceof HTMLElement)) return
    // A page sees to its text itself, and whoever works by the pointer writes on in that.
    const isNew = part.getAttribute(PART_ATTR) !== PAGE && !lastOnes.has(part)
    if (isNew) keepFocusIn(part, () => isFocusByKey)
    lastOnes.set(part, target)
  }
  window.addEventListener('focusin', note)
  return () => window.removeEventListener('focusin', note)
}

export function focusNextPart(step: 1 | -1): void {
  const parts = [...document.querySelectorAll<HTMLElement>(`[${PART_ATTR}]`)]
  const here = partOf(document.activeElement)
  const start = here ? parts.indexOf(here) : Math.min(-step, 0)
  for (let turn = 1; turn <= parts.length; turn++) {
    const next = parts.at((start + step * turn) % parts.length)
    if (next && enter(next)) return
  }
}

// False: nothing in it takes the focus just now.
function enter(part: HTMLElement): boolean {
  const isEntered = () => partOf(document.activeElement) === part
  if (part.getAttribute(PART_ATTR) === PAGE) focusActivePage()
  else lastOnes.get(part)?.focus()
  if (isEntered()) return true
  const start = part.querySelector<HTMLElement>(`[${PART_START_ATTR}]`)
  start?.focus()
  if (isEntered()) return true
  // Of the rows of the tree one is reached so.
  const isReached = (control: HTMLElement) => control.tabIndex >= 0 && partOf(control) === part
  focusableIn(start ?? part)
    .find(isReached)
    ?.focus()
  return isEntered()
}

function partOf(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>(`[${PART_ATTR}]`) : null
}
