/*
 * Plays the user of a table: it pastes one in, works on it with mouse and keyboard, and compares
 * what is seen before and after. see reads the page once it is at rest, and the other methods
 * choose cells and points from such a sight. take frames each action: it reads the sight, lets the
 * action run and answer what is wanted, reads again and passes the three to judge. Choices come
 * from one seeded Random and texts from one counter, so the order of calls is part of what makes a
 * walk repeatable.
 */
import type { Page } from '@playwright/test'
import { Random } from '../sync/random'
import { expect, test } from './app'
import { compose } from './input-method'
import {
  besideSelected,
  type Cell,
  type Commands,
  compare,
  LOOKS,
  meantBy,
  type Point,
  readSight,
  type Sight,
  selectedIn,
  sumsOf,
  tell,
  unless,
  type Wanted,
} from './table-model'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// Whoever works in a table, and judges by what he sees.
export class TableWalker {
  /**
   * Shared by the table, the lines around it and whatever is typed later; it never goes back, so a
   * number is not given out twice in a walk.
   */
  private count = 0
  // For whoever reads of a fault.
  readonly done: string[] = []
  /**
   * An additional draw anywhere shifts the choices after it, so a known seed then leads to a
   * different walk.
   */
  readonly random: Random
  // With merged cells, and rows that are too short. The others have all the tools.
  readonly isUneven: boolean

  constructor(
    readonly page: Page,
    readonly seed: number,
  ) {
    this.random = new Random(seed)
    // Odd seeds get the uneven table, even ones the table with tools.
    this.isUneven = seed % 2 === 1
  }

  value(): string {
    // The closing x keeps one value from being found inside another: w1x is not part of w12x, as
    // w1 would be.
    return `w${this.count++}x`
  }

  async begin(): Promise<void> {
    const around = [this.value(), this.value()].map(text => `<p>${text}</p>`)
    // The table serves as the separator of the join and so lands between the two paragraphs. These
    // take w0x and w1x, and the table counts on from w2x.
    const html = around.join(this.isUneven ? this.unevenTable() : this.tableWithTools())
    await this.paste('text/html', html)
    await expect(this.page.locator('.tableWrapper th').first()).toBeVisible()
  }

  async paste(...copied: [type: string, text: string]): Promise<void> {
    // The event goes to whatever has the focus, so the editor must have it. An event made by
    // script brings no insertion by the browser; the page's own handler has to do it.
    await this.page.evaluate(([type, text]) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData(type, text)
      const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
      document.activeElement?.dispatchEvent(paste)
    }, copied)
  }

  private unevenTable(): string {
    const { random } = this
    // Three or four columns and three to five rows, the head included.
    const [width, height] = [3 + random.below(2), 3 + random.below(3)]
    const rows = Array.from({ length: height }, (_, row) => {
      // Now and then a row, possibly the head, is one cell short.
      const length = width - Number(random.oneIn(6))
      const cells = Array.from({ length }, () => {
        // Drawn for the head as well, though only cells below it carry the span.
        const span = random.oneIn(12) ? random.pick([' colspan="2"', ' rowspan="2"']) : ''
        return row === 0 ? `<th>${this.value()}</th>` : `<td${span}>${this.value()}</td>`
      })
      return `<tr>${cells.join('')}</tr>`
    })
    const tools = random.oneIn(2) ? ' data-table-filter="true"' : ''
    return `<table${tools}>${rows.join('')}</table>`
  }

  // Below a callout, and some in a column of the page. The head of a long one stays on top.
  private tableWithTools(): string {
    const { random } = this
    // Cells are left open, as HTML closes them at the next one. The third column holds plain
    // numbers for the sum: seven rows run from 1000 to 1006 and make 7021.
    const rows = Array.from({ length: random.pick([7, 24]) }, (_, row) => {
      const state = random.pick(['да', 'нет'])
      return `<tr><td>${this.value()}<td>${state} ${this.value()}<td>${1000 + row}</tr>`
    })
    const filters = random.pick(['["","да"]', '["","!да"]', '[""]'])
    const numbers = !random.oneIn(3)
    // The lists are JSON with double quotes inside, so their attributes stand in single ones.
    const table = `<table data-table-filter="true" data-note-filters='${filters}' data-row-numbers="${numbers}"
      data-table-summary="true" data-note-aggs='["none","none","sum"]'>
      <tr><th>${this.value()}<th>${this.value()}<th>${this.value()}</tr>${rows.join('')}</table>`
    const column = (html: string) => `<div class="note-layout-col">${html}</div>`
    const columns = column(table) + column(`<p>${this.value()}</p>`)
    const layout = `<div class="note-layout"><div class="note-layout-row">${columns}</div></div>`
    return `<div class="note-callout"><p>${this.value()}</p></div>${random.oneIn(3) ? layout : table}`
  }

  // Once nothing moves any more.
  async see(): Promise<Sight> {
    // No sight turns into an empty string, so at least two readings are made, and the loop ends
    // when two in a row are equal.
    let before = ''
    for (;;) {
      const sight = await this.page.evaluate(readSight, LOOKS)
      const now = JSON.stringify(sight)
      if (now === before) return sight
      before = now
    }
  }

  anyCell({ rows }: Sight): Cell {
    // A cell without points offers nowhere to click, and pointOf relies on getting one that has
    // some.
    return this.random.pick(rows.flat().filter(({ points }) => points.length > 0))
  }

  pointOf({ points }: Cell): Point {
    return this.random.pick(points)
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key)
  }

  async click({ x, y }: Point, options: Parameters<Page['mouse']['click']>[2] = {}): Promise<void> {
    await this.page.mouse.click(x, y, options)
  }

  async clickAny(): Promise<Cell> {
    // Looks afresh, since an earlier click or key may have moved the cells.
    const cell = this.anyCell(await this.see())
    await this.click(this.pointOf(cell))
    return cell
  }

  async clickWithShift(): Promise<Cell> {
    // Shift stays down for the mouse click too and has to be released, or it would alter the keys
    // that follow.
    await this.page.keyboard.down('Shift')
    const cell = await this.clickAny()
    await this.page.keyboard.up('Shift')
    return cell
  }

  // One of several, by its place among them, if any is to be seen.
  anyOf(buttons: Sight['numbers']): { at: number; point: Point } | undefined {
    // The index is noted before gaps are dropped, so at still names the row or column: with the
    // first button missing, the second keeps 1.
    const shown = buttons.flatMap((point, at) => (point ? { at, point } : []))
    return shown.length > 0 ? this.random.pick(shown) : undefined
  }

  // Rows that stood there only as long as they were selected go meanwhile, and the hand follows.
  async drag(from: Point, findEnd: (sight: Sight) => Point): Promise<void> {
    const { mouse } = this.page
    await mouse.move(from.x, from.y)
    await mouse.down()
    // The end is looked up twice: six small moves lead to where it is at first, then one more to
    // where it stands after the page has shifted under the drag.
    for (const steps of [6, 1]) {
      const { x, y } = findEnd(await this.see())
      await mouse.move(x, y, { steps })
    }
    await this.see()
    await mouse.up()
  }

  async dragToAnyCell(from: Point): Promise<Cell | undefined> {
    let to: Cell | undefined
    await this.drag(from, sight => {
      // On the second look the same row and column is kept if it can still be reached; otherwise
      // another cell is drawn. The answer is the cell last aimed at.
      const same = to && sight.rows[to.row]?.[to.column]
      to = same?.points[0] ? same : this.anyCell(sight)
      return to.points[0] ?? from
    })
    return to
  }

  async type(sight: Sight, isComposed = false): Promise<Wanted> {
    const value = this.value()
    if (isComposed) await compose(this.page, 'n', 'に', value)
    else await this.page.keyboard.type(value)
    const now = await this.see()
    // Wherever the text went, it must be visible somewhere afterwards.
    expect(tell(now), this.tell(sight)).toContain(value)
    if (sight.selected !== 'cells') return besideSelected(sight)
    // Which of the selected cells takes the text is read from the page: the one that now starts
    // with the value may differ, and the others are held to the old sight.
    const isWritten = ({ row, column }: Cell) => now.rows[row]?.[column]?.text.startsWith(value)
    const wanted = unless(sight, cell => (cell.isSelected && isWritten(cell) ? null : undefined))
    return { ...wanted, isWritten: true }
  }

  // From the menu of the right mouse button. There may be none, or one that doesn't offer it.
  async choose(point: Point, name: string): Promise<boolean> {
    this.done.push(name)
    // Begun before the click so as not to miss the message. It also resolves after ten seconds, so
    // a place without a menu is no failure.
    const answer = this.page.evaluate(
      () =>
        new Promise<void>(resolve => {
          window.api.on('editor:context-menu', () => resolve())
          setTimeout(resolve, 10_000)
        }),
    )
    await this.click(point, { button: 'right' })
    await answer
    // isVisible answers at once without waiting, so the page has to be at rest before it is asked.
    await this.see()
    const menu = this.page.getByRole('menu', { name: 'Контекстное меню редактора' })
    const item = menu.getByRole('menuitem', { name, exact: true })
    const isOffered = await item.isVisible()
    if (isOffered) await item.click()
    else if (await menu.isVisible()) await this.press('Escape')
    await expect(menu).toBeHidden()
    return isOffered
  }

  async chooseAny(
    point: Point | undefined,
    commands: Commands,
    sight: Sight,
    pressed: readonly Cell[] = [],
  ): Promise<Wanted> {
    const name = this.random.pick(Object.keys(commands))
    const isDone = point !== undefined && (await this.choose(point, name))
    // A command not offered, or one that answers nothing, falls back to a table without changes.
    return (isDone && commands[name]?.(sight, meantBy(sight, pressed), pressed)) || unless(sight)
  }

  async take(name: string, act: (sight: Sight) => Promise<Wanted>): Promise<void> {
    await test.step(name, async () => {
      const before = await this.see()
      this.done.push(name)
      // Arguments are evaluated in order, so the second sight is taken only after the action has
      // ended.
      this.judge(before, await act(before), await this.see())
    })
  }

  private judge(before: Sight, wanted: Wanted, now: Sight): void {
    // If the selection covered as many cells as were shown, the table itself may vanish, and
    // nothing is left to compare.
    const shown = before.rows.flat().filter(({ isShown }) => isShown)
    // With its hidden rows.
    const isWholeGone = now.rows.length === 0 && selectedIn(before).length === shown.length
    if (isWholeGone) return
    const { there, meant, selected, meantSelected } = compare(before, now, wanted)
    expect(there, this.tell(before)).toEqual(meant)
    // In uneven tables only the content is judged, not which cells are selected.
    if (!this.isUneven) expect(selected, this.tell(before)).toEqual(meantSelected)
    expect(now.totals, `totals, ${this.tell(now)}`).toEqual(sumsOf(now))
  }

  // Who has emptied half of it, or has no head any more, takes that back.
  async refill(): Promise<void> {
    for (;;) {
      const { rows, hasHead } = await this.see()
      const cells = rows.flat().filter(({ points }) => points.length > 0)
      const filled = cells.filter(({ text }) => text !== '')
      // Of 12 cells in reach at least 7 must hold text; until then one more step is undone and the
      // page read again.
      if (hasHead && filled.length > cells.length / 2) return
      await this.press('Control+KeyZ')
    }
  }

  tell(before?: Sight): string {
    // Only the last six names are told, but the seed is enough to repeat the walk.
    const steps = `walk ${this.seed}, step ${this.done.length}: ${this.done.slice(-6).join(' > ')}`
    return before ? `${steps}\nbefore it one saw\n${tell(before)}\n` : steps
  }
}
