/*
 * Plays random histories of tasks against a test backend and compares, minute by minute, how many
 * reminders are handed over with a small model of what should be due. `act` changes the backend
 * and the list `tasks` together, so the two must stay in step. The histories run in nights when
 * clocks or the year change.
 */
import { addDays } from 'date-fns'
import { afterAll, expect, it } from 'vitest'
import { randomOf } from '../../shared/editor/testing'
import { localTimeString } from '../../shared/schedule/days'
import { startTestBackend } from '../testing'

// Tasks are planned, moved and deleted by chance while the minutes pass. Each one is told of at its
// moment, or when it begins if it was planned too late for that, and never twice.

const MINUTE = 60_000
/**
 * Two runs for each of the four lead times below.
 */
const RUNS = 8

interface Task {
  id: string
  title: string
  startsAt: Date
  plannedAt: Date
  isDaily: boolean
}

const zone = process.env.TZ
afterAll(() => {
  process.env.TZ = zone
})

// The clocks change in these nights.
it.each([
  ['Europe/Berlin', '2026-03-28T23:00'],
  ['America/New_York', '2026-10-31T23:00'],
  ['Europe/Moscow', '2026-12-31T22:00'],
])('tells of each task once, in %s from %s on', async (name, from) => {
  // Set before `new Date(from)`, which reads a time without an offset as local time of this zone.
  process.env.TZ = name
  for (let run = 1; run <= RUNS; run++) await playHistory(run, new Date(from))
})

async function playHistory(run: number, from: Date): Promise<void> {
  // Fed with the number of the run, which also stands in the story, so a failure names the history
  // to repeat.
  const random = randomOf(run)
  const pick = (below: number) => Math.floor(random() * below)
  // Run 1 reminds 10 minutes ahead, run 2 an hour, run 3 a day, run 4 at the moment itself, and
  // then it starts over.
  const leadMinutes = [0, 10, 60, 1440][run % 4] ?? 0
  const app = startTestBackend({ now: from })
  const story = [`run ${run}, ${leadMinutes} minutes ahead`]
  const note = (text: string) => story.push(`${localTimeString(app.clock.now)} ${text}`)
  // As a page does: until nothing is due.
  const claim = (): number => {
    const { count } = app.invoke('notifications:claim-pending')
    // Sums up the toasts: claims of 10, 1, 1 and 0 give 12.
    return count && count + claim()
  }
  const tasks: Task[] = []

  function act(): void {
    const plannedAt = app.clock.now
    // The inner pick draws a limit from 1 to 200 and the outer one a number below it, so starts
    // lie 1 to 200 minutes ahead and near ones are more frequent.
    const startsAt = new Date(plannedAt.getTime() + (1 + pick(1 + pick(200))) * MINUTE)
    const scheduled_at = startsAt.toISOString()
    // The index runs to twice the length, so about half the draws hit no task and create one. With
    // an empty list it is always a new one.
    const chosen = tasks[pick(tasks.length * 2)]
    if (!chosen) {
      const title = `Задача ${story.length}`
      const isDaily = random() < 0.3
      const fields = { type: 'task', title, project_id: app.projectId, scheduled_at } as const
      const { id } = app.invoke('items:create', fields)
      if (isDaily) app.invoke('items:update', { id, recurrence: 'daily' })
      tasks.push({ id, title, startsAt, plannedAt, isDaily })
      note(`${title} ${isDaily ? 'each day ' : ''}at ${localTimeString(startsAt)}`)
    } else if (random() < 0.7) {
      app.invoke('items:update', { id: chosen.id, scheduled_at })
      // The moment of planning is renewed too, since it decides whether the reminder ahead of the
      // start can still be given.
      Object.assign(chosen, { startsAt, plannedAt })
      note(`${chosen.title} moved to ${localTimeString(startsAt)}`)
    } else {
      app.invoke('items:delete', { id: chosen.id })
      tasks.splice(tasks.indexOf(chosen), 1)
      note(`${chosen.title} deleted`)
    }
  }

  try {
    app.invoke('settings:save', { notifications: { enabled: true, leadMinutes } })
    claim()
    for (let minute = 0; minute < 240; minute++) {
      // Acts before the clock moves, so a new start is at least one minute in the future.
      if (random() < 0.1) act()
      app.clock.pass(MINUTE)
      const now = app.clock.now.getTime()
      // Later days of a series matter when the lead is a whole day: tomorrow's occurrence is then
      // due about when today's begins. `addDays` keeps the local time of day, so in a night when
      // the clocks change that is an hour off.
      const due = tasks.flatMap(({ isDaily, plannedAt, startsAt }) =>
        [0, 1, 2].slice(0, isDaily ? 3 : 1).filter(days => {
          const start = addDays(startsAt, days).getTime()
          const moment = start - leadMinutes * MINUTE
          // Planned at 23:00 for 23:30 with an hour ahead, the moment would have been 22:30. That
          // is over, so the start counts instead.
          return now === (plannedAt.getTime() < moment ? moment : start)
        }),
      )

      // The story is the message of a failure, so it shows every step up to the minute that went
      // wrong.
      expect(claim(), [...story, localTimeString(app.clock.now)].join('\n')).toBe(due.length)
    }
  } finally {
    await app.close()
  }
}
