import type { Locator, Page } from '@playwright/test'
import { Random } from '../sync/random'
import { expect, leaveWelcome, test } from './app'

// Somebody works in a table by keys and mouse, as the browser takes them. After each step every value
// stands in its row and column, and undo leads back to where it began.
//   npm run typing -- 17       repeats a walk
//   npm run typing -- 1-100    a hundred of them
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '2')
  .split('-')
  .map(Number)

// Few enough for all of them to be undone.
const STEPS = 40

// Of each value, "w7x", its row and column.
type Places = Record<string, string>

interface Table {
  places: Places
  // What the next key may take: all in cells that are selected, or have the caret.
  spared: string[]
}

const ARROWS = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']

class TableWalk {
  private count = 0

  constructor(
    private readonly page: Page,
    readonly random: Random,
  ) {}

  value(): string {
    return `w${this.count++}x`
  }

  // With merged cells, and rows that are too short.
  async begin(): Promise<void> {
    const { random } = this
    const [width, height] = [3 + random.below(2), 3 + random.below(3)]
    const rows = Array.from({ length: height }, (_, row) => {
      const length = width - Number(random.oneIn(6))
      const cells = Array.from({ length }, () => {
        const span = random.oneIn(12) ? random.pick([' colspan="2"', ' rowspan="2"']) : ''
        return row === 0 ? `<th>${this.value()}</th>` : `<td${span}>${this.value()}</td>`
      })
      return `<tr>${cells.join('')}</tr>`
    })
    const tools = random.oneIn(2) ? ' data-table-filter="true"' : ''
    const html = `<p>${this.value()}</p><table${tools}>${rows.join('')}</table><p>${this.value()}</p>`
    await this.page.evaluate(text => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/html', text)
      const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
      document.activeElement?.dispatchEvent(paste)
    }, html)
    await expect(this.cells().first()).toBeVisible()
  }

  cells(): Locator {
    return this.page.locator('.tableWrapper > table > tbody > tr:visible > :is(td, th)')
  }

  async anyCell(): Promise<Locator> {
    const cells = this.cells()
    return cells.nth(this.random.below(await cells.count()))
  }

  // In a header beside its button.
  async placeIn(cell: Locator): Promise<{ x: number; y: number }> {
    const { width, height } = (await cell.boundingBox()) ?? { width: 0, height: 0 }
    const isHead = await cell.evaluate(element => element.tagName === 'TH')
    return { x: width / 2, y: isHead ? height - 3 : height / 2 }
  }

  async click(...modifiers: 'Shift'[]): Promise<Locator> {
    const cell = await this.anyCell()
    await cell.click({ modifiers, position: await this.placeIn(cell) })
    return cell
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key)
  }

  async type(): Promise<void> {
    await this.page.keyboard.type(this.value())
  }

  async takeBackTable(): Promise<void> {
    for (let times = 0; times < 5 && (await this.cells().count()) === 0; times++) {
      await this.press('Control+KeyZ')
    }
    await expect(this.cells().first()).toBeVisible()
  }

  read(): Promise<Table> {
    return this.page.evaluate(readTable)
  }

  text(): Promise<string> {
    return this.page.locator('.ProseMirror').evaluate(editor => {
      const copy = editor.cloneNode(true) as Element
      for (const tool of copy.querySelectorAll('tfoot, button, .note-table-sticky-head')) {
        tool.remove()
      }
      return [...copy.querySelectorAll('tr, p')].map(line => line.textContent).join('\n')
    })
  }
}

// In the browser.
function readTable(): Table {
  const valuesIn = (element: Element) => element.textContent?.match(/w\d+x/g) ?? []
  const places: Places = {}
  const free: number[] = []
  const rows = document.querySelectorAll<HTMLTableRowElement>('.tableWrapper > table > tbody > tr')
  for (const [row, line] of [...rows].entries()) {
    let column = 0
    for (const cell of line.cells) {
      while ((free[column] ?? 0) > row) column += 1
      for (const value of valuesIn(cell)) places[value] = `${row}:${column}`
      for (let left = cell.colSpan; left > 0; left--) free[column++] = row + cell.rowSpan
    }
  }
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  const spared = [...document.querySelectorAll('.tableWrapper :is(td, th)')].filter(
    cell => cell.matches('.selectedCell') || range?.intersectsNode(cell),
  )
  return { places, spared: spared.flatMap(valuesIn) }
}

function placeOfCaret(pressed: Element): string {
  const { focusNode = null, focusOffset } = getSelection() ?? {}
  if (pressed.contains(focusNode)) return 'in the pressed cell'
  const place = focusNode instanceof Element ? focusNode : focusNode?.parentElement
  return `at ${focusOffset} of ${place?.outerHTML}, and not in ${pressed.outerHTML}`
}

const selections: Record<string, (walk: TableWalk) => Promise<unknown>> = {
  'a caret': async walk => {
    const cell = await walk.click()
    await expect.poll(() => cell.evaluate(placeOfCaret)).toBe('in the pressed cell')
  },
  'cells by Shift': async walk => {
    await walk.click()
    await walk.click('Shift')
  },
  'cells by the mouse': async walk => {
    const [from, to] = [await walk.anyCell(), await walk.anyCell()]
    const [sourcePosition, targetPosition] = [await walk.placeIn(from), await walk.placeIn(to)]
    await from.dragTo(to, { sourcePosition, targetPosition })
  },
  'keys with Shift': async walk => {
    await walk.click()
    await walk.press(walk.random.pick(['Home', 'End']))
    for (let times = 1 + walk.random.below(3); times > 0; times--) {
      const word = walk.random.pick(['', 'Control+'])
      const key = walk.random.pick([...ARROWS, ...ARROWS, 'PageUp', 'PageDown', 'Home', 'End'])
      await walk.press(`${key.startsWith('Page') ? '' : word}Shift+${key}`)
    }
  },
  'the next cell': async walk => {
    await walk.click()
    await walk.press(walk.random.pick(['Tab', 'Shift+Tab', ...ARROWS]))
  },
  'from the text into the table': async walk => {
    await walk.press('Control+Home')
    await walk.click('Shift')
  },
  'all around the caret': async walk => {
    await walk.click()
    for (let times = 1 + walk.random.below(2); times > 0; times--) await walk.press('Control+KeyA')
  },
}

const keys = ['Backspace', 'Delete', 'Control+Backspace', 'Control+Delete', 'Enter', 'Shift+Enter']
const steps: Record<string, (walk: TableWalk) => Promise<unknown>> = {
  type: walk => walk.type(),
  'type again': walk => walk.type(),
  cut: walk => walk.press('Control+KeyX'),
}
for (const key of keys) steps[key] = walk => walk.press(key)

for (let seed = firstSeed; seed <= lastSeed; seed++) {
  test(`values stay in their row and column on walk ${seed}`, async ({ app }) => {
    const { page } = app
    await leaveWelcome(page)
    const walk = new TableWalk(page, new Random(seed))
    await walk.begin()
    const start = await walk.text()
    for (let step = 0; step < STEPS; step++) {
      const [how, what] = [selections, steps].map(each => walk.random.pick(Object.keys(each)))
      await test.step(`${how}, ${what}`, async () => {
        await selections[how ?? '']?.(walk)
        const before = await walk.read()
        await steps[what ?? '']?.(walk)
        const { places } = await walk.read()
        // It was selected as a whole.
        if (Object.keys(places).length === 0) await walk.takeBackTable()
        else {
          const spared = new Set(before.spared)
          const left = Object.entries(before.places).filter(
            ([value]) => value in places || !spared.has(value),
          )
          const now = Object.fromEntries(left.map(([value]) => [value, places[value]]))
          expect(now).toEqual(Object.fromEntries(left))
        }
      })
    }
    // It may have ended with an undo.
    for (let times = 0; times < 5; times++) await walk.press('Control+KeyY')
    const end = await walk.text()
    for (let times = 0; times < 2 * STEPS; times++) await walk.press('Control+KeyZ')
    // The first step put the table there.
    await walk.press('Control+KeyY')
    expect(await walk.text()).toBe(start)
    for (let times = 0; times < 2 * STEPS; times++) await walk.press('Control+KeyY')
    expect(await walk.text()).toBe(end)
  })
}
