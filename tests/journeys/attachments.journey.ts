/*
 * Follows a stored picture out of the app's window into a plain browser and onto the clipboard.
 * Both tests begin by saving a one-pixel picture through the page's bridge and work on with the
 * URL that the save returns. The first compares the colours drawn in both places, then listens on
 * another port for cookies. The second copies a figure as text and waits for its picture to join
 * it.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { chromium, type Page } from '@playwright/test'
import { startProgram } from '../program'
import { expect, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// One red point.
const GIF = 'R0lGODlhAQABAIAAAP8AAP///yH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='

/**
 * The new page needs a project to belong to, so this waits until one shows before it asks for the
 * list. The picture crosses over as base64, and inside the page each character that atob gives
 * becomes one byte.
 */
async function storePicture(page: Page) {
  await expect(page.getByText('Новый проект').first()).toBeVisible()
  return page.evaluate(async gif => {
    const [project] = await window.api.invoke('projects:list')
    const item = { type: 'note', title: 'Страница', project_id: project?.id ?? '' } as const
    const { id: itemId } = await window.api.invoke('items:create', item)
    const bytes = Uint8Array.from(atob(gif), letter => letter.charCodeAt(0))
    return window.api.invoke('attachments:save', { itemId, mime: 'image/gif', bytes })
  }, GIF)
}

// The colour that a page sees, drawn from the picture as it shows it and from its bytes.
const coloursIn = (page: Page, url: string) =>
  page.evaluate(async address => {
    const image = new Image()
    // Both handlers are in place before the address is set, so neither a quick load nor a failure
    // is missed. A failure rejects and ends the whole evaluation.
    const loaded = new Promise((resolve, reject) => {
      image.onload = resolve
      image.onerror = reject
    })
    image.src = address
    document.body.append(image)
    await loaded
    const bytes = await createImageBitmap(await (await fetch(address)).blob())
    return [image, bytes].map(source => {
      // Each source gets a canvas of its own, so one that draws nothing can't pass with the colour
      // left by the other. The single pixel gives red, green, blue and alpha.
      const context = document.createElement('canvas').getContext('2d')
      context?.drawImage(source, 0, 0)
      return [...(context?.getImageData(0, 0, 1, 1).data ?? [])]
    })
  }, url)

const RED = [255, 0, 0, 255]

test('a stored picture shows in the window and in a plain browser, and can be drawn on', async ({
  app,
}) => {
  const { url } = await storePicture(app.page)
  expect(await coloursIn(app.page, url)).toEqual([RED, RED])

  // The app has ended before a second program starts on the same home folder. The URL that the app
  // gave out must still work there.
  await app.kill()
  const program = await startProgram(app.home)
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  const page = await browser.newPage()
  await program.show(page)
  await page.waitForFunction(() => window.api)
  expect(await coloursIn(page, url)).toEqual([RED, RED])

  // Browsers send a cookie to every port of its host.
  const cookies: (string | undefined)[] = []
  const other = createServer(({ headers }, response) => {
    cookies.push(headers.cookie)
    response.end('<title>Another server</title>')
  }).listen(0)
  const { port } = other.address() as AddressInfo
  for (const host of ['127.0.0.1', 'localhost', 'zelkora.localhost']) {
    await page.goto(`http://${host}:${port}/`)
  }
  // Three hosts make at least three requests. Without this count, a server that was never reached
  // would pass the next check with an empty list.
  expect(cookies.length).toBeGreaterThan(2)
  expect(cookies.filter(Boolean)).toEqual([])
  other.close()
  await browser.close()
  await program.kill()
})

test('a copied picture reaches the clipboard beside its text, turned and for all programs', async ({
  app,
}) => {
  const { url } = await storePicture(app.page)
  const copied = await app.page.evaluate(async other => {
    const canvas = new OffscreenCanvas(20, 10)
    canvas.getContext('2d')?.fillRect(0, 0, 20, 10)
    const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
    // The host of an attachment's URL serves as the id of its item, so this picture joins the page
    // that already holds the first one.
    const picture = { itemId: new URL(other).host, mime: 'image/png', bytes }
    const { url: address } = await window.api.invoke('attachments:save', picture)
    const html = `<figure data-rotation="90"><img src="${address}" data-kind="figure"></figure>`
    window.addEventListener(
      'copy',
      event => {
        event.preventDefault()
        event.clipboardData?.setData('text/html', html)
        event.clipboardData?.setData('text/plain', 'Картинка')
      },
      { capture: true, once: true },
    )
    document.execCommand('copy')
    await window.api.invoke('attachments:copy-image', { url: address })
    // The copy event set only HTML and plain text, so the clipboard is read again every 50 ms
    // until a PNG is there. Nothing but the test's timeout ends the wait if it never comes.
    for (;;) {
      const [item] = await navigator.clipboard.read()
      if (item?.types.includes('image/png')) {
        const text = async (type: string) => (await item.getType(type)).text()
        const { width, height } = await createImageBitmap(await item.getType('image/png'))
        return {
          address,
          size: [width, height],
          html: await text('text/html'),
          text: await text('text/plain'),
        }
      }
      await new Promise(resolve => setTimeout(resolve, 50))
    }
  }, url)
  expect(copied.text).toBe('Картинка')
  expect(copied.html).toMatch(/<img src="data:image\/png;/)
  expect(copied.html).toContain(`data-zelkora-src="${copied.address}" data-kind="figure"`)
  // The canvas is 20 wide and 10 high; a quarter turn makes it 10 by 20.
  expect(copied.size).toEqual([10, 20])
})
