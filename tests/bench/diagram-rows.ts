/*
 * Measures the program's drawing pages: opening a large drawing, the longest frame while a line is
 * drawn, and the longest task when a stroke is saved among pictures. The first two compare with
 * the whiteboard alone, which is built into a script and opened in a page of its own at the size
 * of the program's canvas. The third compares with an almost empty sheet in the program itself.
 * Drawings are generated here and go through the same serializer as the body of a diagram item.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { build } from 'vite'
import { serializeExcalidrawDiagramBody } from '../../shared/pages/diagram-body'
import { onPage } from './editor-rows'
import { longestTask } from './frames'
import { compare, type Figure, type Row } from './measure'

declare const window: {
  bareCanvas: { open(body: string, size: { width: number; height: number }): Promise<number> }
}

/**
 * Both attributes have to be there, so waiting for this selector also waits for the mark that the
 * fonts have settled.
 */
const CANVAS = '[data-canvas-surface="page"][data-fonts-settled="true"]'
const WHITEBOARD_CSS = 'node_modules/@excalidraw/excalidraw/dist/prod/index.css'
// What the program may add to a frame.
const ALLOWED_MS = 50

export const diagramRows: Row[] = [
  {
    name: 'opening a drawing of 5,000 elements',
    against: 'the whiteboard alone with the same drawing',
    aim: 1.3,
    measure: () => onCanvases(({ page, openBare }) => compare(() => openAgain(page), openBare, 7)),
  },
  {
    name: 'the longest frame while a line is drawn among 5,000 elements and saved',
    against: `on the whiteboard alone, and ${ALLOWED_MS} ms`,
    aim: 1,
    measure: () =>
      onCanvases(({ page, bare }) =>
        compare(
          () => longestFrame(page),
          async () => (await longestFrame(bare)) + ALLOWED_MS,
          7,
        ),
      ),
  },
  {
    name: 'a stroke among 25 MB of pictures, saved: the longest that the page is busy at a time',
    against: `on an empty sheet, and ${ALLOWED_MS} ms`,
    aim: 1,
    // The empty sheet is opened inside the measurement of the full one, so both programs are
    // running while the two are compared in turn.
    measure: () =>
      onSheet(withPictures(25), sheet =>
        onSheet(withPictures(0), empty =>
          compare(
            () => longestTask(sheet, () => drawAndSave(sheet)),
            async () => (await longestTask(empty, () => drawAndSave(empty))) + ALLOWED_MS,
            7,
          ),
        ),
      ),
  },
]

function onSheet(body: string, measure: (page: Page) => Promise<Figure>): Promise<Figure> {
  return onPage({ type: 'diagram', title: 'Схема', body }, async page => {
    await page.waitForSelector(CANVAS)
    await page.getByRole('button', { name: 'Создать первую страницу' }).press('Escape')
    return measure(page)
  })
}

// Pictures of one colour, which cost next to nothing to draw.
function withPictures(megabytes: number): string {
  // A row of 1,000 pixels takes 3,000 bytes. BMP rows are padded to a multiple of four, so a side
  // that breaks this would need padding that the buffer below doesn't have.
  const side = 1000
  const head = Buffer.alloc(54)
  head.write('BM')
  head.writeUInt32LE(54, 10)
  head.writeUInt32LE(40, 14)
  head.writeInt32LE(side, 18)
  head.writeInt32LE(side, 22)
  // Two fields of 16 bits written at once: the low half is one plane, the high half 0x18, or 24
  // bits for a pixel. That is why three bytes are laid out for each pixel below.
  head.writeUInt32LE(0x18_0001, 26)
  const dataURL = `data:image/bmp;base64,${Buffer.concat([head, Buffer.alloc(3 * side * side, 200)]).toString('base64')}`
  // One picture is about 4 million characters as a data URL, so 25 MB gives 6.2, which Array.from
  // cuts to six. For 0 the list is empty and only the text element remains.
  const ids = Array.from({ length: (megabytes * 1e6) / dataURL.length }, (_, id) => `p${id}`)
  const place = { y: 0, width: 80, height: 80 }
  return serializeExcalidrawDiagramBody({
    type: 'excalidraw',
    elements: [
      { ...place, id: 't', type: 'text', x: 0, text: 'Карта', fontSize: 20, fontFamily: 5 },
      ...ids.map((id, at) => ({ ...place, id, type: 'image', fileId: id, x: at * 90 + 90 })),
    ],
    appState: {},
    files: Object.fromEntries(ids.map(id => [id, { id, mimeType: 'image/bmp', dataURL }])),
  })
}

async function drawAndSave(page: Page): Promise<void> {
  await drawLine(page)
  // Keeps the work going past the stroke, so that a save which follows it within this time is
  // still measured.
  await page.waitForTimeout(1500)
}

function drawing(): string {
  // The elements stand in a grid of 100 across and 50 down. By the remainder of 5 there are 1,000
  // texts, 1,000 arrows and 3,000 rectangles: number 237 is a rectangle at x 1,110 and y 60.
  const elements = Array.from({ length: 5000 }, (_, number) => {
    const place = { id: `e${number}`, x: (number % 100) * 30, y: Math.floor(number / 100) * 30 }
    const size = { width: 20, height: 20 }
    if (number % 5 === 0) {
      return { ...place, ...size, type: 'text', text: `${number}`, fontSize: 10, fontFamily: 5 }
    }
    if (number % 5 > 1) return { ...place, ...size, type: 'rectangle', roughness: 0 }
    const points = [
      [0, 0],
      [20, 20],
    ]
    return { ...place, ...size, type: 'arrow', points, roughness: 0 }
  })
  return serializeExcalidrawDiagramBody({ type: 'excalidraw', elements, appState: {}, files: {} })
}

interface Canvases {
  page: Page
  bare: Page
  // Answers how long it took.
  openBare(): Promise<number>
}

async function onCanvases(measure: (canvases: Canvases) => Promise<Figure>): Promise<Figure> {
  const body = drawing()
  // Has to come before the bare page is opened, which reads the built script from disk.
  await buildBareCanvas()
  return onSheet(body, async page => {
    const { width, height } = (await page.locator(CANVAS).boundingBox()) ?? { width: 0, height: 0 }
    const bare = await openBarePage(page)
    const openBare = async () => {
      // The page starts its own clock inside open, so clearing up here doesn't count.
      await collectGarbage(bare)
      return bare.evaluate(([text, size]) => window.bareCanvas.open(text, size), [
        body,
        { width, height },
      ] as const)
    }
    // An opening ahead of the measured ones, its time thrown away. It also leaves the drawing in
    // the bare page, which the row on the longest frame relies on.
    await openBare()
    return measure({ page, bare, openBare })
  })
}

async function openAgain(page: Page): Promise<number> {
  await page.bringToFront()
  await page.keyboard.press('Control+w')
  await page.waitForSelector(CANVAS, { state: 'detached' })
  await collectGarbage(page)
  // The keys are sent from inside the page, so that its own clock covers the reopening without the
  // round trip of a key press from here.
  return page.evaluate(async selector => {
    const start = performance.now()
    const init = { code: 'KeyT', key: 'T', ctrlKey: true, shiftKey: true, bubbles: true }
    document.dispatchEvent(new KeyboardEvent('keydown', init))
    while (!document.querySelector(selector)) await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    return performance.now() - start
  }, CANVAS)
}

// The whiteboard makes a canvas for each element. What former openings left behind would slow the
// next one, by up to ten seconds when the browser clears it away.
async function collectGarbage(page: Page): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('HeapProfiler.collectGarbage')
  await devtools.detach()
}

// With the time in which the drawing is saved.
async function longestFrame(page: Page): Promise<number> {
  await page.bringToFront()
  // Not awaited yet: the frames have to be watched while the line below is drawn. Awaiting here
  // would let the 2.5 seconds pass before the first stroke.
  const frames = page.evaluate(async () => {
    let longest = 0
    let last = performance.now()
    for (const end = last + 2500; last < end; ) {
      await new Promise(requestAnimationFrame)
      const now = performance.now()
      // The gap between two frame callbacks is the length of a frame. Work that holds the page up
      // shows as one long gap.
      longest = Math.max(longest, now - last)
      last = now
    }
    return longest
  })
  await drawLine(page)
  return frames
}

async function drawLine(page: Page): Promise<void> {
  const place = await page.locator('canvas.interactive').boundingBox()
  const [x, y] = [(place?.x ?? 0) + 300, (place?.y ?? 0) + 200]
  // The click gives the canvas the keyboard, so that the next key reaches the whiteboard and
  // chooses the line.
  await page.mouse.click(x, y)
  await page.keyboard.press('l')
  await page.mouse.move(x, y)
  await page.mouse.down()
  // Forty steps of 5 pixels across and 2.5 down, so the whiteboard has a moving line to draw and
  // not a single jump.
  await page.mouse.move(x + 200, y + 100, { steps: 40 })
  await page.mouse.up()
}

async function buildBareCanvas(): Promise<void> {
  // The browser has no process object, so NODE_ENV is written into the bundle as text. It also
  // selects the production code of the libraries, like the production stylesheet that goes with
  // it.
  await build({
    configFile: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      lib: {
        entry: 'tests/bench/bare-canvas.tsx',
        formats: ['iife'],
        name: 'bareCanvas',
        fileName: () => 'bare-canvas.js',
      },
      outDir: 'dist/bench',
      emptyOutDir: false,
    },
  })
}

// In the same browser, and without a way to any other host.
async function openBarePage(page: Page): Promise<Page> {
  // A page made by the browser itself gets its own context, so the route below leaves the
  // program's page alone.
  const bare = await page.context().browser()!.newPage()
  // Has to be set before goto, since it answers that very request with an empty page. Other
  // requests are cut off, which is why the style and the script are passed in as text.
  await bare.route('**/*', route => {
    const isPage = route.request().resourceType() === 'document'
    return isPage ? route.fulfill({ contentType: 'text/html', body: '' }) : route.abort()
  })
  await bare.goto('http://bare.localhost/')
  await bare.addStyleTag({ content: readFileSync(WHITEBOARD_CSS, 'utf8') })
  await bare.addScriptTag({ content: readFileSync('dist/bench/bare-canvas.js', 'utf8') })
  return bare
}
