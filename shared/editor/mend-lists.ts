import { CHECKLIST_CLASS } from './schema/list-nodes'

// Lists as other programs write them: with lists between their items, and numbers on single
// items.
export function mendLists(root: Element): void {
  for (const list of root.querySelectorAll('ul > ul, ul > ol, ol > ul, ol > ol')) settleInner(list)
  const numbered = new Set<Element>()
  for (const item of root.querySelectorAll('ol > li[value]')) {
    if (item.parentElement) numbered.add(item.parentElement)
  }
  for (const list of numbered) settleNumbers(list)
}

// A list right inside of a list belongs to the item above it. Where there is none, an item made for
// it would be an empty one: it stands before the list, or in it where there are no numbers to get
// wrong.
function settleInner(inner: Element): void {
  const outer = inner.parentElement
  const above = inner.previousElementSibling
  if (above?.nodeName === 'LI') above.append(inner)
  else if (above) return
  else if (outer?.matches(BULLETS) && inner.matches(BULLETS)) inner.replaceWith(...inner.childNodes)
  else outer?.before(inner)
  if (!outer?.firstElementChild && !outer?.textContent?.trim()) outer?.remove()
}

const BULLETS = `ul:not(.${CHECKLIST_CLASS})`

// A list counts on from its first number: where an item leaves the count, a new list begins.
function settleNumbers(whole: Element): void {
  let list = whole
  let next = Number.parseInt(list.getAttribute('start') ?? '', 10) || 1
  for (const item of [...whole.childNodes]) {
    if (item.nodeName === 'LI') {
      const number = Number.parseInt((item as Element).getAttribute('value') ?? '', 10)
      if (number >= 0 && number !== next) {
        next = number
        if ((item as Element).previousElementSibling) {
          const rest = list.cloneNode() as Element
          list.after(rest)
          list = rest
        }
        list.setAttribute('start', String(number))
      }
      next += 1
    }
    if (list !== whole) list.append(item)
  }
}
