/*
 * Draws random strokes in one window while a second window on the same home adds pictures to the
 * same diagram, then compares what is stored with what was drawn. The seed decides the places,
 * lengths, pauses and moments of the pictures. Every stroke reports how many points it must have
 * and every picture its name; at the end both lists have to match the stored scene exactly.
 */
import type { Page } from '@playwright/test'
import {
  type ExcalidrawScenePayload,
  emptyScene,
  parseDiagramItemBody,
  serializeExcalidrawDiagramBody,
} from '../../shared/pages/diagram-body'
import { textMark } from '../../shared/text/text-mark'
import { Random } from '../sync/random'
import { expect, leaveWelcome, test } from './app'
import { openSecondWindow } from './second-window'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// Somebody writes by pen on pictures, with pauses in which strokes are saved, while another window
// draws in the same place. No stroke may lack a point.
//   npm run typing -- 17       repeats a walk
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '1')
  .split('-')
  .map(Number)

const STROKES = 5

type Shape = { points?: unknown[] }

// Each seed becomes a test of its own: 3-5 gives the walks 3, 4 and 5, and a single 17 gives just
// that one, as the last seed falls back to the first.
for (let seed = firstSeed; seed <= lastSeed; seed++) {
  test(`strokes on pictures have all their points, walk ${seed}`, async ({ app }) => {
    test.slow()
    const random = new Random(seed)
    const { page } = app
    await leaveWelcome(page)
    await page.keyboard.press('Control+Shift+KeyN')
    await expect(page.getByRole('button', { name: 'Карандаш' })).toBeVisible()
    const other = (await openSecondWindow(app.home)).page
    const id = await other.evaluate(async () => {
      const items = await window.api.invoke('items:list')
      return items.find(({ type }) => type === 'diagram')?.id ?? ''
    })
    const pictures = ['first']
    await drawElsewhere(other, id, 'first')
    await page.getByRole('button', { name: 'Карандаш' }).click()

    const drawn: number[] = []
    for (let stroke = 0; stroke < STROKES; stroke++) {
      drawn.push(await drawStroke(page, random))
      // After the second stroke a picture always comes, so that no walk goes without one in its
      // midst. The stroke's number keeps the names apart.
      if (stroke === 1 || random.oneIn(3)) {
        pictures.push(`other${stroke}`)
        await drawElsewhere(other, id, `other${stroke}`)
      }
      await page.waitForTimeout(random.pick([0, 100, 400, 900]))
    }
    await expect
      .poll(async () => {
        const { elements, files } = sceneOf(await storedBody(other, id))
        // An element without points yields an empty array, which flatMap drops, so pictures leave
        // no trace in the counts. Both sides are sorted in the same way, as the order doesn't
        // matter.
        const strokes = (elements as Shape[]).flatMap(({ points }) => points?.length ?? [])
        return [strokes.sort(), Object.keys(files).sort()]
      })
      .toEqual([drawn.sort(), pictures.sort()])
    await other.context().browser()?.close()
  })
}

// Each movement is drawn before the next one comes. Answers how many points the stroke has.
async function drawStroke(page: Page, random: Random): Promise<number> {
  const canvas = await page.locator('canvas.interactive').boundingBox()
  let [x, y] = [
    (canvas?.x ?? 0) + 300 + random.below(300),
    (canvas?.y ?? 0) + 100 + random.below(200),
  ]
  await page.mouse.move(x, y)
  await page.mouse.down()
  // The answer counts two more than the moves: 8 moves make 10 points.
  const moves = 8 + random.below(16)
  for (let move = 0; move < moves; move++) {
    x += 1 + random.below(9)
    y += random.below(9) - 4
    await page.mouse.move(x, y)
    // A browser may merge pointer moves that fall into one frame. Waiting for the next frame keeps
    // each move a point of its own.
    await page.evaluate(() => new Promise(requestAnimationFrame))
  }
  await page.mouse.up()
  // With those where the pen came down and left.
  return moves + 2
}

// A picture that hasn't been there yet.
async function drawElsewhere(page: Page, id: string, name: string): Promise<void> {
  const text = await storedBody(page, id)
  const scene = sceneOf(text)
  // The repeated name makes the picture heavy: "first" alone fills about 500,000 characters before
  // base64 adds a third.
  const dataURL = `data:image/svg+xml;base64,${btoa(`<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><desc>${name.repeat(99_999)}</desc></svg>`)}`
  const place = { x: 0, y: 0, width: 9, height: 9, version: 1 }
  const body = serializeExcalidrawDiagramBody({
    ...scene,
    elements: [...scene.elements, { ...place, id: name, type: 'image', fileId: name }],
    files: { ...scene.files, [name]: { id: name, mimeType: 'image/svg+xml', dataURL } },
  })
  // A stroke may be stored between the read above and this write, so the change carries the text
  // that it began from, as a mark and in full.
  const change = { id, body, began_from: textMark(text), began_text: text }
  await page.evaluate(change => window.api.invoke('items:update', change), change)
}

async function storedBody(page: Page, id: string): Promise<string> {
  const item = await page.evaluate(id => window.api.invoke('items:get', { id }), id)
  return item?.body ?? ''
}

function sceneOf(body: string): ExcalidrawScenePayload {
  const scene = parseDiagramItemBody(body)
  return scene.kind === 'excalidraw' ? scene.payload : emptyScene()
}
