import { ATTR_DRAG_ID, ATTR_DROP_BLOCK } from '../../dnd'
import { compareNames } from '../../projects'
import { isFocusByKey, isFocusLost, passFocusTo } from '../../ui'
import { wasWriting } from '../../workspace'

// Leads through the rows of a tree by keys, as desktops do: arrows, Home, End and first letters.
// What a key does to one row (unfold, fold, open, rename) is the row's own. Rows are found in the
// page by their role "treeitem", in the order in which they show.

const ROW = '[role="treeitem"]'

const TYPING_PAUSE_MS = 700

const NAME_GIVEN = 'zelkora-name-given'

// The field of a row's name stays until the name is stored. Who types on doesn't mean the name.
export function leaveRowName(): void {
  document.activeElement?.dispatchEvent(new Event(NAME_GIVEN, { bubbles: true }))
}

// Answers how to let go of the tree.
export function leadThroughTree(tree: HTMLElement): () => void {
  // The row that Tab reaches: the one that had the focus last.
  let stop: HTMLElement | null = null
  let hasLostFocus = false
  // Who has come to a row by the pointer, to rename it, goes on writing in the page.
  let wasReachedByKey = false
  let typed = ''
  let lastTypedAt = 0

  function reach(row: HTMLElement | null) {
    if (stop) setReachable(stop, false)
    stop = row
    if (stop) setReachable(stop, true)
  }

  // A row that is drawn anew elsewhere takes focus and Tab with it. One that is gone leaves
  // them to its neighbour, or to the row around it.
  function follow(changes: readonly MutationRecord[]) {
    if (!stop || !tree.contains(stop)) reach(successorOf(stop, changes, tree))
    if (hasLostFocus && isFocusLost()) focusStop()
  }

  function focusStop() {
    if (!stop) return
    if (wasReachedByKey) focusRow(stop)
    else passFocusTo(stop)
  }

  function onFocusIn({ target }: FocusEvent) {
    hasLostFocus = false
    const row = rowAround(target)
    if (row) reach(row)
  }

  // Also comes when the focused element is taken out of the page: `follow` runs right after.
  function onFocusOut({ target, relatedTarget }: FocusEvent) {
    hasLostFocus = relatedTarget === null
    if (target instanceof Element && target.matches(ROW)) wasReachedByKey = isFocusByKey
    setTimeout(() => {
      hasLostFocus = false
    })
  }

  function onKeyDown(event: KeyboardEvent) {
    const { target: row, key, timeStamp } = event
    // The fields and buttons in a row have keys of their own.
    if (!(row instanceof HTMLElement) || !row.matches(ROW)) return
    if (event.ctrlKey || event.metaKey || event.altKey || isLeftToPage(row)) return
    if (timeStamp - lastTypedAt > TYPING_PAUSE_MS) typed = ''

    const rows = [...tree.querySelectorAll<HTMLElement>(ROW)]
    const place = rows.indexOf(row)
    // Who has clicked a page goes on writing in it: letters look for a row only when keys have
    // led here. A space belongs to a name that goes on with it. Else the row is meant.
    const isLetter = key.length === 1 && (key !== ' ' || typed !== '')
    if (isLetter && !isFocusByKey) return
    const named = isLetter && rowNamed(typed + key, rows, place)
    if (named || (isLetter && key !== ' ')) {
      typed += key
      lastTypedAt = timeStamp
    }
    const next = named || rowByKey(key, rows, place)
    // A letter that no name has is still none of the page's.
    if (next || (isLetter && key !== ' ')) event.preventDefault()
    if (next) focusRow(next)
  }

  const observer = new MutationObserver(follow)
  observer.observe(tree, { childList: true, subtree: true })
  tree.addEventListener('focusin', onFocusIn)
  tree.addEventListener('focusout', onFocusOut)
  tree.addEventListener('keydown', onKeyDown)
  tree.addEventListener(NAME_GIVEN, focusStop)
  follow([])
  return () => {
    observer.disconnect()
    tree.removeEventListener('focusin', onFocusIn)
    tree.removeEventListener('focusout', onFocusOut)
    tree.removeEventListener('keydown', onKeyDown)
    tree.removeEventListener(NAME_GIVEN, focusStop)
  }
}

// Whoever has pressed a row while he wrote goes on writing, and who has pressed that of a page goes on in
// that page.
export function isLeftToPage(row: HTMLElement): boolean {
  return !isFocusByKey && (row.dataset.highlight === 'shown' || wasWriting())
}

// Undefined: the key is the row's own, or none of the tree.
function rowByKey(
  key: string,
  rows: readonly HTMLElement[],
  place: number,
): HTMLElement | undefined {
  const row = rows[place]
  const level = levelOf(row)
  switch (key) {
    case 'ArrowDown':
      return rows[place + 1]
    case 'ArrowUp':
      return rows[place - 1]
    case 'Home':
      return rows[0]
    case 'End':
      return rows.at(-1)
    case 'ArrowRight':
      return levelOf(rows[place + 1]) > level ? rows[place + 1] : undefined
    case 'ArrowLeft':
      if (row?.ariaExpanded === 'true') return undefined
      return rows.slice(0, place).findLast(other => levelOf(other) < level)
    default:
      return undefined
  }
}

function levelOf(row: HTMLElement | undefined): number {
  return Number(row?.ariaLevel ?? 0)
}

// The next one that begins with what was typed. One letter again and again goes from each to
// the one after it.
function rowNamed(
  typed: string,
  rows: readonly HTMLElement[],
  place: number,
): HTMLElement | undefined {
  const [letter = ''] = typed
  const isOneLetter = typed === letter.repeat(typed.length)
  const start = isOneLetter ? letter : typed
  const from = isOneLetter ? place + 1 : place
  return [...rows.slice(from), ...rows.slice(0, from)].find(row => {
    const name = row.textContent.trimStart().slice(0, start.length)
    return compareNames(name, start) === 0
  })
}

function successorOf(
  gone: HTMLElement | null,
  changes: readonly MutationRecord[],
  tree: HTMLElement,
): HTMLElement | null {
  const id = gone?.closest(`[${ATTR_DRAG_ID}]`)?.getAttribute(ATTR_DRAG_ID)
  const change = changes.find(({ removedNodes }) =>
    [...removedNodes].some(node => node.contains(gone)),
  )
  const around = change?.target instanceof Element ? change.target.closest(BLOCK) : null
  const places = [
    id && tree.querySelector(`[${ATTR_DRAG_ID}="${CSS.escape(id)}"]`),
    change?.nextSibling,
    change?.previousSibling,
    around,
  ]
  for (const place of places) {
    const row = place instanceof Element && (place.matches(ROW) ? place : place.querySelector(ROW))
    if (row instanceof HTMLElement && tree.contains(row)) return row
  }
  return tree.querySelector<HTMLElement>(`${ROW}[aria-current]`) ?? tree.querySelector(ROW)
}

// A row with all that is unfolded below it.
const BLOCK = `li, [${ATTR_DROP_BLOCK}]`

function rowAround(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>(ROW) : null
}

// With the buttons at its end: those of the other rows would all lie on the way of Tab.
function setReachable(row: HTMLElement, isReachable: boolean): void {
  const buttons = row.querySelectorAll<HTMLElement>('.sidebar-actions button')
  for (const element of [row, ...buttons]) element.tabIndex = isReachable ? 0 : -1
}

function focusRow(row: HTMLElement): void {
  row.focus({ preventScroll: true })
  row.scrollIntoView({ block: 'nearest' })
}
