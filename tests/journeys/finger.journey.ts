import type { Locator, Page } from '@playwright/test'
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

test('an event that is held moves, also beside others, and is pulled at its ends alone', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.getByRole('button', { name: 'Календарь', exact: true }).click()
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    const at = (hour: number, minute: number) => new Date(new Date().setHours(hour, minute, 0, 0))
    for (const [title, start, end] of [
      ['Anna', at(9, 30), at(10, 0)],
      ['Boris', at(15, 0), at(15, 30)],
    ] as const) {
      const times = { scheduled_at: start.toISOString(), scheduled_end_at: end.toISOString() }
      const task = { type: 'task', title, project_id: project?.id ?? '', all_day: false } as const
      await window.api.invoke('items:create', { ...task, ...times })
    }
  })
  const event = (title: string) => page.locator('.fc-event', { hasText: title })
  await expect(event('Anna').or(event('Boris'))).toHaveCount(2)
  const hours = () =>
    page.evaluate(async () => {
      const lessons = (await window.api.invoke('items:list')).filter(item => item.scheduled_at)
      return lessons
        .flatMap(item => [item.scheduled_at, item.scheduled_end_at])
        .map(time => new Date(time ?? '').toTimeString().slice(0, 5))
        .sort()
    })
  const [middle, start] = [0.5, 0.2]
  for (const [title, down, lane, expected] of [
    ['Boris', middle, '13:00', ['09:30', '10:00', '13:00', '13:30']],
    ['Boris', middle, '10:00', ['09:30', '10:00', '10:00', '10:30']],
    ['Anna', middle, '12:00', ['10:00', '10:30', '12:00', '12:30']],
    ['Anna', middle, '10:30', ['10:00', '10:30', '10:30', '11:00']],
    ['Anna', start, '10:00', ['10:00', '10:00', '10:30', '11:00']],
    ['Anna', start, '10:30', ['10:00', '10:30', '10:30', '11:00']],
  ] as const) {
    await carry(event(title), down, page.locator(`.fc-timegrid-slot-lane[data-time="${lane}:00"]`))
    await expect.poll(hours).toEqual(expected)
  }
  // In a narrow window the message of the last move lies across the day.
  await page.setViewportSize({ width: 900, height: 700 })
  await page.getByRole('button', { name: 'День' }).click()
  await carry(event('Boris'), middle, page.locator('.toast-item').last())
  await expect.poll(async () => (await hours()).at(-1)?.slice(0, 2)).toMatch(/^(1[5-9]|2)/)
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
  const { x, y, width, height } = await boxOf(target)
  const point = { x: x + width * across, y: y + height * down }
  const touch = await finger(target.page())
  await touch('touchStart', point)
  if (slipPx) await touch('touchMove', { ...point, x: point.x + slipPx })
  await touch('touchEnd')
}

// Straight up or down from a part of its height, to that of another thing.
async function carry(event: Locator, down: number, to: Locator): Promise<void> {
  const { x, y, width, height } = await boxOf(event)
  const end = await boxOf(to)
  const middle = x + width / 2
  const touch = await finger(event.page())
  await touch('touchStart', { x: middle, y: y + height * down })
  await expect(event.first()).toHaveClass(/fc-event-selected/)
  await touch('touchMove', { x: middle, y: end.y + end.height / 2 })
  await touch('touchEnd')
}

async function finger(page: Page) {
  const session = await page.context().newCDPSession(page)
  return async (
    type: 'touchStart' | 'touchMove' | 'touchEnd',
    point?: { x: number; y: number },
  ) => {
    await session.send('Input.dispatchTouchEvent', { type, touchPoints: point ? [point] : [] })
    if (type === 'touchEnd') await session.detach()
  }
}
