/*
 * Measures the editors of the program: its start, typing, sorting, deleting, undoing and opening
 * of large pages. Most rows go through onPage, which starts a program on a temporary home, makes
 * one item, shows it in a browser and clears everything away at the end. The helpers above it
 * bring the page to a state fit for typing and, where there is a bare editor to compare with, open
 * it with the same text. Typing is judged by the processor time of the page, other rows by the
 * clock or by the longest task.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type CDPSession, chromium, type Page } from '@playwright/test'
import { askRunning, startProgram } from '../program'
import { layRussianKeys } from '../russian-keyboard'
import { ProgramWindow, remove } from '../window'
import { fillStore } from './fill'
import { longestTask } from './frames'
import { compare, type Figure, type Row } from './measure'

declare const window: {
  bare: { open(html: string): number; openCode(text: string): void; focusEnd(): void }
}

/**
 * Thirteen characters; the space at the end keeps the words apart when the text is typed again.
 */
const KEYS = 'слово и дело '

export const editorRows: Row[] = [
  {
    name: 'start to first painted view, with 10,000 items in the store',
    against: 'the same browser with an empty page',
    aim: 1.5,
    async measure() {
      const home = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
      const program = await startProgram(home)
      // The store is filled once and the program ended before the first round, so the rounds
      // measure a start on a store that already exists.
      await fillStore(program, 10_000)
      await program.end()
      try {
        return await compare(
          async () => {
            const window = new ProgramWindow(home)
            const start = Date.now()
            try {
              await window.start()
              // The page sets the mark itself. Time origin plus start time is a moment since the
              // epoch, so it can be set against the start taken here, before the window existed.
              const ready = await window.page.waitForFunction(() => {
                const [mark] = performance.getEntriesByName('ui-ready')
                return mark && performance.timeOrigin + mark.startTime
              })
              return ((await ready.jsonValue()) ?? Number.NaN) - start
            } finally {
              await window.kill()
            }
          },
          async () => {
            // The launch of the browser counts here, as the start of the window does on the other
            // side.
            const start = Date.now()
            const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
            const page = await browser.newPage()
            await page.setContent('<p>Пусто</p>')
            const painted = await page.evaluate(async () => {
              await new Promise(requestAnimationFrame)
              await new Promise(requestAnimationFrame)
              return performance.timeOrigin + performance.now()
            })
            await browser.close()
            return painted - start
          },
          5,
        )
      } finally {
        await remove(home)
      }
    },
  },
  {
    name: 'key press to painted letter, in a page of 200 KB',
    against: 'a bare view of the same document',
    aim: 1.3,
    measure: () =>
      onEditor(pageOf(200), async (page, bare) => {
        // Both cursors go to the end of the same text, so that the letters are added at the same
        // place.
        await page.keyboard.press('Control+End')
        await bare.evaluate(() => window.bare.focusEnd())
        const ours = await workOfTyping(page)
        const theirs = await workOfTyping(bare)
        return compare(ours, theirs)
      }),
  },
  ...[1000, 3000].map(typingInTable),
  {
    name: 'sorting a table of 1,000 rows: the longest that the page is busy at a time',
    against: 'three frames',
    aim: 1,
    // Three frames at 60 a second are 50 ms, the figure given for the other side. Each round
    // presses the button of the third column again.
    measure: () =>
      onEditor(longTable(), page =>
        compare(
          () => longestTask(page, () => page.locator('.note-table-sort').nth(2).click()),
          () => 50,
          9,
        ),
      ),
  },
  {
    name: 'deleting from a table of 1,000 filtered rows to the end of the page',
    against: 'what one waits for without wondering',
    aim: 1,
    measure: () =>
      // Emptied rows don't fit.
      onEditor(`${longTable({ filter: 'Строка' })}<p>Конец</p>`, page =>
        compare(
          async () => {
            await page.locator('td').first().click()
            await page.keyboard.press('Control+Shift+End')
            // Only the deletion is timed. Selecting comes before it, and the undo after it brings
            // the table back for the next round.
            const busyMs = await longestTask(page, () => page.keyboard.press('Delete'))
            await page.keyboard.press('Control+KeyZ')
            return busyMs
          },
          () => 1000,
          3,
        ),
      ),
  },
  {
    name: 'undoing the deletion of a table of 1,000 rows',
    against: 'what one waits for without wondering',
    aim: 1,
    measure: () =>
      onEditor(longTable(), page =>
        compare(
          async () => {
            await page.locator('td').first().click()
            for (let press = 0; press < 3; press++) await page.keyboard.press('Control+KeyA')
            await page.keyboard.press('Delete')
            // The undo is what is measured, and it also puts the table back, so the next round can
            // delete it again.
            return longestTask(page, () => page.keyboard.press('Control+KeyZ'))
          },
          () => 1000,
          3,
        ),
      ),
  },
  {
    name: 'opening a page of 1 MB',
    against: 'parsing and drawing it in a bare view',
    aim: 1.5,
    measure: () =>
      onEditor(pageOf(1000), (page, bare, html) =>
        compare(
          async () => {
            // Closes the page and waits until its view is gone. Otherwise the loop below would
            // find the old view and stop at once.
            await page.keyboard.press('Control+w')
            await page.waitForSelector('.ProseMirror', { state: 'detached' })
            return page.evaluate(async () => {
              const start = performance.now()
              document.dispatchEvent(
                new KeyboardEvent('keydown', {
                  code: 'KeyT',
                  key: 'T',
                  ctrlKey: true,
                  shiftKey: true,
                  bubbles: true,
                }),
              )
              // A last child in the view tells that the document has been drawn. The loop looks
              // again at each frame and doesn't hold the page up meanwhile.
              while (!document.querySelector('.ProseMirror > :last-child')) {
                await new Promise(requestAnimationFrame)
              }
              return performance.now() - start
            })
          },
          () => bare.evaluate(text => window.bare.open(text), html),
          9,
        ),
      ),
  },
  {
    name: 'key press to painted letter, in a text page of 1 MB',
    against: 'a bare code editor with the same text, colours, line numbers and undo',
    aim: 1.3,
    measure: () =>
      onTextPage(jsonOf(1000), async (page, bare) => {
        // To the same line: how long a broken text takes to read depends on the place.
        for (let line = 0; line < 28; line++) {
          for (const each of [page, bare]) await each.keyboard.press('ArrowDown')
        }
        return compare(await workOfTyping(page), await workOfTyping(bare))
      }),
  },
  {
    name: 'key press in a Markdown page of 200 KB, with its preview beside',
    against: 'the same page without the preview',
    aim: 1.2,
    measure: () =>
      onPage({ title: 'a.md', body: markdownOf(200), body_format: 'text' }, async page => {
        await page.waitForSelector('.cm-content')
        await page.keyboard.press('Escape')
        // One function serves both modes, 65 characters a round, so the two differ only by the
        // button pressed before.
        const type = await workOfTyping(page, KEYS.repeat(5))
        const typeIn = (mode: string) => async () => {
          await page.getByRole('button', { name: mode, exact: true }).click()
          // Only the split mode has a preview. Waiting for its second heading keeps the first
          // rendering out of the typing that follows.
          if (mode === 'Сплит')
            await page.frameLocator('iframe').getByText('Раздел 2', { exact: true }).waitFor()
          // The button has taken the focus, so a click into the text is needed before any letter
          // can land there.
          await page.click('.cm-line')
          return type()
        }
        return compare(typeIn('Сплит'), typeIn('Исходник'), 7)
      }),
  },
  {
    name: 'key press to painted letter, in the last of 100 code blocks of a page',
    against: 'a bare code editor with the same text, colours, line numbers and undo',
    aim: 1.5,
    // A hundred blocks of about 2 KB each, against a single bare editor with the text of one
    // block. What the other 99 cost shows as the difference.
    measure: () =>
      onCodeBlocks(100, jsonOf(2), async (page, bare) =>
        compare(await workOfTyping(page), await workOfTyping(bare)),
      ),
  },
]

function typingInTable(rows: number): Row {
  return {
    name: `key press in a table of ${rows.toLocaleString('en')} rows, added up, sorted and filtered`,
    against: 'a bare view of the same table',
    aim: 1.3,
    measure: () =>
      onEditor(longTable({ rows }), async (page, bare) => {
        await page.keyboard.press('Control+End')
        await page.keyboard.press('ArrowUp')
        await bare.evaluate(() => window.bare.focusEnd())
        return compare(await workOfTyping(page), await workOfTyping(bare))
      }),
  }
}

function markdownOf(kilobytes: number): string {
  const text = 'Обычный абзац заметки с **несколькими словами** о том, что было. '.repeat(3)
  const section = (number: number) =>
    `## Раздел ${number}\n\n${text}\n\n- [ ] дело\n- [x] слово\n\n`
  // Sizes are in bytes, and a Cyrillic letter takes two. The heading number 100 serves as a
  // typical length, and Array.from drops the fraction, so the whole comes out near the wished
  // size.
  const count = (kilobytes * 1000) / Buffer.byteLength(section(100))
  return Array.from({ length: count }, (_, number) => section(number + 1)).join('')
}

function jsonOf(kilobytes: number): string {
  const entry = { title: 'Обычная запись', tags: ['один', 'два'], done: false, color: '#0a6170' }
  // An estimate: in the final text each entry also carries its id and deeper indentation. The
  // result is close to the wished size, not exact.
  const size = Buffer.byteLength(JSON.stringify(entry, null, 2)) + 20
  const entries = Array.from({ length: (kilobytes * 1000) / size }, (_, id) => ({ id, ...entry }))
  return JSON.stringify(entries, null, 2)
}

function longTable({ rows: count = 1000, filter = '!нет' } = {}): string {
  // Even columns hold text and odd ones numbers that look shuffled but are the same on each run.
  // Row 1 gives "Строка 1" in the first column and 7919 * 2 % 10,000 = 5838 in the second.
  const cells = (row: number) =>
    Array.from({ length: 8 }, (_, column) =>
      column % 2 === 0 ? `Строка ${row}` : String((row * 7919 * (column + 1)) % 10_000),
    )
  const line = (texts: string[], tag: string) =>
    `<tr>${texts.map(text => `<${tag}><p>${text}</p></${tag}>`).join('')}</tr>`
  // One row fewer than asked for, since the head makes up the count: 1,000 rows are 999 with data
  // and the head.
  const rows = Array.from({ length: count - 1 }, (_, row) => line(cells(row + 1), 'td'))
  const head = line(Array.from('АБВГДЕЖЗ'), 'th')
  // There are eight sums at the foot for eight columns, and sum, avg and min fall on the odd ones,
  // which hold numbers. The lists are JSON with double quotes, so their attributes stand in single
  // quotes, and a filter must contain neither kind.
  const features =
    'data-table-sort="true" data-sort-col="0" data-sort-dir="asc" data-table-filter="true" ' +
    `data-sticky-col="true" data-table-summary="true" data-note-filters='["${filter}"]' ` +
    `data-note-aggs='["count","sum","filled","avg","none","min","none","sum"]'`
  return `<table ${features}>${head}${rows.join('')}</table>`
}

export function pageOf(kilobytes: number): string {
  const line = 'Обычный абзац заметки с <strong>несколькими словами</strong> о том, что было. '
  const blocks: string[] = []
  // Adds whole blocks until the size in bytes is reached, so the page may run over by part of the
  // last one. Blocks 0, 12, 24 and so on are headings, with eleven paragraphs between them.
  for (let size = 0; size < kilobytes * 1000; ) {
    const number = blocks.length
    const block =
      number % 12 === 0 ? `<h2>Раздел ${number}</h2>` : `<p>${number} ${line.repeat(3)}</p>`
    size += Buffer.byteLength(block)
    blocks.push(block)
  }
  return blocks.join('')
}

// How long the page is busy with one letter, from the key to the picture.
async function workOfTyping(page: Page, keys = KEYS): Promise<() => Promise<number>> {
  // The session is opened once, ahead of the rounds, so that setting it up doesn't count as work
  // of the page.
  const session = await page.context().newCDPSession(page)
  // Of the processor alone: others may be using the machine.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  return async () => {
    // The counter only grows, so the work of a round is the difference between two readings. With
    // 13 keys, a growth of 130 ms means 10 ms a letter. The pauses between the keys add nothing
    // while the page is idle.
    const before = await busyMs(session)
    await page.keyboard.type(keys, { delay: 20 })
    return ((await busyMs(session)) - before) / keys.length
  }
}

async function busyMs(session: CDPSession): Promise<number> {
  const { metrics } = await session.send('Performance.getMetrics')
  // The browser counts in seconds, hence the thousand. Without such a metric the answer is 0.
  return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000
}

function onEditor(
  html: string,
  measure: (page: Page, bare: Page, html: string) => Promise<Figure>,
): Promise<Figure> {
  return onPage({ title: 'Страница', body: html }, async page => {
    await page.waitForSelector('.ProseMirror > :last-child')
    // The welcome.
    await page.keyboard.press('Escape')
    // Puts the cursor into the text, so that the key presses of the measurement reach the editor.
    // The bare page is opened only after this, from the browser of the first.
    await page.click('.ProseMirror > :first-child')
    const bare = await openBare(page)
    // The text goes along as an argument, because the function runs in the page and can't see the
    // variables of this module.
    await bare.evaluate(text => window.bare.open(text), html)
    return measure(page, bare, html)
  })
}

function onTextPage(
  text: string,
  measure: (page: Page, bare: Page) => Promise<Figure>,
): Promise<Figure> {
  return onPage({ title: 'a.json', body: text, body_format: 'text' }, async page => {
    await page.waitForSelector('.cm-content')
    await page.keyboard.press('Escape')
    await page.click('.cm-line')
    const bare = await openBare(page)
    await bare.evaluate(text => window.bare.openCode(text), text)
    // The editor already took the focus when it was made. The click puts the cursor into a line,
    // as was done on the program's page.
    await bare.click('.cm-line')
    return measure(page, bare)
  })
}

function onCodeBlocks(
  count: number,
  text: string,
  measure: (page: Page, bare: Page) => Promise<Figure>,
): Promise<Figure> {
  // The text goes into the HTML as it is, so it must hold no angle brackets or ampersands that
  // would be read as markup. What jsonOf makes has none.
  const block =
    '<div class="note-code-block" data-lang="json" data-lang-pinned="true">' +
    `<span class="note-code-source-store">${text}</span></div>`
  return onPage({ title: 'Код', body: block.repeat(count) }, async page => {
    // Counted from zero, so for 100 blocks this is number 99. Waiting for it means that all of
    // them have been drawn.
    const last = page.locator('.note-code-block').nth(count - 1)
    await last.waitFor()
    await page.keyboard.press('Escape')
    await last.scrollIntoViewIfNeeded()
    await last.locator('.cm-line').first().click()
    const bare = await openBare(page)
    await bare.evaluate(text => window.bare.openCode(text), text)
    await bare.locator('.cm-line').first().click()
    return measure(page, bare)
  })
}

export async function onPage(
  item: { title: string; body: string; body_format?: 'text'; type?: 'note' | 'diagram' },
  measure: (page: Page) => Promise<Figure>,
): Promise<Figure> {
  // Each measurement gets a store of its own, so nothing is carried over from one row to the next.
  const home = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
  const program = await startProgram(home)
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  try {
    const project = await program.invoke('projects:create', { name: 'Проект' })
    // The item is spread after the type, so a diagram replaces the note given as a default. The
    // project comes after the spread and can't be replaced.
    const { type, slug } = await program.invoke('items:create', {
      type: 'note',
      ...item,
      project_id: project.id,
      prepend_note_date: false,
    })
    const page = await browser.newPage()
    await program.show(page)
    // The interface has to be there before the address is sent, so this waits until the root has
    // got its first child.
    await page.waitForFunction(() => document.querySelector('#root')?.childElementCount)
    // A second start hands its wish to the running program.
    const address = `zelkora://${project.id}/${type}/${slug}`
    await askRunning(home, { address })
    return await measure(page)
  } finally {
    // The browser and the program are ended before the home is deleted, as the program works in
    // that directory until then.
    await browser.close()
    await program.kill()
    rmSync(home, { recursive: true, force: true })
  }
}

// In the same browser.
async function openBare(page: Page): Promise<Page> {
  const bare = layRussianKeys(await page.context().browser()!.newPage())
  // The built script has to be in dist/bench by now; here it is only read.
  await bare.addScriptTag({ content: readFileSync('dist/bench/bare-page.js', 'utf8') })
  return bare
}
