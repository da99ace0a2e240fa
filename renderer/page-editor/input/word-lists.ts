import { collapsedText } from '../../../shared/editor/html-payload'
import { isNothing } from './foreign-lines'

// Word processors copy a list as paragraphs that say in their style which list and level
// they belong to, each with its mark as text.

interface ListLine {
  element: Element
  listId: string
  level: number
  // What its mark can count ("i." is 1 or 9). Null: a bullet.
  numbers: number[] | null
  // The kind of letters, as HTML names it. Null: digits.
  letters: string | null
}

// The list that is being written, with those it has open.
interface OpenList {
  root: Element
  isOrdered: boolean
  levels: { level: number; list: Element; next: number }[]
  lastItem: Element
}

export function settleWordLists(root: Element): void {
  const parents = new Set<Element>()
  for (const line of root.querySelectorAll(
    '[class*="MsoListParagraph" i], [style*="mso-list" i]',
  )) {
    if (/^H\d$/.test(line.nodeName)) settleHeading(line)
    else if (line.nodeName === 'P' && line.parentElement) parents.add(line.parentElement)
  }
  for (const parent of parents) settleLines(parent)
}

function settleLines(parent: Element): void {
  const byId = new Map<string, OpenList>()
  let open: OpenList | null = null
  for (const element of [...parent.children]) {
    const line = listLineOf(element)
    if (!line) {
      // Bookmarks stand between lines, too.
      if (!isNothing(element)) open = null
      continue
    }
    const own = byId.get(line.listId)
    const before: OpenList | null = open ? null : listBefore(line)
    if (before) open = before
    else if (own && own !== open && takeInBetween(own, line)) open = own
    else if (!open || beginsList(open, line, own)) open = startList(line)
    addItem(open, line)
    byId.set(line.listId, open)
  }
}

function listLineOf(element: Element): ListLine | null {
  const style = element.getAttribute('style') ?? ''
  const [, listId = ''] = /mso-list\s*:\s*(l\d+)/i.exec(style) ?? []
  const isLine = element.nodeName === 'P' && (listId || /MsoListParagraph/i.test(element.className))
  const sign = isLine && signOf(element)
  if (!sign) return null
  const mark = collapsedText(sign)
  const numbers = numbersOf(mark)
  if (!numbers && mark.length > 1 && /[\p{L}\d]/u.test(mark)) {
    // Words, as in "Статья 7.", are more than a mark.
    sign.replaceWith(`${mark} `)
    return null
  }
  sign.remove()
  return { element, listId, level: levelOf(element), numbers, letters: lettersOf(mark, numbers) }
}

function levelOf(line: Element): number {
  const [, level = 1] = /mso-list[^;"']*level(\d+)/i.exec(line.getAttribute('style') ?? '') ?? []
  return Math.max(1, Number(level))
}

// Pages have no numbered headings: the number stays as a word of its own.
function settleHeading(heading: Element): void {
  const sign = signOf(heading)
  const mark = sign ? collapsedText(sign) : ''
  if (/[\p{L}\d]/u.test(mark)) sign?.replaceWith(`${mark} `)
  else sign?.remove()
}

function signOf(line: Element): Element | undefined {
  return [...line.querySelectorAll('[style*="mso-list" i]')].find(inner =>
    /mso-list\s*:\s*ignore/i.test(inner.getAttribute('style') ?? ''),
  )
}

// Most programs leave out some of the letters.
const ALPHABET = 'абвгдеёжзийклмнопрстуфхцчшщъыьэюя'
const CYRILLIC = [/[ёйъыь]/g, /ё/, /$/].map(omitted => ALPHABET.replace(omitted, ''))
const ROMAN: Record<string, number> = { i: 1, v: 5, x: 10, l: 50, c: 100, d: 500, m: 1000 }

// Of "1.2.3." the last part counts. Letters have a sign behind them; alone they are bullets
// in the type of Wingdings.
function numbersOf(mark: string): number[] | null {
  const digits = /^\(?(?:\d{1,3}\.)*(\d{1,3})[.)]?$/.exec(mark)?.[1]
  if (digits) return [Number(digits)]
  const letters = /^\(?([a-z]+|[а-яё])[.)]$/i.exec(mark)?.[1]?.toLowerCase() ?? ''
  const numbers = /^[ivxlcdm]+$/.test(letters) ? [romanNumber(letters)] : []
  if (/^[a-z]$/.test(letters)) numbers.push(letters.charCodeAt(0) - 96)
  if (/^[а-яё]$/.test(letters)) {
    numbers.push(...CYRILLIC.map(alphabet => alphabet.indexOf(letters) + 1).filter(Boolean))
  }
  return numbers.length > 0 ? numbers : null
}

function lettersOf(mark: string, numbers: number[] | null): string | null {
  const [letters] = /[a-zа-яё]+/i.exec(mark) ?? []
  if (!letters || !numbers) return null
  const small = letters.toLowerCase()
  const isRoman = /^[ivxlcdm]+$/.test(small) && romanNumber(small) === Math.min(...numbers)
  const kind = /[а-яё]/.test(small) ? 'а' : isRoman ? 'i' : 'a'
  return letters === small ? kind : kind.toUpperCase()
}

function romanNumber(letters: string): number {
  const values = [...letters].map(letter => ROMAN[letter] ?? 0)
  return values.reduce(
    (sum, value, at) => sum + (value < (values[at + 1] ?? 0) ? -value : value),
    0,
  )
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

// Word copies some of the levels as real lists. Those below them go on in their last item.
function listBefore({ element, level }: ListLine): OpenList | null {
  const root = element.previousElementSibling
  const lastItem = root?.lastElementChild
  if (!root || !lastItem?.matches('li[style*="mso-list" i]')) return null
  const first = { level: levelOf(lastItem), list: root, next: 0 }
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
