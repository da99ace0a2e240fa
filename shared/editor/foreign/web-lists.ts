/*
 * Turns such lists into nested HTML lists, changing the page in place. Wrappers go first, since a
 * list looks for its place among the siblings before it. Lists are then taken in document order,
 * so those before one are already joined or nested. Letters and checkboxes follow, on the lists
 * that are left.
 */
import { styleOf } from '../css-value'
import { CHECKLIST_CLASS } from '../schema/list-nodes'

// Lists of office programs in a browser. What HTML has no form for, they tell in ways of their own.

export function settleWebLists(root: Element): void {
  for (const wrapper of root.querySelectorAll('.ListContainerWrapper')) {
    wrapper.replaceWith(...wrapper.childNodes)
  }
  for (const list of root.querySelectorAll('ul, ol')) {
    if (levelOf(list) > 0) settleLevel(list)
  }
  for (const list of root.querySelectorAll('ol:not([type])')) settleLetters(list)
  for (const item of root.querySelectorAll('li[role="checkbox"]')) {
    item.setAttribute('data-done', item.getAttribute('aria-checked') ?? 'false')
    item.parentElement?.classList.add(CHECKLIST_CLASS)
  }
}

// Zero: it isn't told by an attribute.
function levelOf(list: Element): number {
  return Number(list.lastElementChild?.getAttribute('data-aria-level')) || 0
}

// Each item comes as a list of its own, whatever its level.
function settleLevel(list: Element): void {
  const level = levelOf(list)
  let before = list.previousElementSibling
  // Goes down through the last items: after levels 1 and 2, another 2 joins the inner list if its
  // number goes on, and a 3 goes into that list's last item.
  while (before?.matches('ul, ol') && levelOf(before) > 0) {
    const item = before.lastElementChild
    if (levelOf(before) >= level) {
      if (levelOf(before) === level && goesOn(before, list)) {
        before.append(...list.childNodes)
        list.remove()
      } else before.after(list)
      return
    }
    const inner = item?.lastElementChild
    if (!inner?.matches('ul, ol')) {
      item?.append(list)
      return
    }
    before = inner
  }
}

function goesOn(before: Element, list: Element): boolean {
  // Behind items 1 and 2 only a start of 3 goes on. Nested lists sit inside the items and don't
  // count.
  const next = firstNumber(before) + before.childElementCount
  return before.nodeName === list.nodeName && (list.nodeName === 'UL' || firstNumber(list) === next)
}

function firstNumber(list: Element): number {
  return Number(list.getAttribute('start') ?? 1)
}

const LETTERS: Record<string, string> = {
  'lower-alpha': 'a',
  'lower-latin': 'a',
  'upper-alpha': 'A',
  'upper-latin': 'A',
  'lower-roman': 'i',
  'upper-roman': 'I',
}

function settleLetters(list: Element): void {
  const item = list.querySelector(':scope > li')
  // The first item's own style goes before that of the list.
  const type = [item, list].map(each => each && styleOf(each).get('list-style-type')).find(Boolean)
  const letters = LETTERS[type ?? '']
  if (letters) list.setAttribute('type', letters)
}
