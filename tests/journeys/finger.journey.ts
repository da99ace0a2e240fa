import type { Locator } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// Somebody plans a day on a screen that he touches. No pointer comes before a press and shows what
// would take it, and a finger slips a little.

test('a tap presses what was in sight, opens what it slipped on, and plans an event', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    const checklist = [{ id: 'eggs', text: 'Eggs', done: false }]
    const task = { type: 'task', title: 'Cake', project_id: project?.id ?? '', checklist } as const
    await window.api.invoke('items:create', task)
  })
  const cake = () =>
    page.evaluate(async () => {
      const items = await window.api.invoke('items:list')
      const task = items.find(({ title }) => title === 'Cake')
      return [task?.status, task?.checklist?.length]
    })
  const view = (name: string) => page.getByRole('button', { name, exact: true }).first()

  // Where the button that finishes it comes into sight.
  await tap(view('Доска'), 0.5)
  const card = page.locator('.kanban-card')
  await card.hover()
  await expect(card.locator('.card-actions')).toBeVisible()
  const finish = await boxOf(card.locator('.card-actions').getByRole('button').first())
  await page.mouse.move(0, 0)
  await expect(card.locator('.card-actions')).toBeHidden()
  const { x, width } = await boxOf(card)
  await tap(card, (finish.x + finish.width / 2 - x) / width, 0.97)
  // So it opened, and its list lies beside it. The button that deletes an entry is out of sight.
  const entry = page.getByRole('textbox', { name: 'Eggs' })
  await expect(entry).toBeVisible()
  await tap(page.getByRole('button', { name: 'Удалить пункт' }), 0.5)
  await tap(entry, 0.3)
  await expect(entry).toBeFocused()
  expect(await cake()).toEqual(['todo', 1])

  await tap(view('Календарь'), 0.5)
  await tap(page.locator('.fc-timegrid-slot-lane').nth(20), 0.5)
  const field = page.locator('[data-event-add]')
  await expect(field).toBeFocused()
  // The keyboard of the screen leaves half of the window.
  await page.setViewportSize({ width: 1180, height: 400 })
  await expect(field).toBeInViewport()
  await page.keyboard.type('Dentist')
  await page.keyboard.press('Enter')
  const event = page.locator('.fc-event', { hasText: 'Dentist' })
  await expect(event).toBeVisible()

  await tap(view('Доска'), 0.5)
  await expect(entry).toBeHidden()
  await tap(card.filter({ hasText: 'Cake' }), 0.3, 0.5, 9)
  await expect(entry).toBeVisible()
})

async function boxOf(target: Locator) {
  // A view may still be on its way.
  let box = { x: 0, y: 0, width: 0, height: 0 }
  await expect(async () => {
    // Asked only once: right after that it can be drawn anew.
    const found = await target.boundingBox()
    expect(found).not.toBeNull()
    if (found) box = found
  }).toPass({ timeout: 5000 })
  return box
}

// At a part of its width and height.
async function tap(target: Locator, across: number, down = 0.5, slipPx = 0): Promise<void> {
  const box = await boxOf(target)
  const session = await target.page().context().newCDPSession(target.page())
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', slip?: number) => {
    const point = { x: box.x + box.width * across, y: box.y + box.height * down }
    const touchPoints = slip === undefined ? [] : [{ x: point.x + slip, y: point.y }]
    return session.send('Input.dispatchTouchEvent', { type, touchPoints })
  }
  await touch('touchStart', 0)
  if (slipPx) await touch('touchMove', slipPx)
  await touch('touchEnd')
  await session.detach()
}
