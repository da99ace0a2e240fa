/*
 * Drives seeded random walks through a table in the editor and holds each outcome against what was
 * foretold. A walk has TableWalker paste a table, then takes turns between one or two entries of
 * selections and one step. An entry gets the sight from before it and acts on the page; its answer
 * becomes what take compares with the page afterwards. Uneven tables draw from steps, the others
 * from stepsWithTools, which copies steps when it is built and so has to come after the loops that
 * fill it. At the end the whole history is undone and redone, and the texts at both ends must come
 * back.
 */
import { expect, leaveWelcome, test } from './app'
import {
  besideSelected,
  columnCommands,
  type Ends,
  emptied,
  endsOf,
  rowCommands,
  type Sight,
  selectedIn,
  textsOf,
  unless,
  type Wanted,
  withLook,
} from './table-model'
import { TableWalker } from './table-walker'

// Somebody works in a table by keys and mouse, as the browser takes them. After each step exactly that
// has changed which he saw and meant, and undo leads back to where it began.
//   npm run typing -- 17       repeats a walk
//   npm run typing -- 1-100    a hundred of them
const seeds = process.env.TYPING_SEEDS
/**
 * A single number leaves lastSeed to its default, so "17" runs from 17 to 17, while "1-100" gives
 * both ends. Unset, it runs walks 1 and 2, one odd and one even, hence one uneven table and one
 * with tools.
 */
const [firstSeed = 1, lastSeed = firstSeed] = (seeds ?? '1-2').split('-').map(Number)

// Few enough for all of them to be undone.
const STEPS = seeds ? 40 : 15

const ARROWS = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']

// Each answers from where to where cells are to be selected then, if that is sure.
const selections: Record<string, (walk: TableWalker, sight: Sight) => Promise<Ends | undefined>> = {
  'a caret': async walk => {
    // A caret has both its ends in the same cell.
    const cell = await walk.clickAny()
    return [cell, cell]
  },
  'cells by Shift': async walk => [await walk.clickAny(), await walk.clickWithShift()],
  'cells by the mouse': async (walk, sight) => {
    // The start is drawn from the sight given, but the end from what is seen while dragging. If
    // the pointer comes back to the cell it left, no range of cells is foretold, and the answer
    // stays open.
    const from = walk.anyCell(sight)
    const to = await walk.dragToAnyCell(walk.pointOf(from))
    const isOne = from.row === to?.row && from.column === to.column
    return to && !isOne ? [from, to] : undefined
  },
  'a row by the strip': async (walk, sight) => {
    // The place of a button in the strip is also the index of its row in sight.rows. With no
    // button to be seen nothing is clicked and no ends are claimed.
    const row = walk.anyOf(sight.rowStrip)
    if (row) await walk.click(row.point)
    return row && endsOf(sight.rows[row.at])
  },
  'a row by its number': async (walk, sight) => {
    const row = walk.anyOf(sight.numbers)
    if (row) await walk.click(row.point)
    return row && endsOf(sight.rows[row.at])
  },
  'a column by the strip': async (walk, sight) => {
    // A column is gathered from the rows one by one; a row too short to have a cell there adds
    // nothing.
    const column = walk.anyOf(sight.columnStrip)
    if (column) await walk.click(column.point)
    return column && endsOf(sight.rows.flatMap(row => row[column.at] ?? []))
  },
  'keys with Shift': async walk => {
    await walk.clickAny()
    await walk.press(walk.random.pick(['Home', 'End']))
    for (let times = 1 + walk.random.below(3); times > 0; times--) {
      const word = walk.random.pick(['', 'Control+'])
      // The arrows stand in the list twice, so they are 8 of its 12 entries and moves by one key
      // outnumber the jumps.
      const key = walk.random.pick([...ARROWS, ...ARROWS, 'PageUp', 'PageDown', 'Home', 'End'])
      // Page keys go without Control whatever word was drawn: PageDown becomes Shift+PageDown,
      // while ArrowUp may become Control+Shift+ArrowUp.
      await walk.press(`${key.startsWith('Page') ? '' : word}Shift+${key}`)
    }
  },
  'the next cell': async walk => {
    await walk.clickAny()
    await walk.press(walk.random.pick(['Tab', 'Shift+Tab', ...ARROWS]))
  },
  'all around the caret': async walk => {
    await walk.clickAny()
    for (let times = 1 + walk.random.below(2); times > 0; times--) await walk.press('Control+KeyA')
  },
  'from the text into the table': async walk => {
    await walk.press('Control+Home')
    await walk.clickWithShift()
  },
  'from the text into the table by the mouse': async (walk, sight) => {
    // Selected text would be dragged away, as it should.
    const isFree = sight.selected === 'caret' || sight.selected === 'cells'
    // With a caret or selected cells any line around will do as a start. Otherwise only lines
    // outside the selection are left, and if there is none, no drag takes place.
    const lines = sight.around.filter(({ isSelected }) => isFree || !isSelected)
    const [line] = lines.flatMap(({ points }) => points)
    if (line) await walk.dragToAnyCell(line)
  },
  'two or three presses': async (walk, sight) => {
    const clickCount = walk.random.pick([2, 3])
    await walk.click(walk.pointOf(walk.anyCell(sight)), { clickCount })
  },
  'what the search finds': async (walk, sight) => {
    // An empty cell yields an empty word; then w is searched for, the letter with which value()
    // begins its texts.
    const [word] = walk.anyCell(sight).text.split(/\s/)
    await walk.press('Control+KeyF')
    await expect(walk.page.getByRole('textbox', { name: 'Найти в заметке' })).toBeFocused()
    await walk.press('Control+KeyA')
    await walk.page.keyboard.type(word || 'w')
    await walk.press('Enter', 'Escape')
  },
  // Where the head of a long table stays on top.
  'the end of the page': async walk => {
    await walk.press('Control+End')
  },
}

/**
 * Unlike a selection, which answers only its ends, a step answers the whole table as it is to be
 * afterwards.
 */
type Steps = Record<string, (walk: TableWalker, sight: Sight) => Promise<Wanted>>

// Each answers what is to stand there then.
const steps: Steps = {
  type: (walk, sight) => walk.type(sight),
  compose: (walk, sight) => walk.type(sight, true),
}
for (const key of ['Control+KeyX', 'Backspace', 'Delete', 'Control+Backspace', 'Control+Delete']) {
  // emptied gets the sight from before the key, since afterwards the selection it has to go by may
  // be gone.
  steps[key] = async (walk, sight) => {
    await walk.press(key)
    return emptied(sight)
  }
}
for (const key of ['Enter', 'Shift+Enter']) {
  steps[key] = async (walk, sight) => {
    await walk.press(key)
    return besideSelected(sight)
  }
}

// Only where all rows are equally long.
const stepsWithTools: Steps = {
  ...steps,
  'cut and paste': async (walk, sight) => {
    // Without selected cells or text neither key is pressed. Otherwise what was cut is to come
    // back in its place, so the answer starts from the old sight.
    const isSelected = sight.selected === 'cells' || sight.selected === 'text'
    if (isSelected) await walk.press('Control+KeyX', 'Control+KeyV')
    return { ...unless(sight), isWritten: true }
  },
  'paste a column of text': async (walk, sight) => {
    // The paste runs down from the first selected cell. Cells of its column in hidden rows are
    // left out, so the three texts are meant for the next three shown ones. Without a selection
    // the column index is -1, nothing is gathered, and the step ends before pasting.
    const [first] = selectedIn(sight)
    const column = sight.rows.slice(first?.row).flatMap(row => row[first?.column ?? -1] ?? [])
    const shown = column.filter(({ isShown }) => isShown)
    const texts = [walk.value(), '', walk.value()]
    if (sight.selected !== 'cells' || shown.length < texts.length) return unless(sight)
    await walk.paste('text/plain', texts.join('\n'))
    // For a cell outside shown indexOf gives -1, and texts[-1] is undefined, which asks for no
    // change. The first three shown cells get a value, an empty text and another value.
    return unless(sight, cell => texts[shown.indexOf(cell)])
  },
  copy: async (walk, sight) => {
    // The handle refers to the array inside the page, which is still empty here. The listener
    // fills it during the copy, so it has to be there before the keys are pressed, and jsonValue
    // may only be read after them.
    const copied = await walk.page.evaluateHandle(() => {
      const texts: string[] = []
      const read = ({ clipboardData }: ClipboardEvent) =>
        texts.push(clipboardData?.getData('text/plain') ?? '')
      // Listening on the window lets handlers further in put their data on the clipboard first.
      addEventListener('copy', read, { once: true })
      return texts
    })
    await walk.press('Control+KeyC')
    // Takes the single values out of the copied text, w12x as well as v12x, since a replacement
    // may have swapped the letter. Without a match there is null, hence the empty list.
    const values = (await copied.jsonValue()).join().match(/[vw]\d+x/g) ?? []
    const hidden = sight.rows.flat().filter(({ isShown }) => !isShown)
    const wrong = values.filter(value => hidden.some(({ text }) => text.includes(value)))
    expect(wrong, `copied, ${walk.tell(sight)}`).toEqual([])
    return unless(sight)
  },
  'replace everywhere': async (walk, sight) => {
    // Only the letter changes, so w7x becomes v7x and keeps its number, and values stay distinct.
    const [old, next] = walk.random.oneIn(2) ? ['w', 'v'] : ['v', 'w']
    await walk.press('Control+KeyH')
    const fields = { 'Найти в заметке': old, 'Заменить на': next }
    for (const [name, text] of Object.entries(fields)) {
      await walk.page.getByRole('textbox', { name }).click()
      await walk.press('Control+KeyA')
      await walk.page.keyboard.type(text)
    }
    // It has led to a place that may have been hidden.
    const seen = await walk.see()
    await walk.page.getByRole('button', { name: 'Заменить все' }).click()
    await walk.press('Escape')
    const replaced = ({ text }: { text: string }) => text.replaceAll(old, next)
    // Hidden cells answer undefined and so have to keep their text; the lines around the table are
    // replaced too.
    const wanted = unless(seen, cell => (cell.isShown ? replaced(cell) : undefined))
    return { ...wanted, around: sight.around.map(replaced) }
  },
  'filter a column': async (walk, sight) => {
    const filter = walk.anyOf(sight.filters)
    if (!filter) return unless(sight)
    await walk.click(filter.point)
    await expect(walk.page.getByRole('textbox', { name: 'Значение фильтра' })).toBeFocused()
    await walk.press('Control+KeyA')
    await walk.page.keyboard.type(walk.random.pick(['да', 'нет', '1']))
    const { rows } = await walk.see()
    // Counts rows whose first cell is shown, the head among them. Fewer than four and the filter
    // is reset, so that later steps find enough rows to work in.
    const isTooMuch = rows.filter(([cell]) => cell?.isShown).length < 4
    if (isTooMuch) await walk.page.getByRole('button', { name: 'Сбросить' }).click()
    await walk.press('Escape')
    // A filter hides rows but must not alter a text, so the old content is still what is wanted.
    return unless(sight)
  },
  'move a row by its number': async (walk, sight) => {
    const row = walk.anyOf(sight.numbers)
    if (!row) return unless(sight)
    // The second draw may hit the same row, which then goes back to its own place.
    const { at: to, point } = walk.anyOf(sight.numbers) ?? row
    // Above it.
    await walk.drag(row.point, () => ({ x: point.x, y: point.y - 8 }))
    const { rows, ...wanted } = unless(sight)
    // Taking the row out moves those below it up by one, hence to - 1 on the way down. Of rows 0
    // to 4, moving 1 above 3 leaves 0 2 3 4, and inserting at 2 gives 0 2 1 3 4. Moving 3 above 1
    // needs no shift and gives 0 3 1 2 4.
    const others = rows.toSpliced(row.at, 1)
    const moved = others.toSpliced(to > row.at ? to - 1 : to, 0, ...rows.slice(row.at, row.at + 1))
    return { ...wanted, rows: moved }
  },
  'type into the head on top': async (walk, sight) => {
    const head = walk.anyOf(sight.headOnTop)
    if (!head) return unless(sight)
    await walk.click(head.point)
    // The answer of type is dropped: it goes by the selection in sight, from before the click on
    // the head. Instead just the cell of row 0 in that column is free to differ.
    await walk.type(sight)
    return unless(sight, ({ row, column }) => (row === 0 && column === head.at ? null : undefined))
  },
  'menu of a cell': (walk, sight) => {
    const cell = walk.anyCell(sight)
    const commands = { ...rowCommands, ...columnCommands }
    return walk.chooseAny(walk.pointOf(cell), commands, sight, [cell])
  },
  'menu of a button in the head': (walk, sight) => {
    const filter = walk.anyOf(sight.filters)
    // The filter button belongs to the head cell of its column, so that cell counts as the one
    // pressed.
    const head = sight.rows[0]?.filter(({ column }) => column === filter?.at)
    return walk.chooseAny(filter?.point, columnCommands, sight, head)
  },
  // It is no part of the table.
  "menu of the callout's sign": async (walk, sight) => {
    // Whatever command is picked, and whether or not the menu offers it, the table has to stay as
    // it was.
    const commands = Object.keys({ ...rowCommands, ...columnCommands })
    if (sight.calloutSign) await walk.choose(sight.calloutSign, walk.random.pick(commands))
    return unless(sight)
  },
}
const rowParts = { 'a row number': 'numbers', 'the strip beside a row': 'rowStrip' } as const
for (const [name, part] of Object.entries(rowParts)) {
  stepsWithTools[`menu of ${name}`] = (walk, sight) => {
    // If no such button is in sight, index -1 finds no row and the point is undefined, so
    // chooseAny opens no menu and expects no change.
    const row = walk.anyOf(sight[part])
    return walk.chooseAny(row?.point, rowCommands, sight, sight.rows[row?.at ?? -1])
  }
}
const columnParts = {
  'the strip above a column': 'columnStrip',
  'the head on top': 'headOnTop',
} as const
for (const [name, part] of Object.entries(columnParts)) {
  stepsWithTools[`menu of ${name}`] = (walk, sight) => {
    const column = walk.anyOf(sight[part])
    const cells = sight.rows.flatMap(row => row[column?.at ?? -1] ?? [])
    return walk.chooseAny(column?.point, columnCommands, sight, cells)
  }
}
const looks = { 'Control+KeyB': 'strong', 'Control+KeyI': 'em', 'Control+Shift+KeyS': 's' } as const
for (const [key, look] of Object.entries(looks)) {
  stepsWithTools[key] = async (walk, sight) => {
    await walk.press(key)
    // Whether the key switched the look on or off is read from the page after the press. A text
    // like "w3x +strong" splits into "w3x" and "strong"; one selected cell with the look is enough
    // for on.
    const isOn = selectedIn(await walk.see()).some(({ text }) => text.split(' +').includes(look))
    return withLook(sight, look, isOn)
  }
}

for (let seed = firstSeed; seed <= lastSeed; seed++) {
  test(`exactly what one saw and meant changes on walk ${seed}`, async ({ app }) => {
    const { page } = app
    await leaveWelcome(page)
    const walk = new TableWalker(page, seed)
    await walk.begin()
    const all = walk.isUneven ? steps : stepsWithTools
    const start = textsOf(await walk.see())
    for (let step = 0; step < STEPS; step++) {
      // One or two selections precede a step, so a selection is also made on top of an earlier
      // one. None of them may change the content, which is why the answer is the old sight with
      // only the ends added.
      for (let times = 1 + walk.random.below(2); times > 0; times--) {
        await walk.refill()
        const how = walk.random.pick(Object.keys(selections))
        await walk.take(how, async sight => {
          const ends = await selections[how]?.(walk, sight)
          return { ...unless(sight), ends }
        })
      }
      const what = walk.random.pick(Object.keys(all))
      await walk.take(what, async sight => (await all[what]?.(walk, sight)) ?? unless(sight))
    }
    // Three presses for each step, 45 for 15 steps, as one step can leave more than one entry in
    // the history.
    const pressOften = (key: string) => walk.press(...Array(3 * STEPS).fill(key))
    // It may have ended with an undo.
    await pressOften('Control+KeyY')
    // Taken only after redoing, so that it shows the far end of the history even if the last step
    // went back in it.
    const end = textsOf(await walk.see())
    await pressOften('Control+KeyZ')
    // The first step put the table there.
    await walk.press('Control+KeyY')
    expect(textsOf(await walk.see()), walk.tell()).toEqual(start)
    await pressOften('Control+KeyY')
    expect(textsOf(await walk.see()), walk.tell()).toEqual(end)
  })
}
