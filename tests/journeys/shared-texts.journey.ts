/*
 * Checks that two windows on one store take in each other's changes while undo stays with the
 * window that made them. The fixture starts a program on an empty folder and opens windows on it;
 * the tests act in the windows and mostly compare with what the program has stored. Drawings,
 * paragraphs and code are covered, and last a word that is still being composed by an input
 * method. Most steps wait until a change has arrived, since the next step builds on it.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base, chromium, expect, type Page } from '@playwright/test'
import { parseDiagramItemBody } from '../../shared/pages/diagram-body'
import { textMark } from '../../shared/text/text-mark'
import { type Program, startProgram } from '../program'
import { remove } from '../window'
import { leaveWelcome } from './app'

// Two windows of one store, in each of which somebody works.
interface Windows {
  program: Program
  one: Page
  // Another one, with the page that the first one shows.
  openOther(): Promise<Page>
}

const test = base.extend<{ windows: Windows }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the wanted fixtures from this form
  windows: async ({}, use) => {
    const home = mkdtempSync(join(tmpdir(), 'zelkora-windows-'))
    const program = await startProgram(home)
    const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
    // Every window gets a browser context of its own, so that two of them share no cookies or
    // local storage and can meet only through the program.
    const open = async () => {
      const context = await browser.newContext({ viewport: { width: 1440, height: 900 } })
      const page = await context.newPage()
      await program.show(page)
      return page
    }
    const one = await open()
    await leaveWelcome(one)
    // The test runs inside this call. What follows is the clearing up, with the folder last, after
    // the program has ended.
    await use({ program, one, openOther: open })
    await browser.close()
    await program.kill()
    await remove(home)
  },
})

test('undoing takes back what was drawn here, and leaves the shapes of another window', async ({
  windows: { one, openOther, program },
}) => {
  await one.keyboard.press('Control+Shift+KeyN')
  await drawBox(one, 0, 0)
  await drawBox(one, 0, 1)
  // Reads the ids from the store and not from a window, so a shape counts once it has been saved.
  const shapes = async () => {
    const drawing = (await program.invoke('items:list')).find(({ type }) => type === 'diagram')
    return shapesOf((await program.invoke('items:get', { id: drawing?.id ?? '' }))?.body)
  }
  await expect.poll(shapes).toHaveLength(2)
  const [first, second] = await shapes()
  const other = await openOther()
  await one.keyboard.press('Control+a')
  await one.keyboard.press('Delete')
  // A handle keeps this very element, where a locator would find a new one too. The last check
  // thus shows that the canvas was not replaced while foreign changes came in.
  const canvas = await one.locator('.excalidraw-container').elementHandle()
  const hint = one.getByText('Двойной клик по холсту')
  await expect(hint).toBeVisible()
  await expect.poll(shapes).toEqual([])

  await drawBox(other, 1, 0)
  await expect.poll(shapes).toHaveLength(1)
  const [theirs] = await shapes()
  // The hint belongs to an empty canvas. Once it is hidden, the other window's box has arrived
  // here, and only then does undoing put it to the test.
  await expect(hint).toBeHidden()
  // The first undo brings back the two deleted boxes. Of the next two, one takes back the
  // selecting and one the drawing of the second box, so the first box and the foreign one remain.
  await one.keyboard.press('Control+z')
  await expect.poll(shapes).toEqual([first, second, theirs])
  // That all was selected is a step too.
  for (let step = 0; step < 2; step++) await one.keyboard.press('Control+z')
  await expect.poll(shapes).toEqual([first, theirs])
  expect(await canvas?.evaluate(element => element.isConnected)).toBe(true)
})

/**
 * The source stands here twice, in the attribute and in the inner element, and both must be the
 * same. It has the same three lines as the paragraphs below, so one test fits both.
 */
const CODE =
  '<div class="note-code-block note-code-python" data-lang="python" data-source="a = 1\nb = 2\nc = 3"><span class="note-code-source-store">a = 1\nb = 2\nc = 3</span></div>'

for (const [place, body, line] of [
  ['a page', '<p>a = 1</p><p>b = 2</p><p>c = 3</p>', '.ProseMirror p'],
  ['a block of code', `${CODE}<p>конец</p>`, '.cm-line'],
] as const) {
  test(`two write in ${place}, and each takes back his own words`, async ({
    windows: { one, openOther, program },
  }) => {
    const [page] = await program.invoke('items:list')
    const id = page?.id ?? ''
    await program.invoke('items:update', { id, body })
    const lines = (window: Page) => window.locator(line)
    await expect(lines(one).first()).toHaveText('a = 1')
    const other = await openOther()
    await lines(one).nth(0).click()
    await one.keyboard.press('End')
    await lines(other).nth(2).click()
    await other.keyboard.press('End')
    // Both type at once at the ends of different lines: 'a = 1' becomes 'a = 100 + 5', and 'c = 3'
    // becomes 'c = 300 + 7'.
    await Promise.all([one.keyboard.type('00 + 5'), other.keyboard.type('00 + 7')])
    const texts = (window: Page) => lines(window).allTextContents()
    const both = ['a = 100 + 5', 'b = 2', 'c = 300 + 7']
    for (const window of [one, other]) {
      await expect.poll(async () => (await texts(window)).slice(0, 3)).toEqual(both)
    }
    // How many undo steps the typed text makes up is left open: up to five are taken, and the loop
    // ends as soon as the first line is back.
    for (let step = 0; step < 5 && (await texts(one))[0] !== 'a = 1'; step++) {
      await one.keyboard.press('Control+z')
    }
    await expect
      .poll(async () => (await texts(one)).slice(0, 3))
      .toEqual(['a = 1', ...both.slice(1)])
    await expect.poll(async () => (await texts(other))[0]).toBe('a = 1')
  })
}

test('a word that is being composed stands there once, whatever another window writes beside it', async ({
  windows: { one, program },
}) => {
  const [page] = await program.invoke('items:list')
  const id = page?.id ?? ''
  await program.invoke('items:update', { id, body: '<p>eins zwei</p>' })
  const line = one.locator('.ProseMirror p').first()
  await expect(line).toHaveText('eins zwei')
  await line.click()
  await one.keyboard.press('Home')
  // One step for each of the four letters, so the caret stands right behind 'eins'.
  for (const _ of 'eins') await one.keyboard.press('ArrowRight')
  // Playwright's keyboard has no way to compose, so this goes through the DevTools protocol, which
  // Chromium offers.
  const session = await one.context().newCDPSession(one)
  const compose = (text: string) =>
    session.send('Input.imeSetComposition', { text, selectionStart: 2, selectionEnd: 2 })
  await compose('かな')
  const both = '<p>einsかな neu zwei</p>'
  const began = '<p>eins zwei</p>'
  // The change from elsewhere names the text it began from, which lacks the composed word. The
  // store is expected to end up with both, 'かな' and 'neu'.
  await program.invoke('items:update', {
    ...{ id, body: '<p>eins neu zwei</p>', began_from: textMark(began), began_text: began },
  })
  // The page has saved what it holds, and was answered.
  await expect.poll(async () => (await program.invoke('items:get', { id }))?.body).toBe(both)
  await expect(one.getByText(/^Сохранено/)).toBeVisible()
  // Composing goes on over the same word: '仮名' takes the place of 'かな', and insertText then
  // commits it. If the merge had broken the composition, both could stand there.
  await compose('仮名')
  await session.send('Input.insertText', { text: '仮名' })
  await expect(line).toHaveText('eins仮名 neu zwei')
})

/**
 * Deleted shapes remain in the scene with a mark and are left out here. The ids keep the scene's
 * order, so the comparisons above check that as well.
 */
function shapesOf(body: string | null | undefined): string[] {
  const scene = parseDiagramItemBody(body)
  const elements = scene.kind === 'legacy' ? [] : scene.payload.elements
  return (elements as { id: string; isDeleted: boolean }[])
    .filter(({ isDeleted }) => !isDeleted)
    .map(({ id }) => id)
}

/**
 * Boxes are 60 pixels wide on a grid of 90, so neighbours stay 30 apart: column 0 covers 260 to
 * 320 from the canvas's left edge, column 1 covers 350 to 410. The tool is picked anew for each
 * box.
 */
async function drawBox(page: Page, row: number, column: number): Promise<void> {
  await page.getByRole('button', { name: 'Прямоугольник' }).click()
  const place = await page.locator('[data-canvas-surface]').boundingBox()
  const [x, y] = [(place?.x ?? 0) + 260 + column * 90, (place?.y ?? 0) + 60 + row * 90]
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + 60, y + 60, { steps: 4 })
  await page.mouse.up()
}
