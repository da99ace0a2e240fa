/*
 * Pastes generated pictures into the text, edits them in the markup dialog with mouse, keyboard,
 * pen and hand, and then checks the pixels of the picture that results. Marks are placed in shown
 * pixels relative to the markup area, while colours are read in pixels of the stored image; the
 * 400 by 200 picture is small enough for the tests to use the same numbers for both. Since
 * applying replaces the picture some time after the click, the first check after it mostly polls.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'
import { penAndHand } from './pen-and-hand'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

const text = (page: Page) => page.locator('.ProseMirror')
const picture = (page: Page) => text(page).locator('figure img')
const area = (page: Page) => page.locator('.image-markup-area')

// No PNG of it is small enough to be stored.
async function pastePhotograph(page: Page): Promise<void> {
  await text(page).evaluate(async element => {
    const canvas = new OffscreenCanvas(4000, 3000)
    const context = canvas.getContext('2d')
    const pixels = new ImageData(canvas.width, canvas.height)
    // One call of getRandomValues fills at most 65,536 bytes. The 4000 by 3000 pixels take
    // 48,000,000 bytes, so this makes 733 calls, and subarray cuts the last one short at the end.
    for (let at = 0; at < pixels.data.length; at += 65_536) {
      crypto.getRandomValues(pixels.data.subarray(at, at + 65_536))
    }
    // Every fourth byte is alpha. Left random, it would let the noise be partly transparent.
    for (let at = 3; at < pixels.data.length; at += 4) pixels.data[at] = 255
    context?.putImageData(pixels, 0, 0)
    const photograph = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.8 })
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([photograph], 'photo.jpg', { type: 'image/jpeg' }))
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  })
  await expect(picture(page)).toBeVisible()
}

// Left half red, right half blue.
async function pastePicture(page: Page, scale = 1): Promise<void> {
  // The scale is passed as an argument because the function runs in the page and can't see
  // variables of the test. At 4 the canvas is 1600 by 800, and the halves are still drawn in units
  // of 400 by 200.
  await page.evaluate(async scale => {
    const canvas = new OffscreenCanvas(400 * scale, 200 * scale)
    const context = canvas.getContext('2d')
    if (!context) throw new Error()
    context.scale(scale, scale)
    for (const [x, color] of [
      [0, 'red'],
      [200, 'blue'],
    ] as const) {
      context.fillStyle = color
      context.fillRect(x, 0, 200, 200)
    }
    const png = await canvas.convertToBlob()
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })])
  }, scale)
  // This goes through the real clipboard, so the text must have the focus by now.
  await page.keyboard.press('Control+KeyV')
  await expect(picture(page)).toBeVisible()
}

/**
 * Both points count from the top left corner of the markup area. Its box is read for each drag, as
 * a cut or another picture can change its place and size. The steps between make it a movement
 * rather than a jump.
 */
const drag = async (page: Page, from: [number, number], to: [number, number]) => {
  const { x = 0, y = 0 } = (await area(page).boundingBox()) ?? {}
  await page.mouse.move(x + from[0], y + from[1])
  await page.mouse.down()
  await page.mouse.move(x + to[0], y + to[1], { steps: 5 })
  await page.mouse.up()
}

/**
 * Fetches the file behind the picture and decodes it, so x and y count in its own pixels, however
 * wide it is shown. The result is red, green and blue without alpha; without a context it is an
 * empty list, which equals no colour.
 */
const colourAt = (page: Page, x: number, y: number) =>
  picture(page).evaluate(
    async (image, [x, y]) => {
      const bitmap = await createImageBitmap(
        await (await fetch((image as HTMLImageElement).src)).blob(),
      )
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')
      context?.drawImage(bitmap, 0, 0)
      return [...(context?.getImageData(x, y, 1, 1).data ?? [])].slice(0, 3)
    },
    [x, y] as const,
  )

test('a picture is cut and drawn on, and what is blackened is gone for good', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await pastePicture(page)
  const edit = async () => {
    await picture(page).click()
    await page.getByRole('button', { name: 'Редактировать', exact: true }).click()
    await expect(area(page)).toBeVisible()
  }
  const apply = () => page.getByTestId('image-markup-apply').click()
  const address = async () => (await picture(page).getAttribute('src')) ?? ''
  // Collects the address of each version that still shows what is blackened later: as pasted, as
  // cut, and as drawn on.
  const before = [await address()]

  await edit()
  // Keeps x from 100 to 300, which is 100 pixels of red and 100 of blue. In the new picture x = 5
  // is therefore red and x = 195 blue.
  await drag(page, [100, 0], [300, 200])
  // A hand that slips costs no frame.
  await drag(page, [150, 50], [152, 51])
  await apply()
  await expect(area(page)).toBeHidden()
  await expect.poll(() => colourAt(page, 5, 5)).toEqual([255, 0, 0])
  await expect.poll(() => colourAt(page, 195, 5)).toEqual([0, 0, 255])
  before.push(await address())

  await edit()
  await page.getByRole('tab', { name: 'Рисовать' }).click()
  await page.getByTestId('image-markup-tool-text').click()
  await area(page).click({ position: { x: 10, y: 10 } })
  await page.keyboard.type('Вход')
  await page.keyboard.press('Enter')
  await page.getByTestId('image-markup-tool-line').click()
  await drag(page, [10, 150], [150, 150])
  await drag(page, [10, 100], [150, 100])
  // A page below the dialog hears none of it.
  await page.keyboard.press('Control+KeyZ')
  await page.getByRole('tab', { name: 'Обрезать' }).click()
  await drag(page, [0, 20], [200, 200])
  await apply()
  await expect(area(page)).toBeHidden()
  // The cut took 20 pixels off the top, so the line drawn at y = 150 is now at 130. The one at y =
  // 100 would be at 80, where the red of the picture shows that Control+Z took it back.
  await expect.poll(() => colourAt(page, 50, 130)).toEqual([220, 38, 38])
  expect(await colourAt(page, 50, 80)).toEqual([255, 0, 0])

  before.push(await address())
  await edit()
  await page.getByRole('tab', { name: 'Скрыть секрет' }).click()
  await page.getByTestId('image-markup-tool-rect').click()
  await drag(page, [0, 0], [100, 100])
  await apply()
  await page.getByRole('button', { name: 'Замазать необратимо' }).click()
  await expect(area(page)).toBeHidden()
  await expect.poll(() => colourAt(page, 20, 20)).toEqual([0, 0, 0])
  // Hiding the secret in the newest version isn't enough: the files of all three earlier ones must
  // stop being served.
  for (const src of before) {
    await expect.poll(() => page.evaluate(async src => (await fetch(src)).status, src)).toBe(404)
  }
  await text(page).press('Control+KeyZ')
  // Undo in the text must not bring back a picture from before the blackening.
  expect(await colourAt(page, 20, 20)).toEqual([0, 0, 0])

  await app.restart()
  // The restart brings a new window, so this reads app.page and not the page taken at the start.
  await expect.poll(() => colourAt(app.page, 20, 20)).toEqual([0, 0, 0])
})

test('what a large photograph shows can be hidden', async ({ app }) => {
  test.slow()
  const { page } = app
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await pastePhotograph(page)
  await picture(page).click()
  await page.getByRole('button', { name: 'Редактировать', exact: true }).click()
  await expect(area(page)).toBeVisible()
  await page.getByRole('tab', { name: 'Скрыть секрет' }).click()
  await page.getByTestId('image-markup-tool-rect').click()
  await drag(page, [20, 20], [300, 300])
  await page.getByTestId('image-markup-apply').click()
  await page.getByRole('button', { name: 'Замазать необратимо' }).click()
  await expect(area(page)).toBeHidden()
  await expect(picture(page)).toHaveAttribute('src', /\.jpg$/)
  // The drag is in shown pixels, this point in stored ones. With 4000 stored pixels across, 500 is
  // shown at an eighth of the width, which lies between 20 and 300 for any shown width from 160 to
  // 2400.
  expect(await colourAt(page, 500, 500)).toEqual([0, 0, 0])
})

test('half of a picture that is wider than its page is shown half as wide', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await pastePicture(page, 4)
  const shownWidth = () => picture(page).evaluate(({ clientWidth }) => clientWidth)
  const before = await shownWidth()
  await picture(page).click()
  await page.getByRole('button', { name: 'Редактировать', exact: true }).click()
  await expect(area(page)).toBeVisible()
  const { width = 0, height = 0 } = (await area(page).boundingBox()) ?? {}
  // Starting 5 pixels inside keeps both corners within the area, and the frame is still exactly
  // half as wide as the picture.
  await drag(page, [5, 5], [5 + width / 2, height - 5])
  await page.getByTestId('image-markup-apply').click()
  await expect(area(page)).toBeHidden()
  // Rounding to whole pixels may cost a little, so less than 3 pixels of difference will do.
  expect(Math.abs((await shownWidth()) - before / 2)).toBeLessThan(3)
})

test('Enter places a text on a picture, and Undo takes back marks, however often they are pressed', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await pastePicture(page)
  await picture(page).click()
  await page.getByRole('button', { name: 'Редактировать', exact: true }).click()
  await page.getByRole('tab', { name: 'Рисовать' }).click()
  await page.getByTestId('image-markup-tool-text').click()
  await area(page).click({ position: { x: 10, y: 10 } })
  await page.keyboard.type('Вход')
  await page.keyboard.press('Enter')
  const button = (name: string) =>
    page.getByRole('dialog').getByRole('button', { name, exact: true })
  await expect(button('Отменить')).toBeEnabled()
  await page.keyboard.press('Enter')
  // Had the second Enter pressed Undo, there would be a mark to bring back and this button would
  // be enabled.
  await expect(button('Вернуть')).toBeDisabled()
  const { x = 0, y = 0 } = (await button('Отменить').boundingBox()) ?? {}
  // Raw clicks at a fixed place, because a click on the locator would wait for the button to be
  // enabled. The first takes back the only mark and the second meets a disabled button, which must
  // leave the mark ready to be brought back.
  for (let press = 0; press < 2; press++) await page.mouse.click(x + 5, y + 5)
  await expect(button('Вернуть')).toBeEnabled()
  await expect(button('Отменить')).toBeDisabled()
})

test('what a pen blackens is hidden also where a hand lies on the picture', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await pastePicture(page)
  await picture(page).click()
  await page.getByRole('button', { name: 'Редактировать', exact: true }).click()
  await page.getByRole('tab', { name: 'Скрыть секрет' }).click()
  await page.getByTestId('image-markup-tool-rect').click()
  const { x, y } = (await area(page).boundingBox())!
  const { draw, lay, lift } = await penAndHand(page)
  // The pen goes diagonally over a square of 100 by 100 that starts at left, and meanwhile is
  // handed to draw as what the hand does during the stroke.
  const blacken = (left: number, meanwhile: () => Promise<unknown>) =>
    draw(
      [0, 40, 100].map(step => [x + left + step, y + step] as const),
      meanwhile,
    )
  const layHand = () => lay([x + 380, y + 180])
  // The hand comes down during the first stroke; for the second it lies there already and is
  // lifted during it.
  await blacken(0, layHand)
  await lift()
  await layHand()
  await blacken(200, lift)
  await page.getByTestId('image-markup-apply').click()
  await page.getByRole('button', { name: 'Замазать необратимо' }).click()
  await expect(area(page)).toBeHidden()
  for (const x of [90, 290]) expect(await colourAt(page, x, 90)).toEqual([0, 0, 0])
  // This point lies between the second square, which ends at x = 300, and the hand at 380. Still
  // blue, it shows that the hand has not stretched a mark.
  expect(await colourAt(page, 350, 150)).toEqual([0, 0, 255])
})
