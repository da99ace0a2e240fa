/*
 * Builds a page of random lines and blocks from a seed, pastes it, and walks through it with Shift
 * and the arrows, comparing the selection after each press with a list worked out beforehand. For
 * each start the test sets a caret, reads its place, and gets from waysFrom the stops above and
 * below in order; a press is then one step along that list. The functions given to page.evaluate
 * are sent to the browser as source, so they can use nothing from this module but types, which are
 * gone by then.
 */
import { Random } from '../sync/random'
import { expect, leaveWelcome, test } from './app'

// Somebody selects with Shift, up and down, from anywhere in a page. Each press takes one row and keeps its
// column, or takes one block, and the opposite one gives that back.
//   npm run typing -- 17       repeats a walk
//   npm run typing -- 1-100    a hundred of them
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '1')
  .split('-')
  .map(Number)

const STARTS = 10
const PRESSES = 15

// One red point.
const GIF = 'R0lGODlhAQABAIAAAP8AAP///yH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='

/**
 * All draws come from the one seeded generator, in a fixed order. One draw more or less changes
 * the page and the walk that a seed stands for.
 */
function anyPage(random: Random): string {
  const words = (most: number) =>
    Array.from({ length: 1 + random.below(most) }, () => 'слово'.slice(random.below(5))).join(' ')
  const sized = () =>
    `${words(20)} <span style="font-size: ${random.pick([10, 24, 30])}px">${words(9)}</span> ${words(40)}`
  const cell = () => `<td><p>${words(20)}</p>${random.oneIn(3) ? `<p>${words(9)}</p>` : ''}</td>`
  const row = () => `<tr>${cell()}${cell()}${cell()}</tr>`
  const lines = [
    () => `<p></p><p>${words(90)}</p><p>${sized()}</p><p></p>`,
    () => `<h2>${words(30)}</h2>`,
    () => `<ul><li><p>${words(50)}</p><ul><li><p>${sized()}</p></li></ul></li></ul>`,
    () =>
      `<ul class="note-checklist"><li><input type="checkbox"><span>${words(50)}</span></li></ul>`,
    () => `<blockquote><p>${words(50)}</p></blockquote>`,
    () => `<div class="note-callout"><p>${words(50)}</p></div>`,
  ]
  const blocks = [
    () => '<hr>',
    () => `<img src="data:image/gif;base64,${GIF}">`,
    () => '<pre><code>let a\nlet b</code></pre>',
    () => `<table>${row()}${row()}${row()}</table>`,
  ]
  // Indexes 2, 5, 8 and 11 get a block, the other eight a line, and a last paragraph gives the
  // final block a line below it.
  const parts = Array.from({ length: 12 }, (_, at) => random.pick(at % 3 === 2 ? blocks : lines)())
  return `${parts.join('')}<p>${words(9)}</p>`
}

// A letter of a line of the page, or so many selected cells.
type Place = [line: number, letter: number] | [cells: number]

// In the browser, as all that follow. Not by a press: code is drawn once it comes into sight, and moves the rest.
function setCaret(share: number): void {
  const texts = document.createTreeWalker(document.activeElement!, NodeFilter.SHOW_TEXT)
  const letters: [Node, number][] = []
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    if (!text.parentElement?.closest('p, h2, li > span')) continue
    for (let at = 0; at < (text.textContent?.length ?? 0); at++) letters.push([text, at])
  }
  // A share of 0.5 in 200 letters gives index 100. The share has to stay below 1, since an index
  // equal to the length finds no pair to spread.
  getSelection()?.collapse(...letters[Math.floor(share * letters.length)]!)
}

/**
 * Lines are numbered by the same selector as in waysFrom, and the two must stay alike for their
 * places to compare. While cells are selected, both ends are just their number.
 */
function selectedPlaces(): { anchor: Place; head: Place } {
  const cells = document.querySelectorAll('.selectedCell').length
  const lines = [...(document.activeElement?.querySelectorAll('p, h2, li > span') ?? [])]
  const placeOf = (node: Node | null, offset: number): Place => {
    if (cells) return [cells]
    const line = lines.findIndex(each => each.contains(node))
    const range = new Range()
    range.setStart(lines[line]!, 0)
    range.setEnd(node!, offset)
    return [line, range.toString().length]
  }
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection()!
  return { anchor: placeOf(anchorNode, anchorOffset), head: placeOf(focusNode, focusOffset) }
}

// All that the keys lead to in that column, from top to bottom: each row, and the ends of lines beside a block.
function waysFrom([ownLine, ownLetter]: Place): Place[] {
  const page = document.activeElement!
  const lines = [...page.querySelectorAll('p, h2, li > span')]
  const rowsOf = (line: Element) => {
    // Each entry is a caret position before a letter, with its left edge. A position where a line
    // wraps therefore belongs to the lower row.
    const rows: { letter: number; left: number }[][] = []
    const texts = document.createTreeWalker(line, NodeFilter.SHOW_TEXT)
    const range = new Range()
    let [letter, end] = [0, Number.POSITIVE_INFINITY]
    for (let text = texts.nextNode(); text; text = texts.nextNode()) {
      for (let at = 0; at < (text.textContent?.length ?? 0); at++) {
        range.setStart(text, at)
        range.setEnd(text, at + 1)
        const { left, right } = range.getBoundingClientRect()
        // A letter that starts left of where the last one ended has wrapped; the 1 px allows for
        // rounding. The infinite first end makes the first letter open a row.
        if (left < end - 1) rows.push([])
        rows.at(-1)?.push({ letter: letter++, left })
        end = right
      }
    }
    if (letter === 0) rows.push([])
    // The position after the last letter counts too. An empty line thus gets one row with the
    // single letter 0.
    rows.at(-1)?.push({ letter, left: end })
    return rows
  }
  const ownRow = rowsOf(lines[ownLine]!).find(row => row.some(each => each.letter === ownLetter))!
  const own = ownRow.findIndex(({ letter }) => letter === ownLetter)
  // At the start of a row the column is infinitely far left. Every distance below is then
  // infinite, and indexOf takes the first letter of each row.
  const column = own > 0 ? ownRow[own]!.left : Number.NEGATIVE_INFINITY

  const cell = lines[ownLine]!.closest('td')
  const blocks = 'hr, figure, table, .note-code-block'
  // Only outermost parts count: in the page, a table is one block and its paragraphs are left out;
  // from within a cell, just that cell's own parts remain.
  const parts = [...(cell ?? page).querySelectorAll(`p, h2, li > span, ${blocks}`)].filter(
    part => part.parentElement?.closest(blocks) === (cell?.closest('table') ?? null),
  )
  // A missing neighbour is no line either, so the top and bottom of the page or cell are treated
  // like a block.
  const isLine = (part?: Element) => part !== undefined && lines.includes(part)
  const places = parts.flatMap((part, at): Place[] => {
    if (!isLine(part)) return []
    const rows = rowsOf(part)
    const end = rows.at(-1)!.at(-1)!.letter
    const letters = rows.map(row => {
      const away = row.map(({ left }) => Math.abs(left - column))
      return row[away.indexOf(Math.min(...away))]!.letter
    })
    const way = lines.indexOf(part) - ownLine
    // Over a block one comes to the near end of the line.
    if (way > 0 && !isLine(parts[at - 1])) letters[0] = 0
    // Coming up over a block, the line's end replaces the stop in its last row. From the start of
    // a row it is added instead, so that rows starting at 0 and 30 in a line of 42 letters give 0,
    // 30, 42.
    if (way < 0 && !isLine(parts[at + 1])) letters.splice(own > 0 ? -1 : letters.length, 1, end)
    // The own line gets both of its ends: 9 letters between two blocks, with the caret at 4, give
    // 0, 4, 9. The Set below drops stops that coincide.
    if (way <= 0 && !isLine(parts[at - 1])) letters.unshift(0)
    if (way >= 0 && !isLine(parts[at + 1])) letters.push(end)
    return [...new Set(letters)].map(letter => [lines.indexOf(part), letter])
  })
  if (!cell) return places
  // Once all of its text is selected, cells are.
  const rows = [...cell.closest('table')!.rows]
  const above = rows.findIndex(row => row.contains(cell))
  // The first step out of the cell selects two, its own and the next. From the middle one of three
  // rows there is one such stop on either side, from the top row 2 and 3 below.
  const cells = (count: number) => Array.from({ length: count }, (_, at): Place => [at + 2])
  return [...cells(above).reverse(), ...places, ...cells(rows.length - above - 1)]
}

for (let seed = firstSeed; seed <= lastSeed; seed++) {
  test(`each press selects one row or block, and the opposite one gives it back, on walk ${seed}`, async ({
    app: { page },
  }) => {
    await leaveWelcome(page)
    const random = new Random(seed)
    await page.evaluate(html => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/html', html)
      const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
      document.activeElement?.dispatchEvent(paste)
    }, anyPage(random))
    await expect(page.getByText(/^Сохранено/)).toBeVisible()

    for (let start = 0; start < STARTS; start++) {
      await page.evaluate(setCaret, random.share())
      if (random.oneIn(3)) await page.keyboard.press('Home')
      const { anchor, head } = await page.evaluate(selectedPlaces)
      const ways = await page.evaluate(waysFrom, head)
      let at = ways.findIndex(place => String(place) === String(head))
      const way = random.pick([-1, 1])
      const done = [`from ${head}`]
      for (let press = 0; press < PRESSES; press++) {
        // Mostly on, sometimes back.
        const dir = random.oneIn(3) ? -way : way
        await page.keyboard.press(dir > 0 ? 'Shift+ArrowDown' : 'Shift+ArrowUp')
        // At either end of the list a further press is expected to change nothing.
        at = Math.min(Math.max(at + dir, 0), ways.length - 1)
        done.push(dir > 0 ? 'down' : 'up')
        // A place of one number means cells, where both ends read the same. Among letters the
        // anchor has to stay where the walk began.
        const wanted = { anchor: ways[at]!.length > 1 ? anchor : ways[at], head: ways[at] }
        expect(await page.evaluate(selectedPlaces), done.join(' ')).toEqual(wanted)
      }
    }
  })
}
