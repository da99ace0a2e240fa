/*
 * Walks through the drawing canvas as a user does, with real keys and pointer, and judges mostly
 * by what is stored: nearly all journeys make a diagram, draw at fixed places, and poll the saved
 * scene through the page's bridge. Where the view itself matters, they read the pixels of the
 * canvas instead. Saving happens some time after a stroke, so stored state is polled rather than
 * read once, unless something before has already waited for it. The helpers at the end share one
 * grid of places for boxes, and they take the first diagram in the list for the one under test.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import {
  parseDiagramItemBody,
  serializeExcalidrawDiagramBody,
} from '../../shared/pages/diagram-body'
import { layRussianKeys } from '../russian-keyboard'
import { expect, leaveWelcome, reload, standsStill, test } from './app'
import { dropFiles } from './drop-files'
import { penAndHand } from './pen-and-hand'

declare const window: Window &
  typeof globalThis & { api: import('../../bridge/page-bridge').PageBridge }

test('every stroke that was shown as saved is there when the program was killed', async ({
  app,
}) => {
  // Drawing is slow without a graphics card, and this starts the program three times.
  test.slow()
  const id = await newDiagram(app.page)
  // As other programs leave them: an element without size, a doubled one. The canvas drops the
  // first and renumbers the second.
  const elements = [box('a', 0), box('a', 150), { ...box('empty', 300), width: 0, height: 0 }]
  // A handle stays with this very element, whereas a locator would find the new canvas. Only so
  // can the test see the old one go.
  const emptyCanvas = await app.page.locator('[data-canvas-surface] canvas').first().elementHandle()
  await storeBody(app.page, id, elements)
  // It goes, and would take the chosen tool along.
  await expect.poll(() => emptyCanvas?.evaluate(canvas => canvas.isConnected)).toBe(false)

  // Two of the three stored elements survive: both boxes, but not the empty one. Each round adds
  // two strokes, so 4 are expected after the first start and 6 after the second.
  let drawn = 2
  for (let round = 0; round < 2; round++) {
    await readyCanvas(app.page)
    for (let stroke = 0; stroke < 2; stroke++) {
      await drawBox(app.page, round, stroke)
      drawn++
    }
    // Only what was shown as saved is promised to outlive the kill, so the test has to see this
    // message first.
    await expect(app.page.getByText(/^Сохранено/)).toBeVisible()
    await app.kill()
    await app.start()
    const ids = await storedIds(app.page, id)
    expect(ids).toHaveLength(drawn)
    // The doubled box came with the same id twice; a set as large as the list proves that it got
    // one of its own.
    expect(new Set(ids).size).toBe(drawn)
  }
})

test('a stroke goes along when one leaves at once, and looking around saves nothing', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  await readyCanvas(page)
  await drawBox(page, 0, 0)
  // Nothing is selected any more that could be deleted.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Delete')
  // There is no wait for the save before this click, so the stroke is possibly still unsaved when
  // the page is left.
  await page.getByRole('button', { name: 'Новая страница' }).click()
  await expect.poll(() => storedIds(page, id)).toHaveLength(1)

  const before = await updatedAt(page, id)
  await page.getByRole('button', { name: 'Новая схема' }).click()
  await readyCanvas(page)
  await page.mouse.wheel(0, 200)
  await page.keyboard.press('Control+a')
  // A save that must not happen can't be polled for. The pause gives a wrong one the time to show
  // itself in the timestamp.
  await page.waitForTimeout(1000)
  expect(await updatedAt(page, id)).toBe(before)
})

test('a text on the canvas is kept as it was typed when a key leads to another page', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  await page.mouse.dblclick(...(await center(page)))
  await expect(page.locator('.excalidraw-wysiwyg')).toBeFocused()
  await page.keyboard.type('Склад')
  // The text field is still open here. No Escape or click has finished the text, so leaving the
  // page has to do it.
  await page.keyboard.press('Control+Tab')
  const texts = async () => {
    const item = await page.evaluate(id => window.api.invoke('items:get', { id }), id)
    const scene = parseDiagramItemBody(item?.body)
    // A body without a scene counts as an empty list here, while storedScene would throw on it.
    return scene.kind === 'legacy' ? [] : scene.payload.elements
  }
  await expect.poll(texts).toMatchObject([{ type: 'text', text: 'Склад' }])
})

test('whoever leaves a text on the canvas by a key types on where it has led', async ({
  app: { page },
}) => {
  await newDiagram(page)
  const write = async () => {
    await page.mouse.dblclick(...(await center(page)))
    await expect(page.locator('.excalidraw-wysiwyg')).toBeFocused()
    await page.keyboard.type('store')
  }
  await write()
  await page.keyboard.press('Control+KeyJ')
  // Nothing waits between the shortcut and the typing. Letters that still went to the canvas would
  // be missing from the exact value checked below.
  await page.keyboard.type('question')
  await expect(page.getByRole('textbox', { name: 'Ассистент' })).toHaveValue('question')
  await write()
  await page.keyboard.press('Control+KeyN')
  await page.keyboard.type('page')
  await expect(page.locator('.ProseMirror')).toHaveText('page')
})

test('a text on the canvas can be finished when the drawing is changed elsewhere', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  await page.mouse.dblclick(...(await center(page)))
  const field = page.locator('.excalidraw-wysiwyg')
  await page.keyboard.type('Склад')
  // The first word has to be stored and shown as saved before the other change comes, so that the
  // change meets a field that is open but has nothing unsaved.
  await expect.poll(() => storedIds(page, id)).toHaveLength(1)
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  const canvas = await page.locator('.excalidraw-container').elementHandle()
  const change = { id, body: bodyOf([box('theirs', 0)]) }
  await page.evaluate(change => window.api.invoke('items:update', change), change)
  // By then the window has heard of it.
  await page.waitForTimeout(1000)
  // Nor does a look into another program end it.
  await field.dispatchEvent('blur')
  await page.keyboard.type(' и офис')
  await expect(field).toHaveValue('Склад и офис')
  // The handle was taken before the change, so this fails if the canvas was built anew under the
  // writer.
  expect(await canvas?.evaluate(element => element.isConnected)).toBe(true)
})

test('an older drawing comes back to the canvas, and the newer one stays', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  await drawBox(page, 0, 0)
  await page.getByRole('button', { name: 'Версии' }).click()
  await page.getByRole('button', { name: 'Сохранить версию…' }).click()
  // Names match by part unless told otherwise, and this one is also the beginning of the button
  // pressed before.
  await page.getByRole('button', { name: 'Сохранить', exact: true }).click()
  // The kept version has just this box. Its id tells the older drawing from the newer one, which
  // has two.
  const [first] = await storedIds(page, id)
  await drawBox(page, 0, 1)
  await page.getByRole('button', { name: 'Версии' }).click()
  await page.getByRole('button', { name: 'Все версии…' }).click()
  await page.getByRole('button', { name: 'Перейти к этой версии' }).click()
  await expect.poll(() => storedIds(page, id)).toEqual([first])
  await page.getByRole('button', { name: 'Вернуться к последним правкам' }).click()
  await expect.poll(() => storedIds(page, id)).toHaveLength(2)
  await page.keyboard.press('Escape')
  // What is drawn now goes on from the scene that the canvas has.
  await readyCanvas(page)
  await drawBox(page, 1, 0)
  // The two boxes of the newer drawing and the one just drawn. If the canvas had stayed with the
  // older scene, its next save would leave only two.
  await expect.poll(() => storedIds(page, id)).toHaveLength(3)
})

test('a drawing leaves as files, and comes back from one', async ({ app }) => {
  const { page, files } = app
  const id = await newDiagram(page)
  await drawBox(page, 0, 0)
  await page.mouse.dblclick(...(await center(page)))
  await page.keyboard.type('Привет')
  await page.keyboard.press('Escape')

  await choose(page, 'Экспортировать в SVG…')
  const path = `${files}/Новая схема.svg`
  await expect(page.getByText(`Экспортировано: ${path}`)).toBeVisible()
  // The fonts go along.
  expect(readFileSync(path, 'utf8')).toMatch(/@font-face.*data:font.*Привет/s)
  await choose(page, 'Экспортировать в PNG…')
  await expect(page.getByText('Новая схема.png')).toBeVisible()
  // The box lies on the left and the text in the middle of the canvas, so dark pixels in the right
  // half show that the text was drawn, too.
  expect(await hasInkOnTheRight(page, readFileSync(`${files}/Новая схема.png`))).toBe(true)
  await choose(page, 'Экспортировать в .excalidraw…')
  await expect.poll(() => readdirSync(files)).toHaveLength(3)
  await expect.poll(() => storedIds(page, id)).toHaveLength(2)
  // The ids of the box and the text, in their order. Undoing the clearing and importing the file
  // must both bring back exactly these.
  const drawn = await storedIds(page, id)

  await choose(page, 'Очистить холст')
  // The exact name keeps this from matching the menu's own command, which begins with the same
  // word.
  await page.getByRole('button', { name: 'Очистить', exact: true }).click()
  await expect.poll(() => storedIds(page, id)).toEqual([])
  await page.keyboard.press('Control+z')
  await expect.poll(() => storedIds(page, id)).toEqual(drawn)
  await page.getByRole('button', { name: 'Действия' }).click()
  await page.getByRole('button', { name: '#fffce8' }).click()
  // Choosing the background leaves the keyboard on the canvas. Without that, the next two keys
  // wouldn't select and delete the shapes.
  await expect(page.locator('.excalidraw-container')).toBeFocused()
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Delete')
  // One box stands for the scene that the import replaces. The undo after the import is recognised
  // by its single element, against the two that came from the file.
  await drawBox(page, 1, 1)
  await choose(page, 'Импорт из .excalidraw…')
  await page.getByRole('button', { name: 'Заменить', exact: true }).click()
  await expect.poll(() => storedIds(page, id)).toEqual(drawn)
  // The old scene is one step away.
  await page.keyboard.press('Control+z')
  await expect.poll(() => storedIds(page, id)).toHaveLength(1)

  // Libraries of shapes have no place here, nor are they worth a page.
  const library = `${files}/фигуры.excalidrawlib`
  writeFileSync(library, '{"type": "excalidrawlib", "libraryItems": []}')
  const [x, y] = await center(page)
  await dropFiles(page, [library], { x, y })
  await expect(page.getByText('Библиотеки фигур больше нет')).toBeVisible()
  await expect(page.getByText('Создать документ с вложением')).toBeHidden()
  // The first page and the diagram. A third tab would mean that the dropped library had become a
  // page.
  await expect(page.locator('[data-workspace-tab]')).toHaveCount(2)
})

test('an incomplete drawing of another program is shown, and who draws on loses nothing of it', async ({
  app: { files, page },
}) => {
  await leaveWelcome(page)
  const elements = [
    { id: 'arrow', type: 'arrow', x: 120, y: 30, width: 90, height: 0 },
    { id: 'words', type: 'text', x: 0, y: 80, width: 90, height: 25, originalText: 'Склад' },
    { id: 'bare', type: 'text', x: 0, y: 120, text: 'Ромашка' },
    { id: 'code', type: 'text', x: 0, y: 160, text: 'if (ill)', fontFamily: 3 },
    { id: 'number', type: 'text', x: 0, y: 200, text: 42, originalText: 42, fontSize: null },
    { id: 'stroke', type: 'freedraw', x: 120, y: 80, width: 60, height: 40 },
    { ...box('tied', 230), boundElements: [null], index: 'last', link: {} },
  ]
  // The file has neither appState nor files, and its elements lack fields or have wrong ones, so
  // opening it has to fill in the rest.
  writeFileSync(`${files}/склад.excalidraw`, JSON.stringify({ type: 'excalidraw', elements }))
  await page.keyboard.press('Control+KeyO')
  await readyCanvas(page)
  await drawBox(page, 3, 0)
  const id = await diagramId(page)
  // Seven elements come from the file, and the box makes eight. It is drawn so that the canvas
  // saves the whole scene once more.
  await expect.poll(() => storedElements(page, id)).toHaveLength(8)
  // Only the named fields are compared, but the order and the number of elements count. A text is
  // taken from originalText where it is missing, a number becomes a string, and a null size
  // becomes 20. closeTo with a precision of -1 allows less than 5 either way, so the width of the
  // code may lie between 89 and 99.
  expect(await storedElements(page, id)).toMatchObject([
    { id: 'arrow', width: 90 },
    { id: 'words', text: 'Склад' },
    { id: 'bare', text: 'Ромашка' },
    // Less would cut off its end.
    { id: 'code', width: expect.closeTo(94, -1) },
    { id: 'number', text: '42', originalText: '42', fontSize: 20 },
    { id: 'stroke', pressures: [] },
    { id: 'tied', width: 100 },
    { type: 'rectangle' },
  ])
})

test('a drawing that fails takes no other page along, and comes back', async ({
  app: { page },
}) => {
  await newDiagram(page)
  const [words, drawing] = [
    page.locator('[data-workspace-tab]').first(),
    page.locator('[data-workspace-tab]').last(),
  ]
  // The drawing is left before the canvas is broken, so that coming back to it has to set it up
  // while no context can be had.
  await words.click()
  // A function can't be sent out of the page and back as a value. The handle keeps the original
  // one there until it is put back below.
  const getContext = await page.evaluateHandle(() => HTMLCanvasElement.prototype.getContext)
  await page.evaluate(() => {
    HTMLCanvasElement.prototype.getContext = () => {
      throw new Error('no canvas')
    }
  })
  await drawing.click()
  const message = page.getByText('Ошибка в разделе «Редактор»')
  await expect(message).toBeVisible()
  // The failure must stay in its own tab: the text page takes the focus as usual, and the message
  // goes with the drawing.
  await words.click()
  await expect(page.locator('.ProseMirror')).toBeFocused()
  await expect(message).toBeHidden()
  await page.evaluate(own => {
    HTMLCanvasElement.prototype.getContext = own
  }, getContext)
  await drawing.click()
  await readyCanvas(page)
})

test('the canvas keeps its menu in sight, and the words of a pasted web page', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  // The pointer hasn't been over it yet.
  await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', '<p>Чай</p><img src="https://tea.example/leaf.png">')
    clipboardData.setData('text/plain', 'Чай')
    const init = { bubbles: true, cancelable: true, clipboardData }
    document.activeElement?.dispatchEvent(new ClipboardEvent('paste', init))
  })
  await expect.poll(() => storedIds(page, id)).toHaveLength(1)

  const place = await page.locator('[data-canvas-surface]').boundingBox()
  // The bottom right corner of the canvas. A menu that opened down and to the right from there
  // would be cut off, and a ratio of 1 demands the whole of it.
  const corner = [(place?.x ?? 0) + (place?.width ?? 0), (place?.y ?? 0) + (place?.height ?? 0)]
  await page.mouse.click(corner[0]! - 5, corner[1]! - 5, { button: 'right' })
  await expect(page.locator('.context-menu')).toBeInViewport({ ratio: 1 })
  await page.keyboard.press('Escape')

  // By this key the drawing is only looked at, until somebody takes a tool.
  await page.keyboard.press('Alt+KeyR')
  await drawBox(page, 0, 0)
  await expect.poll(() => storedIds(page, id)).toHaveLength(2)
})

test('whoever comes to a drawing has the keys on it, and sees it whole beside the shapes', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  const canvas = page.locator('.excalidraw-container')
  await canvas.press('Control+Shift+KeyK')
  const search = page.getByRole('textbox', { name: 'Поиск фигуры' })
  await expect(search).toBeFocused()
  await page.locator('[data-workspace-tab]').first().click()
  await expect(page.locator('.ProseMirror')).toBeFocused()
  // The second box ends at 1900 + 100 = 2000, wider than the canvas has room for, so the drawing
  // has to be made smaller to be seen whole.
  await storeBody(page, id, [box('a', 0), box('b', 1900)])
  await page.locator('[data-workspace-tab]').last().click()
  await expect(canvas).toBeFocused()
  // It is opened anew.
  await reload(page)
  await expect(search).toBeVisible()
  await expect(canvas).toBeFocused()
  const sidebar = await page.locator('.sidebar').boundingBox()
  const surface = await page.locator('[data-canvas-surface]').boundingBox()
  // The width that the sidebar leaves to the drawing, counted from the canvas's left edge like the
  // columns below.
  const free = (sidebar?.x ?? 0) - (surface?.x ?? 0)
  // The view may still be moving, so all three checks are repeated together. The last one compares
  // the margins: with 800 pixels free and a drawing from 40 to 760, first + last - free is 0,
  // which means it is centred.
  await expect(async () => {
    const { first, last } = await drawnColumns(page)
    expect(first).toBeGreaterThan(0)
    expect(last).toBeLessThan(free)
    expect(Math.abs(first + last - free)).toBeLessThan(4)
  }).toPass()

  await drawBox(page, 0, 0)
  const shapes = async () => (await storedIds(page, id)).length
  await expect.poll(shapes).toBe(3)
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(shapes).toBe(2)
  await page.keyboard.press('Control+KeyY')
  await expect.poll(shapes).toBe(3)
  // The whiteboard would tell of a key that does nothing here.
  await page.keyboard.press('Control+KeyP')
  await expect(page.getByText(/command palette/i)).toBeHidden()

  await page.mouse.move(...(await center(page)))
  // This scrolls the drawing far out of sight, which is when the button for the way back is
  // needed.
  await page.mouse.wheel(0, 5000)
  await page.getByRole('button', { name: 'Вернуться к содержимому' }).click()
  await expect(canvas).toBeFocused()
})

test('the drawing stays in sight while a colour is taken from it', async ({ app: { page } }) => {
  await newDiagram(page)
  await drawBox(page, 0, 0)
  await page.keyboard.press('KeyI')
  const layer = page.locator('.excalidraw-eye-dropper-backdrop')
  // The layer for picking lies over the whole drawing, so any colour of its own would change what
  // one sees below it.
  await expect(layer).toHaveCSS('background-color', 'rgba(0, 0, 0, 0)')
})

test('an undo takes a shape back to where the arrow keys have moved it from', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  await drawBox(page, 0, 0)
  // The box must be stored before its place is read, as place answers 0 for an empty scene.
  await expect.poll(() => storedIds(page, id)).toHaveLength(1)
  const place = async () => (await storedElements(page, id))[0]?.x ?? 0
  const start = await place()
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Shift+ArrowRight')
  // The plain key moves by 1 and the one with Shift by 5. Each is an undo step of its own, so the
  // first undo leaves 1 and the second none.
  await expect.poll(place).toBe(start + 6)
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(place).toBe(start + 1)
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(place).toBe(start)
})

test('an arrow stays at the edge of a box that grows with its text', async ({ app: { page } }) => {
  const id = await newDiagram(page)
  // It grows already when the writing begins.
  await drawBox(page, 0, 0, 'Ромб')
  const place = await page.locator('[data-canvas-surface]').boundingBox()
  // The diamond covers 260 to 320 across and 60 to 120 down, so its lower tip is at 290, 120. The
  // arrow starts 4 pixels below it, and that is the gap expected later.
  const [x, y] = [(place?.x ?? 0) + 290, (place?.y ?? 0) + 124]
  await page.keyboard.press('KeyA')
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x, y + 200, { steps: 4 })
  await page.mouse.up()
  // 34 above the arrow's start is 90, the middle of the diamond, so the double click writes into
  // the shape.
  await page.mouse.dblclick(x, y - 34)
  await expect(page.locator('.excalidraw-wysiwyg')).toBeFocused()
  await page.keyboard.type('ok')
  await page.keyboard.press('Escape')
  const distance = async (former: number) => {
    const elements = await storedElements(page, id)
    const [box, arrow] = ['diamond', 'arrow'].map(kind =>
      elements.find(({ type }) => type === kind),
    )
    // While one of the two shapes isn't stored yet, the result is undefined and the poll goes on.
    // The first value proves that the box has really grown; otherwise an unchanged gap would say
    // nothing.
    return box && arrow && [box.height > former, Math.round(arrow.y - box.y - box.height)]
  }
  await expect.poll(() => distance(60)).toEqual([true, 4])
  await page.getByTitle('Очень большой').click()
  await expect.poll(() => distance(100)).toEqual([true, 4])
})

test('the keys go on in the drawing when the panel of a deleted shape has gone, and the one for the other pane draws nothing', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  await drawBox(page, 0, 0)
  // The click takes the keyboard into the panel, which disappears with the shape. The undo below
  // works only if the canvas has the keyboard again.
  await page.locator('.App-menu__left').getByTestId('color-top-pick-#e03131').click()
  await page.keyboard.press('Delete')
  await expect(page.locator('.App-menu__left')).toBeHidden()
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(() => storedIds(page, id)).toHaveLength(1)
  await page.locator('.App-menu__left').getByRole('button', { name: 'Удалить' }).click()
  await expect.poll(() => storedIds(page, id)).toHaveLength(0)
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(() => storedIds(page, id)).toHaveLength(1)

  await page.locator('.App-menu__left').getByRole('button', { name: 'Создать ссылку' }).click()
  const field = page.getByPlaceholder('Введите или вставьте ссылку')
  await expect(field).toBeInViewport({ ratio: 1 })
  await field.fill('https://tea.example')
  await field.press('Enter')
  // After the link is entered, Delete must mean the shape again and not the text of the field.
  await page.keyboard.press('Delete')
  await expect.poll(() => storedIds(page, id)).toHaveLength(0)
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(() => storedIds(page, id)).toHaveLength(1)

  // In the whiteboard, Ctrl with an arrow key adds a connected shape. Exactly 2 after the next box
  // means that this key has added none.
  await page.keyboard.press('Control+Alt+ArrowRight')
  await drawBox(page, 0, 1)
  await expect.poll(() => storedIds(page, id)).toHaveLength(2)

  // It can be drawn as a chart, which one chooses.
  await page.evaluate(() => navigator.clipboard.writeText('Room\tArea\nHall\t12\nBath\t5'))
  await page.keyboard.press('Control+KeyV')
  await page.locator('.ChartPreview').first().click()
  await expect.poll(async () => (await storedIds(page, id)).length).toBeGreaterThan(2)
  await page.keyboard.press('Control+KeyZ')
  // A chart consists of several shapes, but a single undo takes all of them away.
  await expect.poll(() => storedIds(page, id)).toHaveLength(2)
})

test('Escape takes the selection away, whatever the key before it opens elsewhere', async ({
  app: { page },
}) => {
  layRussianKeys(page)
  const id = await newDiagram(page)
  const panel = page.locator('.App-menu__left')
  const [x, y] = await center(page)
  // A frame has no colours that the key for them could show.
  await page.keyboard.type('а')
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + 90, y + 90, { steps: 4 })
  await page.mouse.up()
  // Each of these may open something that would swallow the next Escape. The search has an Escape
  // of its own for closing, so in every round the one after it has to take the selection away.
  for (const press of [
    () => page.keyboard.press('Control+Shift+KeyE'),
    () => page.keyboard.type('ы'),
    async () => {
      await page.keyboard.press('Control+KeyF')
      await expect(page.locator('.layer-ui__search input')).toBeFocused()
      await page.keyboard.press('Escape')
    },
  ]) {
    await page.keyboard.press('Control+KeyA')
    await expect(panel).toBeVisible()
    await press()
    await page.keyboard.press('Escape')
    await expect(panel).toBeHidden()
  }
  // There the panel is opened by a button.
  await page.setViewportSize({ width: 600, height: 600 })
  await page.keyboard.press('Control+KeyA')
  const narrow = page.locator('.App-mobile-menu')
  const bar = page.locator('.App-toolbar-content')
  await bar.getByRole('button', { name: 'Изменить' }).click()
  // It has the keyboard when the panel goes, and so has the one that deletes.
  await narrow.getByRole('button').first().click()
  await page.keyboard.press('Escape')
  await expect(narrow).toBeHidden()
  await page.keyboard.press('Control+KeyA')
  await bar.getByRole('button', { name: 'Удалить' }).click()
  await expect.poll(() => storedIds(page, id)).toHaveLength(0)
  // The button that deleted the shape had the keyboard. The undo arrives only if the canvas has
  // got it back.
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(() => storedIds(page, id)).toHaveLength(1)
})

test('a look at another page leaves all steps to undo, and dropped pictures are one of them', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  // Widths serve as names here: a drawn box is 60 wide, and the pictures get widths that nothing
  // else has.
  const widths = async () => (await storedElements(page, id)).map(({ width }) => Math.round(width))
  await drawBox(page, 0, 0)
  await dropPictures(page, 80, 90)
  await expect.poll(widths).toEqual([60, 80, 90])
  await drawBox(page, 0, 1)
  await expect.poll(widths).toEqual([60, 80, 90, 60])
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(widths).toEqual([60, 80, 90])

  await page.getByRole('button', { name: 'Увеличить' }).click()
  // The helper below compares the drawing before and after to the pixel, so the zoom has to come
  // to rest first.
  await standsStill(page)
  await lookAtAnotherPage(page)
  // The step undone before the look at the other page can still be redone after it, so the history
  // has outlived the change of tabs.
  await page.getByRole('button', { name: 'Шаг вперед' }).click()
  await expect.poll(widths).toEqual([60, 80, 90, 60])
  await page.keyboard.press('Control+KeyZ')
  // The first undo takes the second box, the next one both pictures at once, since they were
  // dropped together.
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(widths).toEqual([60])

  await bringPictures(page, 'paste', 70, 85)
  await expect.poll(widths).toEqual([60, 70, 85])

  // Once nothing can be taken back, pictures that nobody sees go.
  await page.keyboard.press('Control+KeyA')
  await page.keyboard.press('Delete')
  await expect.poll(widths).toEqual([])
  const pictures = async () => Object.keys((await storedScene(page, id)).files).length
  // The deletion could still be undone, so the files of the pictures have to stay in the scene.
  // Only closing the tab ends that.
  expect(await pictures()).toBeGreaterThan(0)
  await page.keyboard.press('Control+KeyW')
  await expect.poll(pictures).toBe(0)
})

test('who presses Redo again and again in a narrow drawing gets back what he drew, and no more', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  await page.setViewportSize({ width: 750, height: 700 })
  for (const row of [0, 1, 2]) await drawBox(page, row, 0)
  await expect.poll(() => storedIds(page, id)).toHaveLength(3)
  const drawn = await storedIds(page, id)
  await page.keyboard.press('Escape')
  for (let step = 0; step < 3; step++) await page.keyboard.press('Control+KeyZ')
  await expect.poll(() => storedIds(page, id)).toEqual([])
  const { x, y, width, height } = (await page
    .getByRole('button', { name: 'Шаг вперед' })
    .boundingBox())!
  // Clicks go to a fixed point, as a hand that doesn't move would send them. A locator would
  // follow the button if it shifted, and would hide that the pointer hits something else.
  for (let step = 0; step < 3; step++) await page.mouse.click(x + width / 2, y + height / 2)
  await expect.poll(() => storedIds(page, id)).toEqual(drawn)
})

test('a pen writes with the hand on the screen, and goes on writing after a look at another page', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  const { draw, lay, lift } = await penAndHand(page)
  const [x, y] = await center(page)
  const layHand = () => lay([x + 200, y + 150])
  // Five points lie 60 apart, from x - 200 to x + 40, so a stroke is 240 wide. The argument moves
  // it down and keeps the lines apart.
  const write = (down: number, meanwhile?: () => Promise<unknown>) =>
    draw(
      [0, 1, 2, 3, 4].map(step => [x - 200 + step * 60, y + down] as const),
      meanwhile,
    )
  const widths = async () => (await storedElements(page, id)).map(({ width }) => Math.round(width))
  await page.keyboard.press('KeyP')
  // Here the hand comes down while the pen writes, and in the second stroke it lies there already.
  // Two widths of 240 mean that it neither broke a stroke nor drew one.
  await write(0, layHand)
  await lift()
  await layHand()
  await write(40)
  await lift()
  await expect.poll(widths).toEqual([240, 240])

  await lookAtAnotherPage(page)
  await write(80)
  await expect.poll(widths).toEqual([240, 240, 240])
})

test('what is looked for on the canvas, and what fills it, lies under no panel', async ({
  app: { page },
}) => {
  await newDiagram(page)
  const surface = (await page.locator('[data-canvas-surface]').boundingBox())!
  // The word is put 80 pixels from the right edge, where the list of the search will open, so the
  // canvas has to move for it to be seen.
  await page.mouse.dblclick(surface.x + surface.width - 80, surface.y + 200)
  await page.keyboard.type('Склад')
  await page.keyboard.press('Escape')
  await choose(page, 'Поиск по холсту')
  await page.keyboard.type('Склад')
  await standsStill(page)
  const list = (await page.locator('.sidebar').boundingBox())!
  await expect.poll(async () => (await drawnColumns(page)).last).toBeLessThan(list.x - surface.x)
  // It glides on for a moment, and nothing else moves the canvas meanwhile.
  await page.waitForTimeout(300)
  await page.locator('.sidebar').getByRole('button', { name: 'Закрыть' }).click()

  // A click on an empty place gives the keyboard to the canvas before everything is selected and
  // the panel comes.
  await page.mouse.click(surface.x + 400, surface.y + surface.height - 20)
  await page.keyboard.press('Control+KeyA')
  await standsStill(page)
  const panel = (await page.locator('.App-menu__left').boundingBox())!
  await page.keyboard.press('Shift+Digit1')
  // From here to the right edge is the free part beside the panel. With left at 200 and a surface
  // of 1000, a drawing from 500 to 700 is centred, as 500 + 700 - 200 - 1000 is 0.
  const left = panel.x + panel.width - surface.x
  const distance = async () => {
    const { first, last } = await drawnColumns(page)
    return Math.abs(first + last - left - surface.width)
  }
  // The word is some pixels wider once its font is there.
  await expect.poll(distance).toBeLessThan(16)
})

test('a link on a shape leads to its page', async ({ app: { page } }) => {
  const id = await newDiagram(page)
  const link = await page.evaluate(async () => {
    const items = await window.api.invoke('items:list')
    const note = items.find(({ type }) => type === 'note')
    return `zelkora://${note?.project_id}/note/${note?.slug ?? note?.id}`
  })
  await storeBody(page, id, [{ ...box('a', 0), backgroundColor: '#a5d8ff', link }])
  // The shape stands in the middle then.
  await reload(page)
  await readyCanvas(page)
  // The sign of the link stands above the shape's right corner.
  const [x, y] = await center(page)
  // The box is 100 by 60, so its right upper corner is 50 right of the middle and 30 above it. The
  // point lies 2 further right and 8 higher.
  await page.mouse.move(x + 52, y - 38)
  await page.mouse.click(x + 52, y - 38)
  await expect(page.locator('.ProseMirror')).toBeVisible()
})

test('while large scans come into a drawing, the window goes on, and an undo means them', async ({
  app,
}) => {
  const { page } = app
  const id = await newDiagram(page)
  await drawBox(page, 0, 0)
  await page.keyboard.press('Escape')
  // A timer in the page notes the longest gap between two of its ticks. Whenever the page is busy
  // the ticks stay away, so a stop of 300 ms in 1500 ms gives a share of 0.2. The handle leaves
  // the object in the page, where the timer goes on changing it.
  const longestStop = await page.evaluateHandle(() => {
    const begun = performance.now()
    const stops = { longest: 0, last: begun, share: () => 0 }
    stops.share = () => stops.longest / (stops.last - begun)
    setInterval(() => {
      const now = performance.now()
      stops.longest = Math.max(stops.longest, now - stops.last)
      stops.last = now
    })
    return stops
  })
  await dropPictures(page, 4900, 5000, 5100)
  // The panel for the selection shows that the pictures have been placed, so the undo has
  // something of theirs to take back.
  await expect(page.getByText('Непрозрачность')).toBeVisible()
  await page.keyboard.press('Control+KeyZ')
  // The pictures are gone from the drawing, but their three files are stored all the same, which a
  // redo would need. That is why the whole scene is read here.
  await expect
    .poll(async () => {
      const { elements, files } = await storedScene(page, id)
      const left = elements.filter(({ isDeleted }) => !isDeleted)
      return [Object.keys(files).length, left.map(({ width }) => Math.round(width))]
    })
    .toEqual([3, [60]])
  expect(await longestStop.evaluate(stops => stops.share())).toBeLessThan(0.3)

  // Nor do they need anybody to wait for them.
  await dropPictures(page, 4800, 4810, 4820, 4830)
  await expect.poll(async () => (await storedElements(page, id)).length).toBe(5)
  await page.locator('[data-workspace-tab]').first().click()
  // Three files from before and the four new ones, though the tab was left as soon as the shapes
  // were stored.
  await expect.poll(async () => Object.keys((await storedScene(page, id)).files).length).toBe(7)

  // Whoever closes the window has them, too.
  await page.locator('[data-workspace-tab]').last().click()
  await readyCanvas(page)
  await dropPictures(page, 4840, 4850, 4860)
  await expect(page.getByText('Непрозрачность')).toBeVisible()
  // The restart follows while files may still be on their way. All 3 + 4 + 3 must be there
  // afterwards.
  await app.restart()
  expect(Object.keys((await storedScene(app.page, id)).files)).toHaveLength(10)
})

test('what is drawn while pictures still come is taken back before them, and leaves them whole', async ({
  app: { page },
}) => {
  const id = await newDiagram(page)
  const shapes = async () => {
    const elements = await storedElements(page, id)
    // A picture counts as true once it has its file, so a false in the list is one left without
    // it. Sorting goes by text, which puts rectangle before true.
    return elements.map(({ type, fileId }) => (type === 'image' ? Boolean(fileId) : type)).sort()
  }
  await dropPictures(page, 4900, 5000)
  await drawBox(page, 0, 1)
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(shapes).toEqual([true, true])
  await page.keyboard.press('Control+KeyY')
  await expect.poll(shapes).toEqual(['rectangle', true, true])
  await page.keyboard.press('Control+KeyZ')
  // The box goes first although the pictures were dropped before it and may have arrived after it;
  // the second undo takes both pictures.
  await page.keyboard.press('Control+KeyZ')
  await expect.poll(shapes).toEqual([])
  await page.keyboard.press('Control+KeyY')
  await expect.poll(shapes).toEqual([true, true])
})

const dropPictures = (page: Page, ...widths: number[]) => bringPictures(page, 'drop', ...widths)

async function bringPictures(page: Page, how: 'drop' | 'paste', ...widths: number[]) {
  const [clientX, clientY] = await center(page)
  await page.locator('canvas.interactive').evaluate(
    async (target, { how, widths, ...place }) => {
      // The pictures are made in the page, since the event needs real File objects. Each is a
      // black square, dark enough for drawnColumns, and its width sets it apart from the others.
      const dataTransfer = new DataTransfer()
      for (const width of widths) {
        const canvas = new OffscreenCanvas(width, width)
        canvas.getContext('2d')?.fillRect(0, 0, width, width)
        const picture = await canvas.convertToBlob({ type: 'image/jpeg' })
        dataTransfer.items.add(new File([picture], `${width}.jpg`, { type: picture.type }))
      }
      const init = { bubbles: true, cancelable: true }
      // Only a drop has a place, the middle of the canvas; a paste carries just the files.
      target.dispatchEvent(
        how === 'drop'
          ? new DragEvent(how, { ...init, ...place, dataTransfer })
          : new ClipboardEvent(how, { ...init, clipboardData: dataTransfer }),
      )
    },
    { how, widths, clientX, clientY },
  )
}

// Where the text stands: the box is on the left.
// The drawing looks as before then.
async function lookAtAnotherPage(page: Page): Promise<void> {
  const seen = await drawnColumns(page)
  await page.locator('[data-workspace-tab]').first().click()
  await expect(page.locator('.ProseMirror')).toBeFocused()
  await page.locator('[data-workspace-tab]').last().click()
  await readyCanvas(page)
  // The columns must be equal to the pixel, so zoom and scroll position have to survive the change
  // of tabs.
  await expect.poll(() => drawnColumns(page)).toEqual(seen)
}

async function hasInkOnTheRight(page: Page, png: Buffer): Promise<boolean> {
  return page.evaluate(async base64 => {
    // Arguments reach the page in serialised form, so the bytes travel as base64 and are unpacked
    // here.
    const bytes = Uint8Array.from(atob(base64), char => char.charCodeAt(0))
    const picture = await createImageBitmap(new Blob([bytes]))
    const { width, height } = picture
    const context = new OffscreenCanvas(width, height).getContext('2d')!
    context.drawImage(picture, 0, 0)
    return context.getImageData(width / 2, 0, width / 2, height).data.some(value => value < 100)
  }, png.toString('base64'))
}

// Where on the screen the drawing begins and ends, in pixels from the canvas's left edge.
async function drawnColumns(page: Page): Promise<{ first: number; last: number }> {
  // The static canvas has the shapes alone; selection frames are drawn on the interactive one
  // above it.
  return page.locator('canvas.static').evaluate(element => {
    const canvas = element as HTMLCanvasElement
    const { width, height, clientWidth } = canvas
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height)
    const columns: number[] = []
    // Each pixel takes four values and the first is red, so a value under 100 there counts as ink.
    // In a canvas 1000 wide, pixel 2340 lies in column 340.
    for (let at = 0; at < width * height; at++) if (data[at * 4]! < 100) columns.push(at % width)
    // A dense screen gives the canvas more pixels than it takes up on the page: 2000 shown at 1000
    // makes a scale of 0.5.
    const scale = clientWidth / width
    // Spreading so many columns into a single Math.min call could exceed the limit for arguments.
    // Without ink the start values remain, so first is the full width and last is 0.
    const [first, last] = columns.reduce(
      ([low, high], x) => [Math.min(low, x), Math.max(high, x)],
      [width, 0],
    )
    return { first: first * scale, last: last * scale }
  })
}

async function choose(page: Page, command: string): Promise<void> {
  await page.getByRole('button', { name: 'Действия' }).click()
  await page.getByRole('button', { name: command }).click()
}

async function center(page: Page): Promise<[number, number]> {
  const place = await page.locator('[data-canvas-surface]').boundingBox()
  return place ? [place.x + place.width / 2, place.y + place.height / 2] : [0, 0]
}

async function newDiagram(page: Page): Promise<string> {
  await leaveWelcome(page)
  await page.keyboard.press('Control+Shift+KeyN')
  await readyCanvas(page)
  return diagramId(page)
}

async function diagramId(page: Page): Promise<string> {
  return page.evaluate(async () => {
    // It takes the first diagram in the list, so a test must not have a second one. Without any,
    // the id is empty.
    const items = await window.api.invoke('items:list')
    return items.find(({ type }) => type === 'diagram')?.id ?? ''
  })
}

async function readyCanvas(page: Page): Promise<void> {
  await expect(page.getByRole('button', { name: 'Прямоугольник' })).toBeVisible()
}

async function drawBox(
  page: Page,
  row: number,
  column: number,
  kind = 'Прямоугольник',
): Promise<void> {
  const tools = page.getByRole('group', { name: 'Инструменты холста' })
  await tools.getByRole('button', { name: kind }).click()
  const place = await page.locator('[data-canvas-surface]').boundingBox()
  // Boxes are 60 wide and stand 90 apart, which leaves 30 between neighbours: row 0, column 1
  // begins at 350, 60 from the canvas's corner. The new shape stays selected, and several tests
  // press Delete or arrow keys right after.
  const [x, y] = [(place?.x ?? 0) + 260 + column * 90, (place?.y ?? 0) + 60 + row * 90]
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + 60, y + 60, { steps: 4 })
  await page.mouse.up()
}

function bodyOf(elements: object[]): string {
  const scene = { type: 'excalidraw', elements, appState: {}, files: {} } as const
  return serializeExcalidrawDiagramBody(scene)
}

// From outside.
async function storeBody(page: Page, id: string, elements: object[]): Promise<void> {
  const body = bodyOf(elements)
  // The whole body is replaced, and nothing is said of the text that the change began from.
  await page.evaluate(payload => window.api.invoke('items:update', payload), { id, body })
}

async function storedIds(page: Page, id: string): Promise<string[]> {
  return (await storedElements(page, id)).map(element => element.id)
}

/**
 * Only the fields that the tests read. The stored elements are cast to it unchecked, so a field
 * can be missing at run time.
 */
interface StoredShape {
  id: string
  type: string
  fileId?: string | null
  x: number
  y: number
  width: number
  height: number
  isDeleted: boolean
}

async function storedElements(page: Page, id: string): Promise<StoredShape[]> {
  const { elements } = await storedScene(page, id)
  // Deleted shapes can remain in the scene with a mark, so they are left out here. One without the
  // mark counts as present.
  return elements.filter(element => !element.isDeleted)
}

async function storedScene(page: Page, id: string) {
  const item = await page.evaluate(id => window.api.invoke('items:get', { id }), id)
  const scene = parseDiagramItemBody(item?.body)
  // An error instead of an empty scene, so that a test which expects no shapes can't pass on a
  // body that has no drawing at all.
  if (scene.kind === 'legacy') throw new Error('No scene is stored')
  return { ...scene.payload, elements: scene.payload.elements as StoredShape[] }
}

async function updatedAt(page: Page, id: string): Promise<string | undefined> {
  return page.evaluate(async id => (await window.api.invoke('items:get', { id }))?.updated_at, id)
}

/**
 * Of the same size each time and in one row from y = 0. The id isn't made unique, which the test
 * with a doubled element relies on.
 */
const box = (id: string, x: number) => ({ id, type: 'rectangle', x, y: 0, width: 100, height: 60 })
