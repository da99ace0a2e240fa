/*
 * Plans tasks in the calendar as a user would, through Playwright, and checks the hours that come
 * out of it. Tests store their tasks with create or type them into the grid, then drag, type or
 * use menus. For a drag into the grid, slot turns a day and an hour into a point on the screen,
 * and drag takes an event or a task there. hours then reads the stored times back as local clock
 * times, mostly polled, as storing takes a moment. Dates are worked out from today or read from
 * the calendar, so the tests don't depend on the day they run.
 */
import type { Locator, Page } from '@playwright/test'
import type { Item } from '../../shared/records'
import { expect, leaveWelcome, standsStill, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// A day is planned: with what comes to mind, with tasks of the board, and otherwise than planned.

test('tasks get their time by typing and dragging, lose it again, and each step can be taken back', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.getByRole('button', { name: 'Календарь', exact: true }).click()

  // Typed for today.
  await page.getByRole('button', { name: 'Задача', exact: true }).click()
  await expect(page.getByText(/^Сегодня, \d+ /)).toBeVisible()
  await page.keyboard.type('Позвонить')
  await page.keyboard.press('Enter')
  await expect(event(page, 'Позвонить')).toBeVisible()
  // The focus has to return to the button that began the entry, so that the next one can be begun
  // by keyboard.
  await expect(page.getByRole('button', { name: 'Задача', exact: true })).toBeFocused()
  // Taken from the calendar itself, so the test and the grid mean the same day. The same text
  // serves to find the column for the drags below.
  const today = await page.locator('.fc-day-today').first().getAttribute('data-date')
  expect((await stored(page, 'Позвонить')).due_date).toBe(today)

  // A task of the board, onto ten o'clock, and from there to two.
  await create(page, { title: 'Смета', on_board: true })
  const chip = page.getByRole('region', { name: 'С доски' }).getByText('Смета')
  await drag(chip, await slot(page, today, '10:00'))
  // A task from the board gets half an hour when it is dropped, and it leaves the list beside the
  // calendar.
  await expect.poll(() => hours(page, 'Смета')).toBe('10:00–10:30')
  await expect(chip).toBeHidden()
  // Made longer by its lower edge.
  await event(page, 'Смета').hover()
  const edge = event(page, 'Смета').locator('.fc-event-resizer-end')
  await drag(edge, await slot(page, today, '11:00'))
  // Just a change is asked for, not a certain end. The key after it must bring back exactly the
  // half hour from before.
  await expect.poll(() => hours(page, 'Смета')).not.toBe('10:00–10:30')
  await page.keyboard.press('Control+Z')
  await expect.poll(() => hours(page, 'Смета')).toBe('10:00–10:30')
  // Moving keeps the length: half an hour from ten becomes half an hour from two.
  await drag(event(page, 'Смета'), await slot(page, today, '14:00'))
  await expect.poll(() => hours(page, 'Смета')).toBe('14:00–14:30')
  await page.keyboard.press('Control+Z')
  await expect.poll(() => hours(page, 'Смета')).toBe('10:00–10:30')

  // The key takes back the last step, whichever it was.
  await drag(event(page, 'Позвонить'), await slot(page, today, '12:00'))
  // This task had a day but no hour. Dropped into the grid it gets a full hour, unlike the one
  // that came from the board.
  await expect.poll(() => hours(page, 'Позвонить')).toBe('12:00–13:00')
  // Waits for the message and for the task to be back in the list, so that the next key doesn't
  // come before the step is done.
  const takeOff = async () => {
    await event(page, 'Смета').click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Снять дату' }).click()
    await expect(page.getByText('Расписание снято')).toBeVisible()
    await expect(chip).toBeVisible()
  }
  await takeOff()
  await page.keyboard.press('Control+Z')
  await expect.poll(() => hours(page, 'Смета')).toBe('10:00–10:30')
  // The last step was taken back and no more: the drag of the other task, which came before it,
  // still holds.
  expect(await hours(page, 'Позвонить')).toBe('12:00–13:00')
  await takeOff()

  // Without the mouse.
  const choose = async (from: Locator, action: string) => {
    await from.press('Shift+F10')
    await page.getByRole('menuitem', { name: action }).press('Enter')
  }
  await choose(page.getByRole('button', { name: 'Смета' }), 'Сегодня')
  // Kept from before, as the status has to differ after finishing and be this one again after the
  // undo.
  const { status } = await stored(page, 'Смета')
  await choose(event(page, 'Смета'), 'Отметить выполненной')
  await expect(event(page, 'Смета')).toBeFocused()
  // Several messages can be on the screen by now, each with a button to undo. The text picks the
  // one that belongs to this step.
  const told = page.locator('[data-toast-band] > *', { hasText: 'Задача выполнена · Смета' })
  await expect.poll(async () => (await stored(page, 'Смета')).status).not.toBe(status)
  await told.getByRole('button', { name: 'Отменить' }).click()
  await expect.poll(async () => (await stored(page, 'Смета')).status).toBe(status)
  await choose(event(page, 'Смета'), 'Снять дату')
  // The event that had the focus is gone from the grid, so the focus has to pass to the one that
  // is left.
  await expect(event(page, 'Позвонить')).toBeFocused()

  // What goes on past midnight is seen on both days of the week.
  const evening = new Date()
  // On a Sunday the part after midnight would fall into the next week, which isn't shown. Saturday
  // evening is taken then, so both parts are in view.
  if (evening.getDay() === 0) evening.setDate(evening.getDate() - 1)
  evening.setHours(22, 0, 0, 0)
  // Four hours from ten in the evening end at two in the morning, which makes one part on each
  // day.
  const night = new Date(evening.getTime() + 4 * 3600_000)
  const shift = { scheduled_at: evening.toISOString(), scheduled_end_at: night.toISOString() }
  await create(page, { title: 'Смена', on_board: true, all_day: false, ...shift })
  await expect(page.locator('.fc-event', { hasText: 'Смена' })).toHaveCount(2)

  // The wheel leads to the last of many tasks.
  for (let n = 0; n < 9; n++) await create(page, { title: `Разобрать ящик ${n}`, on_board: true })
  const tasks = page.getByRole('region', { name: 'С доски' }).getByRole('button', { name: 'ящик' })
  await expect(tasks).toHaveCount(9)
  // Makes sure that the list is longer than its space. Otherwise the wheel would prove nothing.
  await expect(tasks.last()).not.toBeInViewport()
  await tasks.first().hover()
  await page.mouse.wheel(0, 5000)
  await expect(tasks.last()).toBeInViewport()
})

test('hours are typed as one writes them', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  // setHours changes the new date and returns it as a number, from which the full hour of today is
  // made, in local time and then written in UTC.
  const at = (hour: number) => new Date(new Date().setHours(hour, 0, 0, 0)).toISOString()
  const times = { scheduled_at: at(14), scheduled_end_at: at(15), all_day: false }
  await create(page, { title: 'Смета', on_board: true, ...times })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByRole('button', { name: 'Смета', exact: true }).click()
  const due = page.getByRole('button', { name: /14:00/ })
  await due.click()
  // The press near the left edge lands on the hours, and the digits run on into the minutes: 1630
  // becomes 16:30.
  await page.getByLabel('Время окончания').click({ position: { x: 14, y: 12 } })
  await page.keyboard.type('1630')
  await page.keyboard.press('Enter')
  await expect.poll(() => hours(page, 'Смета')).toBe('14:00–16:30')
  await page.getByLabel('Время начала').click({ position: { x: 14, y: 12 } })
  await page.keyboard.type('1115')
  // Escape closes the panel like Enter above, and what was typed has to be stored all the same.
  await page.keyboard.press('Escape')
  await expect.poll(() => hours(page, 'Смета')).toBe('11:15–16:30')

  // A start behind the end moves that, while it is being pressed.
  await page.getByRole('button', { name: /11:15/ }).click()
  await page.getByLabel('Время начала').click({ position: { x: 14, y: 12 } })
  // 18:00 lies behind the end at 16:30, so the end is moved along. The digits typed into the end
  // right afterwards must not be overwritten by that.
  await page.keyboard.type('1800')
  await page.getByLabel('Время окончания').click({ position: { x: 14, y: 12 } })
  await page.keyboard.type('2130')
  await page.keyboard.press('Escape')
  await expect.poll(() => hours(page, 'Смета')).toBe('18:00–21:30')

  // On the way back to the board it doesn't stay behind over that.
  await page.getByRole('button', { name: /18:00/ }).click()
  await page.getByLabel('Время окончания').click({ position: { x: 14, y: 12 } })
  await page.keyboard.type('2245')
  // Leaves the note without Enter or Escape. The new end has to be stored nevertheless, and the
  // open panel has to go with the page it belongs to.
  await page.keyboard.press('Alt+ArrowLeft')
  await expect(page.getByRole('region', { name: 'Бэклог' })).toBeVisible()
  await expect(page.getByLabel('Время окончания')).toBeHidden()
  await expect.poll(() => hours(page, 'Смета')).toBe('18:00–22:45')
  await expect(page.locator('.card-open:focus')).toHaveAccessibleName('Смета')
})

test('several are typed one right after the other, each where it was pressed', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.getByRole('button', { name: 'Календарь', exact: true }).click()
  const next = page.getByRole('button', { name: 'Следующий период' })
  await next.click()
  const day = await page.locator('.fc-timegrid-col[data-date]').nth(5).getAttribute('data-date')
  const hoursOfDay = ['09:00', '11:00', '13:00', '15:00']
  // All points are worked out before anything is typed. They are used later without looking again,
  // so the grid must not move in between.
  const places = await Promise.all(hoursOfDay.map(hour => slot(page, day, hour)))
  const button = await next.boundingBox()
  if (!button) throw new Error('The calendar can not be turned')
  // Leaves an observer in the page and keeps a handle to its list. Whenever the page changes, the
  // first day in the head is noted if it differs from the last one noted. So even a week that is
  // shown just for a moment is recorded.
  const weeks = await page.evaluateHandle(() => {
    const seen: unknown[] = []
    const look = () => {
      const first = document.querySelector('.fc-col-header [data-date]')?.getAttribute('data-date')
      if (seen.at(-1) !== first) seen.push(first)
    }
    new MutationObserver(look).observe(document.body, { subtree: true, childList: true })
    return seen
  })
  // Nobody waits until the last one is stored, and many people press twice.
  for (const [index, { x, y }] of places.entries()) {
    // The first place is pressed twice, and its Enter comes twice below. Neither may lead to a
    // second entry or spoil the next.
    await page.mouse.click(x, y, { clickCount: index === 0 ? 2 : 1 })
    await page.keyboard.type(`Match ${index}`, { delay: 60 })
    await page.keyboard.press('Enter')
    if (index === 0) await page.keyboard.press('Enter')
  }
  // Nor does the calendar turn back by itself.
  await page.mouse.click(button.x + 8, button.y + 8)
  await page.mouse.click(places[0]?.x ?? 0, places[0]?.y ?? 0)
  await page.keyboard.type('Match 4', { delay: 60 })
  await page.keyboard.press('Enter')
  await expect(event(page, 'Match 4')).toBeVisible()
  // The first change notes the week that was shown, and turning notes the next one. A jump back
  // caused by an entry stored late would add a third.
  expect(await weeks.evaluate(seen => seen.length)).toBe(2)
  // Each entry must begin at the hour where it was pressed, for example "Match 2" at 13:00.
  for (const [index, hour] of hoursOfDay.entries()) {
    expect(await hours(page, `Match ${index}`)).toMatch(hour)
  }
})

test('two tasks are dragged from one place right after the other, and two presses take one back', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.getByRole('button', { name: 'Календарь', exact: true }).click()
  const titles = ['Смета', 'Отчёт']
  for (const title of titles) await create(page, { title, on_board: true })
  const tasks = page.getByRole('region', { name: 'С доски' })
  const chips = tasks.getByRole('button', { name: /Смета|Отчёт/ })
  await expect(chips).toHaveCount(2)
  // Their frames have a line below, too.
  const room = await chips.first().evaluate(chip => {
    const row = chip.parentElement as Element
    const { top } = row.getBoundingClientRect()
    return top + row.clientHeight - chip.getBoundingClientRect().bottom
  })
  expect(room).toBeGreaterThanOrEqual(1)
  // Measured once for both drags: when the first task has gone, the second has to have moved up to
  // the same place.
  const chip = await chips.first().boundingBox()
  const today = await page.locator('.fc-day-today').first().getAttribute('data-date')
  for (const [index, hour] of ['10:00', '12:00'].entries()) {
    const to = await slot(page, today, hour)
    await page.mouse.move((chip?.x ?? 0) + 20, (chip?.y ?? 0) + 10)
    // For the second task the count is two, as the browser counts quick presses in one place. It
    // has to be a drag nevertheless and not a double press.
    await page.mouse.down({ clickCount: index + 1 })
    await page.mouse.move(to.x, to.y, { steps: 12 })
    await page.mouse.up({ clickCount: index + 1 })
    await expect(chips).toHaveCount(1 - index)
  }
  // Of the two presses just the first may take a step back. One task returns to the list, while
  // the other keeps its time.
  await page.getByRole('button', { name: 'Отменить' }).last().dblclick()
  await expect(chips).toHaveCount(1)
  // Behind the message one would begin an event.
  await expect(page.locator('[data-event-add]')).toHaveCount(0)
})

test('a night that repeats ends on the next day, and never seems to begin there', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  // From a Sunday on, so that the next row of the month goes on with it.
  const evening = new Date()
  // Leads to a Sunday eight to fourteen days ahead. On a Wednesday, day 3, eleven days are added;
  // on a Sunday, day 0, fourteen.
  evening.setDate(evening.getDate() + 14 - evening.getDay())
  evening.setHours(20, 0, 0, 0)
  // Twelve hours after eight in the evening: the night ends at eight on Monday.
  const morning = new Date(evening.getTime() + 12 * 3600_000)
  const times = {
    scheduled_at: evening.toISOString(),
    scheduled_end_at: morning.toISOString(),
    all_day: false,
  }
  const { id } = await create(page, { title: 'Ночь', ...times })
  // The repeat is stored as JSON text, not as an object, and is added to the item after it was
  // made.
  const patch = { id, recurrence: '{"freq":"weekly","interval":1}' }
  await page.evaluate(patch => window.api.invoke('items:update', patch), patch)

  await page.getByRole('button', { name: 'Календарь', exact: true }).click()
  await page.getByRole('button', { name: 'Месяц' }).click()
  await page.getByRole('button', { name: 'Следующий период' }).click()
  const nights = page.locator('.fc-event', { hasText: 'Ночь' })
  // In the month the night is split between two rows. The part on which it begins shows the start,
  // and the part on which it ends shows a dash and the end, so the second doesn't look like an
  // event that begins at eight.
  await expect(nights.and(page.locator('.fc-event-start')).last()).toHaveText('20:00Ночь')
  await expect(nights.and(page.locator('.fc-event-end')).first()).toHaveText('–08:00Ночь')

  await nights.first().click()
  await page.getByRole('button', { name: /20:00/ }).click()
  // The end expected is the morning after the first night, as stored with the item, with the day
  // and month written in Russian.
  const lastDay = morning.toLocaleDateString('ru', { day: 'numeric', month: 'long' })
  await expect(page.getByText(`Конец${lastDay} ${morning.getFullYear()}`)).toBeVisible()
})

test('a month with an early hour stays in view, and a series moves as a whole', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  const now = new Date()
  // The first Wednesday of the month after the next one.
  const early = new Date(now.getFullYear(), now.getMonth() + 2, 1, 6, 45)
  // Adds the days that are missing up to Wednesday, which is day 3. If the month begins on a
  // Friday, (10 - 5) % 7 gives 5 and the date is the 6th; if it begins on a Wednesday, the rest is
  // 0 and it stays the 1st.
  early.setDate(1 + ((10 - early.getDay()) % 7))
  const item = await create(page, {
    title: 'Бассейн',
    scheduled_at: early.toISOString(),
    scheduled_end_at: new Date(early.getTime() + 30 * 60_000).toISOString(),
    all_day: false,
  })
  const recurrence = JSON.stringify({ freq: 'weekly', byWeekday: [3] })
  await page.evaluate(patch => window.api.invoke('items:update', patch), {
    id: item.id,
    recurrence,
  })

  await page.getByRole('button', { name: 'Календарь', exact: true }).click()
  await page.getByRole('button', { name: 'Месяц' }).click()
  for (let month = 0; month < 2; month++) {
    await page.getByRole('button', { name: 'Следующий период' }).click()
  }
  // Gives the weekday of each cell that holds an event. Noon is added because a bare date would be
  // read as UTC and could fall on the day before in local time.
  const days = () =>
    page
      .locator('.fc-daygrid-day', { has: page.locator('.fc-event') })
      .evaluateAll(cells => cells.map(cell => new Date(`${cell.dataset.date}T12:00`).getDay()))
  // A set leaves aside how many weeks are shown. If no event is in view it is empty, and the check
  // fails.
  await expect.poll(async () => new Set(await days())).toEqual(new Set([3]))

  // The second occurrence goes to Thursday, and all others with it.
  const second = page.locator('.fc-event', { hasText: 'Бассейн' }).nth(1)
  const cell = await page
    .locator('.fc-daygrid-day', { has: page.locator('.fc-event') })
    .nth(1)
    .boundingBox()
  if (!cell) throw new Error('The month is not shown')
  // One and a half widths from the left edge of the cell is the middle of the next one, so the
  // event moves by a day.
  await drag(second, { x: cell.x + cell.width * 1.5, y: cell.y + cell.height / 2 })
  await expect.poll(async () => new Set(await days())).toEqual(new Set([4]))
  await expect(page.getByText(/ → .* · вся серия$/)).toBeVisible()
  await page.keyboard.press('Control+Z')
  await expect.poll(async () => new Set(await days())).toEqual(new Set([3]))
  for (const view of ['Доска', 'Календарь']) {
    await page.getByRole('button', { name: view, exact: true }).click()
  }
  // The calendar has to come back to the month that was chosen. In the present month the series
  // hasn't begun yet, and the set would be empty.
  await expect.poll(async () => new Set(await days())).toEqual(new Set([3]))
})

test('what is dragged at night stays in view, though the grid begins with another hour then', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.getByRole('button', { name: 'Календарь', exact: true }).click()
  await page.getByRole('button', { name: 'Следующий период' }).click()
  const day = await page.locator('.fc-timegrid-col[data-date]').nth(2).getAttribute('data-date')
  for (const [title, hour] of [
    ['Поезд', '01:30'],
    ['Пересадка', '04:00'],
  ]) {
    // Without a time zone the text is read as local time, which is what the grid shows.
    const start = new Date(`${day}T${hour}`)
    const end = new Date(start.getTime() + 30 * 60_000).toISOString()
    const times = { scheduled_at: start.toISOString(), scheduled_end_at: end, all_day: false }
    await create(page, { title: `${title}`, ...times })
  }
  await event(page, 'Поезд').scrollIntoViewIfNeeded()
  await drag(event(page, 'Поезд'), await slot(page, day, '02:30'))
  // The first line of the grid follows the earliest event. When that goes from 01:30 to 02:30, the
  // grid begins with two o'clock and everything in it shifts, yet the moved event has to remain in
  // view.
  await expect(page.locator('.fc-timegrid-slot-lane').first()).toHaveAttribute('data-time', /^02/)
  await expect(event(page, 'Поезд')).toBeInViewport()
  await expect.poll(() => hours(page, 'Поезд')).toBe('02:30–03:00')

  // Another week begins with its first hour, until somebody scrolls.
  const next = page.getByRole('button', { name: 'Следующий период' })
  const firstHour = page.locator('.fc-timegrid-slot-lane').first()
  // So low a window can't show the whole day, which makes the grid scroll.
  await page.setViewportSize({ width: 1000, height: 440 })
  await next.click()
  // The week after has no events at night, so it begins with eight o'clock.
  await expect(firstHour).toHaveAttribute('data-time', /^08/)
  await expect(firstHour).toBeInViewport()
  await page.locator('.fc-timegrid-slots').hover({ position: { x: 90, y: 30 } })
  await page.mouse.wheel(0, 200)
  await expect(firstHour).not.toBeInViewport()
  await next.click()
  // A jump back to the first hour could come a moment after the turn. The check for its absence
  // would pass too early without this wait.
  await standsStill(page)
  await expect(firstHour).not.toBeInViewport()
  // Going to the month and back forgets where somebody had scrolled, and the week begins with its
  // first hour again.
  for (const view of ['Месяц', 'Неделя']) await page.getByRole('button', { name: view }).click()
  await expect(firstHour).toBeInViewport()
  // A turn of the wheel that moves nothing is none.
  await page.mouse.wheel(0, -200)
  const former = page.getByRole('button', { name: 'Предыдущий период' })
  // The calendar stands three weeks ahead by now, one from the beginning and two turned since. Two
  // back is the week with the train, and it must open at the event's early hour.
  for (let week = 0; week < 2; week++) await former.click()
  await expect(event(page, 'Поезд')).toBeInViewport()
})

test('Ctrl copies an event, also to where a message lies', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.getByRole('button', { name: 'Календарь', exact: true }).click()
  await page.getByRole('button', { name: 'Следующий период' }).click()
  const days = page.locator('.fc-timegrid-col[data-date]')
  const day = await days.nth(4).getAttribute('data-date')
  const at = (time: string) => new Date(`${day}T${time}`).toISOString()
  const times = { scheduled_at: at('10:00'), scheduled_end_at: at('11:00'), all_day: false }
  await create(page, { title: 'Йога', ...times })
  // Moving the event is what brings up the message that serves as the place to drop on below.
  await drag(event(page, 'Йога'), await slot(page, day, '12:00'))
  const told = page.locator('[data-toast-band] > *', { hasText: '→' })
  await expect(told).toBeVisible()

  // The message may still be sliding in, and its place is measured just once.
  await standsStill(page)
  const message = await told.boundingBox()
  if (!message) throw new Error('The message is gone')
  // The key is held from before the press until after the drop, so it counts at whatever moment
  // the app looks at it.
  await page.keyboard.down('Control')
  // The message lies over the calendar, but the drop has to reach the day beneath it.
  await drag(event(page, 'Йога'), { x: message.x + message.width / 2, y: message.y + 10 })
  await page.keyboard.up('Control')
  await expect(event(page, 'Йога (копия)')).toBeVisible()
  // The original keeps the time from its first move; just the copy went to the new place.
  expect(await hours(page, 'Йога')).toBe('12:00–13:00')
})

/**
 * Leaves out the mirror, the double that FullCalendar shows during a drag. An event can consist of
 * several parts, of which the first is taken.
 */
function event(page: Page, title: string): Locator {
  return page.locator('.fc-event:not(.fc-event-mirror)', { hasText: title }).first()
}

/**
 * Gives a point in the middle of the day and just below the line of the hour. The hour is written
 * as in the grid, "10:00" for the line "10:00:00". The point holds for the present scroll position
 * and isn't updated later.
 */
async function slot(page: Page, day: string | null, time: string) {
  const column = await page.locator(`.fc-timegrid-col[data-date="${day}"]`).boundingBox()
  const lane = await page.locator(`.fc-timegrid-slot-lane[data-time="${time}:00"]`).boundingBox()
  if (!column || !lane) throw new Error(`${time} is not shown`)
  return { x: column.x + column.width / 2, y: lane.y + 3 }
}

// By its upper edge: the hour under the pointer is the one where it begins.
async function drag(from: Locator, to: { x: number; y: number }): Promise<void> {
  const start = await from.boundingBox()
  if (!start) throw new Error('There is nothing to drag')
  const { mouse } = from.page()
  // Taken four pixels below its upper edge and let go three below the line that slot found, the
  // event lies with its edge almost on that line. Held by its middle, it would begin earlier than
  // the hour aimed at.
  await mouse.move(start.x + 20, start.y + 4)
  await mouse.down()
  await mouse.move(start.x + 30, start.y + 12, { steps: 4 })
  await mouse.move(to.x, to.y, { steps: 12 })
  await mouse.up()
}

/**
 * The given fields come last and so replace the defaults. They travel into the page as an
 * argument, which limits them to plain data. The result is the item as the app returned it, with
 * the id that later updates need.
 */
async function create(page: Page, fields: Partial<Item>): Promise<Item> {
  return page.evaluate(async given => {
    const [project] = (await window.api.invoke('projects:list')) as { id: string }[]
    const task = { type: 'task' as const, title: '', project_id: project?.id ?? '', ...given }
    return (await window.api.invoke('items:create', task as never)) as Item
  }, fields)
}

/**
 * Writes the stored times as local hours, for example "14:00–14:30". A time that isn't set leaves
 * its side empty, so a task without hours gives just the dash.
 */
async function hours(page: Page, title: string): Promise<string> {
  const { scheduled_at, scheduled_end_at } = await stored(page, title)
  return [scheduled_at, scheduled_end_at]
    .map(moment => moment && new Date(moment).toTimeString().slice(0, 5))
    .join('–')
}

async function stored(page: Page, title: string): Promise<Item> {
  const items = await page.evaluate(() => window.api.invoke('items:list'))
  // Compares the whole title, while event matches a part of the text. So "Йога" gives the original
  // here, even when its copy exists.
  const item = (items as Item[]).find(each => each.title === title)
  if (!item) throw new Error(`${title} is not stored`)
  return item
}
