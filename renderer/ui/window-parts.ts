import { focusableIn } from './focus'

// The keyboard goes round the parts of the window, past all the buttons between them: the tree,
// the work area, what stands beside it.
const PART_ATTR = 'data-window-part'

// Marks a part. The selector finds where one begins to work in it.
export function windowPart(entries: string) {
  return { [PART_ATTR]: entries }
}

// Where one was when the keys led away.
const left = new WeakMap<Element, Element>()

export function focusNextPart(step: 1 | -1): void {
  const { activeElement } = document
  const parts = [...document.querySelectorAll(`[${PART_ATTR}]`)].filter(part => entryOf(part))
  const from = parts.findIndex(part => part.contains(activeElement))
  const current = parts[from]
  if (current && activeElement) left.set(current, activeElement)
  // From anywhere else one comes to the work first.
  const next = current
    ? parts.at((from + step) % parts.length)
    : (parts.find(part => part.closest('main')) ?? parts[0])
  if (next) entryOf(next)?.focus()
}

function entryOf(part: Element): HTMLElement | undefined {
  if (part.closest('[inert]')) return undefined
  const former = left.get(part)
  if (former instanceof HTMLElement && part.contains(former) && isDrawn(former)) return former
  const entries = part.querySelectorAll<HTMLElement>(part.getAttribute(PART_ATTR) ?? '')
  return [...entries].find(isDrawn) ?? focusableIn(part)[0]
}

function isDrawn(element: Element): boolean {
  return element.getClientRects().length > 0
}
