/*
 * Brings up messages by deleting tasks, then drops things at the place where a message lies: a
 * card with the mouse, a waiting task by touch, and a file from outside. Each drop is checked by
 * what it did to the stored task or to the text. The last part presses a view button and the
 * message's own button in quick succession while the page is busy. The parts build on each other:
 * the final undo takes back the date that the touch drop has set.
 */
import { writeFileSync } from 'node:fs'
import type { Locator } from '@playwright/test'
import { expect, leaveWelcome, standsStill, test } from './app'
import { dropFiles } from './drop-files'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('what is dropped where a message lies lands behind it, and its button has the next press', async ({
  app: { files, page },
}) => {
  await leaveWelcome(page)
  const text = page.locator('.ProseMirror')
  await text.fill('first')
  // The empty lines give the file a place to land further down, so that landing at the top would
  // show: the first line must still read "first" afterwards.
  for (let line = 0; line < 20; line++) await page.keyboard.press('Enter')
  await page.keyboard.press('Control+Home')
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    for (const title of ['one', 'two', 'card', 'plan'])
      await invoke('items:create', { type: 'task', title, project_id: project?.id ?? '' })
  })
  // Reads the task from the store over the bridge, not from what the view shows.
  const task = (name: string) =>
    page.evaluate(async name => {
      const items = await window.api.invoke('items:list')
      return items.find(({ title }) => title === name)
    }, name)
  const view = (name: string) => page.getByRole('button', { name, exact: true }).first()
  const message = page.locator('.toast-item').last()
  const undo = message.getByRole('button', { name: 'Отменить' })
  // As long as the keyboard is there, it doesn't go.
  const keep = () => undo.focus()
  async function remove(row: Locator) {
    await row.click({ button: 'right' })
    await page.getByRole('menu').getByText('Удалить…').click()
    await page.getByRole('dialog').getByRole('button', { name: 'Удалить' }).click()
    await keep()
    // The places of cards and message are measured next, so nothing may still be moving.
    await standsStill(page)
  }

  await view('Доска').click()
  const card = (name: string) => page.locator('.kanban-card', { hasText: name })
  await remove(card('one'))
  // The column comes from x and the height from the message, so the card is let go in the second
  // column, level with the message.
  const { x } = await middleOf(page.locator('.kanban-droppable').nth(1))
  const { y } = await middleOf(message)
  await card('card').hover()
  await page.mouse.down()
  await page.mouse.move(x, y, { steps: 5 })
  await page.mouse.up()
  await expect.poll(async () => (await task('card'))?.status).toBe('in_progress')

  await view('Календарь').click()
  const waiting = (name: string) => page.locator('.tray-chip', { hasText: name })
  await remove(waiting('two'))
  const devtools = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Point[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints })
  await touch('touchStart', await middleOf(waiting('plan')))
  // A finger that moves sooner scrolls.
  await page.waitForTimeout(1100)
  await touch('touchMove', await middleOf(message))
  // The end of a touch is sent with an empty list of points.
  await touch('touchEnd')
  await expect.poll(async () => (await task('plan'))?.scheduled_at).toBeTruthy()

  await view('Документы').click()
  await keep()
  writeFileSync(`${files}/plan.pdf`, 'x')
  await dropFiles(page, [`${files}/plan.pdf`], await middleOf(message))
  await expect(text.locator('.note-file-chip')).toBeVisible()
  await expect(text.locator('> :first-child')).toHaveText('first')

  // The window still draws what the press before has brought.
  await keep()
  await page.evaluate(() => {
    // Holds up the page's thread until 500 ms after the first click, so the second press arrives
    // while that click is still being handled.
    const draw = ({ timeStamp }: Event) => {
      while (performance.now() - timeStamp < 500);
    }
    window.addEventListener('click', draw, { once: true })
  })
  // Both places are measured beforehand, since measuring between the presses would wait for the
  // busy page.
  const places = [await middleOf(view('Доска')), await middleOf(undo)]
  // All four events are sent in order without waiting for an answer in between: press and release
  // on the view button, then on Undo.
  await Promise.all(
    places.flatMap(place =>
      (['mousePressed', 'mouseReleased'] as const).map(type =>
        devtools.send('Input.dispatchMouseEvent', {
          type,
          ...place,
          button: 'left',
          clickCount: 1,
        }),
      ),
    ),
  )
  await expect.poll(async () => (await task('plan'))?.scheduled_at).toBeNull()
})

interface Point {
  x: number
  y: number
}

/**
 * An element without a box gives the point 0, 0 instead of an error.
 */
async function middleOf(target: Locator): Promise<Point> {
  const { x, y, width, height } = (await target.boundingBox()) ?? {
    x: 0,
    y: 0,
    width: 0,
    height: 0,
  }
  return { x: x + width / 2, y: y + height / 2 }
}
