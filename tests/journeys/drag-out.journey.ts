/*
 * Drags things with real pointer events and checks where they land: a note pulled out of its row
 * as a file, and a paragraph let go on fields of the page it stands on. The first journey talks to
 * the browser through a CDP session, reads the file names in the page at dragstart, and at last
 * looks for the file on disk. The second uses plain mouse moves, and each of its drops starts from
 * the text that the one before has left.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'
import { makeTrouble, takeConnection } from './troubled-connection'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('a page leaves the window as a file', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const place = { type: 'note', project_id: project?.id ?? '', body_format: 'text' } as const
    await invoke('items:create', { ...place, title: 'смета.txt', body: 'Стол: 12' })
  })
  await page.getByRole('button', { name: 'Развернуть проект' }).click()
  const row = page.locator('[data-open-item]', { hasText: 'смета.txt' })
  const { x, y } = (await row.boundingBox()) ?? { x: 0, y: 0 }

  // The browser keeps the drag to itself instead of handing it to the desktop.
  const browser = await page.context().newCDPSession(page)
  await browser.send('Input.setInterceptDrags', { enabled: true })
  // CTRL is declared further down, which works because this default is evaluated only when the
  // test runs. Leaving the modifiers out, also through drag, means Ctrl; an explicit 0 means no
  // key.
  const mouse = (
    type: 'mousePressed' | 'mouseMoved' | 'mouseReleased',
    place: { x: number; y: number },
    modifiers = CTRL,
  ) =>
    browser.send('Input.dispatchMouseEvent', {
      type,
      ...place,
      button: 'left',
      buttons: type === 'mouseReleased' ? 0 : 1,
      clickCount: 1,
      modifiers,
    })
  // It listens before the hand moves: the browser lets keys and pointer overtake scripts.
  const nextDrag = () =>
    page.evaluateHandle(() => {
      const files = new Promise<string[]>(resolve => {
        // The files can be read only while the event is dispatched, so the names are taken at
        // once. On the window this comes after the bubbling handlers further down in the page.
        const names = ({ dataTransfer }: DragEvent) =>
          resolve([...(dataTransfer?.files ?? [])].map(file => file.name))
        window.addEventListener('dragstart', names, { once: true })
      })
      // evaluateHandle would wait for a bare promise. Inside an object it comes back still
      // pending, and drag awaits it after the moves.
      return { files }
    })
  const drag = async (from: { x: number; y: number }, modifiers?: number) => {
    const next = await nextDrag()
    await mouse('mousePressed', from, modifiers)
    // As long as a hand takes.
    await page.waitForTimeout(200)
    await mouse('mouseMoved', { ...from, x: from.x + 3 }, modifiers)
    await mouse('mouseMoved', { ...from, x: from.x + 30 }, modifiers)
    const names = await next.evaluate(({ files }) => files)
    await mouse('mouseReleased', from, modifiers)
    return names
  }
  const onRow = { x: x + 40, y: y + 10 }

  // A click whose request is slow on its way: its file must not join the drag that follows.
  await page.evaluate(() => {
    const link = Object.assign(document.createElement('a'), { href: '#', textContent: 'Ссылка' })
    link.style.cssText = 'position: fixed; inset: 50% auto auto 50%; z-index: 9999'
    // The event still bubbles up to the window, so the names resolve to an empty list although no
    // drag begins. A file left over from the click would show up there.
    link.addEventListener('dragstart', event => event.preventDefault())
    document.body.append(link)
  })
  const link = (await page.getByText('Ссылка', { exact: true }).boundingBox()) ?? { x: 0, y: 0 }
  await takeConnection(page)
  await makeTrouble(page, 'stall', 100)
  await mouse('mousePressed', onRow)
  await mouse('mouseReleased', onRow)
  expect(await drag({ x: link.x + 5, y: link.y + 5 }, 0)).toEqual([])
  await expect(page.locator('[data-workspace-tab]', { hasText: 'смета.txt' })).toBeVisible()

  // On a busy machine a hand can be too quick for it.
  await expect.poll(() => drag(onRow)).toEqual(['смета.txt'])
  const folder = join(app.home, 'dragged')
  const content = () => {
    // Without the folder the list is empty, the content is undefined and the poll goes on. The
    // recursive listing gives relative paths, so the ending finds the file at any depth.
    const files = existsSync(folder) ? readdirSync(folder, { recursive: true }) : []
    const name = files.find(each => String(each).endsWith('смета.txt'))
    return name && readFileSync(join(folder, String(name)), 'utf8')
  }
  await expect.poll(content).toBe('Стол: 12')
})

const CTRL = 2

test('a paragraph that is let go on the title stays in the text, too, and on a field of a block goes beside that', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [item] = await window.api.invoke('items:list')
    const pixel =
      'data:image/gif;base64,R0lGODlhAQABAIAAAP8AAP///yH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='
    const body = [
      '<p>Grandmother baked bread</p><p>Last one</p>',
      '<div class="note-section"><div class="note-section-header"></div><div class="note-section-body"><p>inside</p></div></div>',
      `<figure class="note-img-figure"><img width="300" src="${pixel}"><figcaption class="note-img-caption">wood</figcaption></figure>`,
      '<div class="note-code-block" data-lang="plaintext" data-lang-pinned="true"><span class="note-code-source-store">code</span></div>',
    ]
    await window.api.invoke('items:update', { id: item?.id ?? '', body: body.join('') })
  })
  const paragraph = page.locator('.ProseMirror').getByText('Grandmother baked bread')
  await paragraph.click({ clickCount: 3 })
  // Both boxes are measured at each call because a drop can shift the layout. The short way up
  // with the button held starts the drag of the selected text; only then does the pointer go to
  // the target.
  const dropOn = async (title: Locator) => {
    const [from, to] = [await paragraph.boundingBox(), await title.boundingBox()]
    await page.mouse.move((from?.x ?? 0) + 40, (from?.y ?? 0) + 8)
    await page.mouse.down()
    await page.mouse.move((from?.x ?? 0) + 40, (from?.y ?? 0) - 4, { steps: 3 })
    await page.mouse.move((to?.x ?? 0) + 8, (to?.y ?? 0) + 12, { steps: 8 })
    await page.mouse.up()
  }
  const title = page.getByLabel('Заголовок страницы').last()
  await dropOn(title)
  await expect(title).toHaveValue(/Grandmother/)
  await expect(page.locator('.ProseMirror p').first()).toHaveText('Grandmother baked bread')

  await paragraph.click({ clickCount: 3 })
  const section = page.getByLabel('Название секции')
  await dropOn(section)
  await expect(page.locator('.note-section p')).toHaveText(['Grandmother baked bread', 'inside'])
  await expect(section).toBeEmpty()
  // The title got a copy, but here the paragraph has moved: it stands before the section's own
  // one, and no second one is left in the text.
  await expect(paragraph).toHaveCount(1)
  for (const [field, words] of [
    ['figcaption', 'wood'],
    ['.cm-content', 'code'],
  ] as const) {
    await paragraph.click({ clickCount: 3 })
    await dropOn(page.locator(field))
    await expect(page.locator(field)).toHaveText(words)
    await expect(paragraph).toHaveCount(1)
  }
})
