/*
 * Tries out the palette of ready-made shapes on a whiteboard, and a diagram embedded in a page.
 * What was drawn is judged by the stored scene, since a canvas has no elements to look for: stored
 * reads the diagram through the api, and placedShapes reduces it to the ids of the shapes. Saving
 * comes some time after the drawing, so these reads are mostly polled. Both tests are one long
 * chain, in which each step starts from the drawing, focus or selection left by the one before.
 */
import { writeFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { parseDiagramItemBody } from '../../shared/pages/diagram-body'
import { expect, leaveWelcome, test } from './app'
import { dropFiles } from './drop-files'

declare const window: Window &
  typeof globalThis & { api: import('../../bridge/page-bridge').PageBridge }

/**
 * Just the fields that the tests read. The stored elements are cast to this without a check.
 */
interface StoredElement {
  type: string
  x: number
  y: number
  isDeleted: boolean
  text?: string
  points?: number[][]
  customData?: { zelkoraShape?: { id: string } }
}

test('ready-made shapes are found, placed, named and rounded', async ({ app: { page } }) => {
  await leaveWelcome(page)
  await page.keyboard.press('Control+Shift+KeyN')
  await expect(page.getByText('Двойной клик по холсту — текст')).toBeVisible()

  // The letter of a Russian keyboard.
  await page.locator('.excalidraw-container').press('Control+Shift+KeyK')
  const search = page.getByRole('textbox', { name: 'Поиск фигуры' })
  await expect(search).toBeFocused()
  await page.keyboard.type('треуг')
  await page.getByRole('button', { name: 'Треугольник' }).click()
  // One triangle is stored as two elements that carry the same id, so a single placing shows up
  // twice.
  await expect.poll(() => placedShapes(page)).toEqual(['basic.triangle', 'basic.triangle'])
  // Enter names it.
  const whiteboard = page.locator('.excalidraw-container')
  await expect(whiteboard).toBeFocused()

  // Round edges keep it a triangle, and go again.
  const outline = async () => (await stored(page)).find(({ type }) => type === 'line')?.points
  await page.getByTitle('Скругленные').click()
  await expect.poll(async () => (await outline())?.length).toBe(40)
  await page.getByTitle('Острые').click()
  await expect.poll(async () => (await outline())?.length).toBe(4)

  // In the middle of it, where nothing is drawn.
  const [x, y] = await freeMiddle(page)
  await page.mouse.dblclick(x, y + 20)
  await expect(page.locator('.excalidraw-wysiwyg')).toBeFocused()
  await page.keyboard.type('Пик')
  await page.keyboard.press('Escape')
  await expect.poll(async () => (await stored(page)).map(({ text }) => text)).toContain('Пик')

  // The word typed before would keep the circle out of the list.
  await search.fill('')
  const canvas = page.locator('canvas.interactive')
  await page
    .locator('[data-shape-tile="basic.circle"]')
    .dragTo(canvas, { targetPosition: { x: 300, y: 500 } })
  await expect.poll(() => placedShapes(page)).toContain('basic.circle')
  await expect(whiteboard).toBeFocused()
  // They would push the others away from under the pointer.
  await expect(page.locator('[data-shape-chip]')).toHaveCount(0)
  // Not on the palette itself.
  await page.locator('[data-shape-tile="basic.diamond"]').dragTo(search)
  // Undo takes back the last thing placed. Had the diamond landed, it would go and the circle
  // would stay, so the list below proves both that the drop did nothing and that the circle is
  // gone.
  await page.locator('.excalidraw-container').press('Control+z')
  await expect.poll(() => placedShapes(page)).toEqual(['basic.triangle', 'basic.triangle'])

  // Where there is no room beside the drawing, the palette lies over it.
  await page.setViewportSize({ width: 800, height: 700 })
  // The whiteboard learns that with its next frame, and until then Escape leaves the palette open.
  await expect(page.locator('.layer-ui__wrapper')).not.toHaveAttribute('style', /sidebar-width/)
  await search.press('Escape')
  await expect(search).toBeHidden()
  await page.keyboard.press('Control+Shift+KeyK')
  // The latest comes first. The circle is listed although its placing was undone, and the diamond,
  // dropped outside the canvas, is not.
  await expect(page.locator('[data-shape-chip]')).toHaveText(['Круг', 'Треугольник'])
  await page.locator('[data-shape-tile="basic.circle"]').click()
  await expect.poll(() => placedShapes(page)).toContain('basic.circle')
  // Delete removes the circle alone, so a shape just placed is the one selected and the whiteboard
  // has the keyboard.
  await page.keyboard.press('Delete')
  await expect.poll(() => placedShapes(page)).toEqual(['basic.triangle', 'basic.triangle'])
})

test('a diagram stands in a page, follows its source and opens from there', async ({
  app: { page, files },
}) => {
  await leaveWelcome(page)
  const text = page.locator('.ProseMirror')
  // The page is the first tab; the diagram created below opens in one of its own.
  const pageTab = page.locator('[data-workspace-tab]').first()
  await expect(text).toBeFocused()
  await page.keyboard.type('План')
  await page.keyboard.press('Enter')
  await page.keyboard.type('/диаграмма')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('searchbox', { name: 'Поиск схемы…' })).toBeFocused()
  await page.keyboard.type('Дом')
  await page.getByRole('button', { name: 'Создать «Дом»' }).click()
  await expect(page.getByText('Двойной клик по холсту — текст')).toBeVisible()

  await pageTab.click()
  const embed = text.locator('.note-diagram-embed')
  await expect(embed.locator('canvas.interactive')).toBeVisible()
  // What is typed then comes below it.
  await embed.locator('canvas.interactive').click()
  await page.keyboard.type('below')
  await expect(text.locator('.note-diagram-embed + p')).toHaveText('below')
  // So does what is pasted.
  await page.keyboard.press('Shift+Home')
  await page.keyboard.press('Control+x')
  await embed.locator('canvas.interactive').click()
  await page.keyboard.press('Control+v')
  await expect(text.locator('.note-diagram-embed + p')).toHaveText('below')
  // And what is dropped.
  const word = text.getByText('План')
  // A double click selects the word, and the drag then carries the selection.
  await word.dblclick({ position: { x: 4, y: 10 } })
  await word.dragTo(embed.locator('canvas.interactive'), {
    // A third press at the same place would select the line.
    sourcePosition: { x: 26, y: 10 },
    targetPosition: { x: 200, y: 200 },
  })
  await expect(text.locator('.note-diagram-embed + p')).toHaveText('План')
  writeFileSync(`${files}/план.txt`, 'x')
  // Puts the caret away from the diagram, so that only the point of the drop can bring the file
  // below it.
  await text.locator('> p').first().click()
  // Measured after the click, as the drop needs the position in the window at that moment.
  const { x = 0, y = 0 } = (await embed.boundingBox()) ?? {}
  await dropFiles(page, [`${files}/план.txt`], { x: x + 200, y: y + 200 })
  await expect(text.locator('.note-diagram-embed + *')).toContainText('план.txt')
  await embed.locator('canvas.interactive').dblclick()
  await expect(page.locator('[data-tab-active]')).toHaveText('Дом')

  await pageTab.click()
  // Changes the diagram behind the open page's back, title and body at once. The embed has to show
  // both without being opened again.
  await page.evaluate(async () => {
    const diagram = (await window.api.invoke('items:list')).find(({ type }) => type === 'diagram')
    const changes = { title: 'Дача', body: 'graph TD\n  A --> B' }
    await window.api.invoke('items:update', { id: diagram?.id ?? '', ...changes })
  })
  await expect(embed.getByText('Схема прежнего вида')).toBeVisible()
  await embed.getByRole('button', { name: 'Дача' }).click()
  await expect(page.getByText('A --> B')).toBeVisible()
})

/**
 * Halfway between the left edges of canvas and palette, at half the canvas's height: with edges at
 * 200 and 1000, x is 600. Without a box for either there is no such point, and it throws.
 */
async function freeMiddle(page: Page): Promise<[number, number]> {
  const [canvas, palette] = await Promise.all([
    page.locator('canvas.interactive').boundingBox(),
    page.locator('.shape-palette').boundingBox(),
  ])
  if (!canvas || !palette) throw new Error('The palette is not beside the canvas')
  return [(canvas.x + palette.x) / 2, canvas.y + canvas.height / 2]
}

/**
 * Elements without a shape id, such as a text, give an empty list, which flatMap drops. The order
 * is that of the scene.
 */
async function placedShapes(page: Page): Promise<(string | undefined)[]> {
  return (await stored(page)).flatMap(({ customData }) => customData?.zelkoraShape?.id ?? [])
}

async function stored(page: Page): Promise<StoredElement[]> {
  const body = await page.evaluate(async () => {
    // Takes the first diagram in the list, which is enough as long as a test creates only one.
    const diagram = (await window.api.invoke('items:list')).find(({ type }) => type === 'diagram')
    return (await window.api.invoke('items:get', { id: diagram?.id ?? '' }))?.body
  })
  const scene = parseDiagramItemBody(body)
  if (scene.kind === 'legacy') throw new Error('No scene is stored')
  // Deleted elements can remain in the scene with a mark, and without this filter undone and
  // deleted shapes would still be counted.
  return (scene.payload.elements as StoredElement[]).filter(({ isDeleted }) => !isDeleted)
}
