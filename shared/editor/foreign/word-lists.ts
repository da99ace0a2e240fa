import { styleOf } from '../css-value'
import { collapsedText } from '../html-payload'
import { isNothing } from './lines'
import { lettersOf, numbersOf } from './list-marks'

// Word processors copy a list as paragraphs that say in their style which list and level
// they belong to, each with its mark as text.

interface ListLine {
  element: Element
  sign: Element
  listId: string
  level: number
  // What its mark can count ("i." is 1 or 9). Null: a bullet.
  numbers: number[] | null
  // Those of the lines above it that stand in its mark: of "5.2.1." the 5 and the 2.
  outer: number[]
  // The kind of letters, as HTML names it, and of bracket. Null: digits.
  letters: string | null
}

// The list that is being written, with those it has open.
interface OpenList {
  root: Element
  isOrdered: boolean
  levels: { level: number; list: Element; next: number }[]
  lastItem: Element
}

export function settleWordLists(root: Element, isForCells: boolean): void {
  for (const sign of root.querySelectorAll(SLIDE_SIGN)) settleSlideLine(sign)
  // By their lines: to look for one in each line would take quadratic time outside of browsers.
  const signs = new Map<Element, Element>()
  const parents = new Set<Element>()
  for (const sign of root.querySelectorAll('[style*="mso-list" i]')) {
    const line = isSign(sign) ? sign.closest('p, h1, h2, h3, h4, h5, h6') : null
    if (!line || signs.has(line)) continue
    signs.set(line, sign)
    // The lines of a list become cells of their own.
    const isItem = line.nodeName === 'P' && !isForCells
    if (isItem && line.parentElement) parents.add(line.parentElement)
    else settleMark(sign)
  }
  for (const parent of parents) settleLines(parent, signs)
}

function settleLines(parent: Element, signs: ReadonlyMap<Element, Element>): void {
  const byId = new Map<string, OpenList>()
  let open: OpenList | null = null
  let next = parent.firstElementChild
  while (next) {
    const element = next
    next = element.nextElementSibling
    const line = listLineOf(element, signs.get(element))
    if (!line) {
      // Bookmarks stand between lines, too.
      if (isNothing(element)) continue
      if (open && isIndented(element)) open.lastItem.append(element)
      else open = null
      continue
    }
    const own = byId.get(line.listId)
    const before: OpenList | null = open ? null : listBefore(line)
    if (before) open = before
    else if (own && own !== open && isBelow(own, line) && takeInBetween(own, line)) open = own
    else if (!open || beginsList(open, line, own))
      open = isBelow(null, line) ? startList(line) : null
    else if (!isBelow(open, line)) open = null
    if (open) {
      line.sign.remove()
      addItem(open, line)
      byId.set(line.listId, open)
    } else line.sign.replaceWith(`${collapsedText(line.sign)} `)
  }
}

// Whether the list shows the numbers that the line's own goes on from. Where it doesn't, as below a
// heading or in a clause that was copied alone, "5.2." stays as a word: it would be another's "2.".
function isBelow(open: OpenList | null, { level, outer }: ListLine): boolean {
  const above = open?.levels.filter(each => each.level < level) ?? []
  return outer.every((number, at) => {
    const next = above.at(at - outer.length)?.next
    return next === UNKNOWN || next === number + 1
  })
}

// A line below an item, in the style of lists, but without a mark of its own.
function isIndented(element: Element): boolean {
  const isOfList = element.matches('p[class*="MsoListParagraph" i]') && placeOf(element) === ''
  return isOfList && Boolean(element.textContent?.trim())
}

const SLIDE_SIGN = 'p [style*="mso-special-format" i][style*="bullet" i]'
const INCHES_A_LEVEL = 0.5

// Slides tell the level of a line by its indent alone.
function settleSlideLine(sign: Element): void {
  const line = sign.closest('p')
  const style = line?.getAttribute('style') ?? ''
  const [, inches = 0] = /margin-left:\s*([\d.]+)in/i.exec(style) ?? []
  const level = Math.max(1, Math.round(Number(inches) / INCHES_A_LEVEL + 0.25))
  line?.setAttribute('style', `mso-list: l0 level${level}; ${style}`)
  sign.setAttribute('style', 'mso-list: Ignore')
}

function listLineOf(element: Element, sign: Element | undefined): ListLine | null {
  if (element.nodeName !== 'P' || !sign) return null
  const [listId = ''] = /^l\d+/i.exec(placeOf(element)) ?? []
  const mark = collapsedText(sign)
  const numbers = numbersOf(mark)
  if (!numbers && isWord(mark)) {
    sign.replaceWith(`${mark} `)
    return null
  }
  const outer = mark.match(/\d+(?=\.\d)/g)?.map(Number) ?? []
  const letters = lettersOf(mark, numbers)
  return { element, sign, listId, level: levelOf(element), numbers, outer, letters }
}

function levelOf(line: Element): number {
  const [, level = 1] = /level(\d+)/i.exec(placeOf(line)) ?? []
  return Math.max(1, Number(level))
}

// As "l0 level1 lfo1".
function placeOf(line: Element): string {
  return styleOf(line).get('mso-list') ?? ''
}

// Pages have no numbered headings or cells: the number stays as a word of its own.
function settleMark(sign: Element): void {
  const mark = collapsedText(sign)
  if (numbersOf(mark) || isWord(mark)) sign.replaceWith(`${mark} `)
  else sign.remove()
}

// As "Статья 7.", which is more than a mark. Alone, a letter is a bullet in another type.
function isWord(mark: string): boolean {
  return mark.length > 1 && /[\p{L}\d]/u.test(mark)
}

function isSign(element: Element): boolean {
  return /^ignore$/i.test(placeOf(element))
}

// A list goes on below its first level, behind a few lines that are not of it: they belong
// to its last item. Otherwise what follows would lose its level.
function takeInBetween(own: OpenList, { element, level }: ListLine): boolean {
  if (level <= (own.levels[0]?.level ?? 0)) return false
  const between: Element[] = []
  let at = element.previousElementSibling
  while (at && at !== own.root) {
    if (between.length === MAX_BETWEEN || !/^(?:P|UL|OL)$/.test(at.nodeName)) return false
    between.unshift(at)
    at = at.previousElementSibling
  }
  if (!at) return false
  own.lastItem.append(...between)
  return true
}

const MAX_BETWEEN = 3

const UNKNOWN = 0

// Word copies some of the levels as real lists. Those below them go on in their last item.
function listBefore({ element, level }: ListLine): OpenList | null {
  const root = element.previousElementSibling
  const lastItem = root?.lastElementChild
  if (!root || !lastItem?.matches('li[style*="mso-list" i]')) return null
  const first = { level: levelOf(lastItem), list: root, next: UNKNOWN }
  if (first.level >= level) return null
  return { root, isOrdered: root.nodeName === 'OL', levels: [first], lastItem }
}

function beginsList(open: OpenList, line: ListLine, own: OpenList | undefined): boolean {
  const [first] = open.levels
  if (!first || line.level > first.level) return false
  // What lies below it would stand beside it otherwise.
  if (line.level < first.level) return true
  const isOther = own !== open && line.numbers !== null && !line.numbers.includes(first.next)
  return isOther || open.isOrdered !== (line.numbers !== null)
}

function startList(line: ListLine): OpenList {
  const root = makeList(line)
  line.element.before(root)
  const next = firstNumber(line)
  const isOrdered = line.numbers !== null
  return { root, isOrdered, levels: [{ level: line.level, list: root, next }], lastItem: root }
}

function addItem(open: OpenList, line: ListLine): void {
  const { levels } = open
  while (levels.length > 1 && line.level < (levels.at(-1)?.level ?? 0)) levels.pop()
  let top = levels.at(-1)
  if (!top) return
  if (line.level > top.level) {
    const list = makeList(line)
    top.list.lastElementChild?.append(list)
    top = { level: line.level, list, next: firstNumber(line) }
    levels.push(top)
  } else if (top.list.nodeName === 'OL' && line.numbers && !line.numbers.includes(top.next)) {
    const list = makeList(line)
    top.list.after(list)
    if (open.root === top.list) open.root = list
    top.list = list
    top.next = firstNumber(line)
  }
  const item = line.element.ownerDocument.createElement('li')
  // Not the paragraph itself: centred, it would leave its number far behind.
  item.append(...line.element.childNodes)
  line.element.remove()
  top.list.append(item)
  top.next += 1
  open.lastItem = item
}

function makeList(line: ListLine): Element {
  const list = line.element.ownerDocument.createElement(line.numbers ? 'ol' : 'ul')
  if (line.numbers) list.setAttribute('start', String(firstNumber(line)))
  if (line.letters) list.setAttribute('type', line.letters)
  return list
}

function firstNumber({ numbers }: ListLine): number {
  return Math.min(...(numbers ?? [1]))
}
