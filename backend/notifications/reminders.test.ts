/*
 * Tests reminders through the channels that a page uses: items are planned, the clock of the test
 * backend is moved, and `claim` shows what is handed over. A claim takes what it returns, so the
 * order of claims and clock steps is part of each test. `app` is replaced by tests that need a
 * store on disk or a restart, and the helpers read it anew at each call. The last tests start a
 * backend of their own with faked timers, to see when the program speaks up by itself.
 */
import { cpSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { addDays, addMilliseconds, addMinutes, formatISO } from 'date-fns'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { PayloadOf } from '../../shared/channels/channel'
import type { AppChannels } from '../../shared/channels/index'
import { startTestBackend, type TestBackend } from '../testing'

const MINUTE = 60_000
const HOUR = 60 * MINUTE

let app: TestBackend
// Reminders are switched on and claimed once before anything is planned, so each test begins with
// nothing due.
beforeEach(() => {
  app = startTestBackend()
  app.invoke('settings:save', { notifications: { enabled: true, leadMinutes: 0 } })
  claim()
})
afterEach(async () => {
  // Puts back the time zone that the tests on journeys replace.
  vi.unstubAllEnvs()
  await app.close()
})

const claim = () => app.invoke('notifications:claim-pending')
/**
 * Counted from the clock at the time of the call, so the same number means another moment after
 * `pass`.
 */
const inMinutes = (minutes: number) =>
  new Date(app.clock.now.getTime() + minutes * MINUTE).toISOString()

/**
 * A task half an hour ahead unless told otherwise. A field given as undefined replaces the
 * default, which is how tests plan a whole day without a time.
 */
function plan(fields: Partial<PayloadOf<AppChannels['items:create']>> = {}) {
  return app.invoke('items:create', {
    type: 'task',
    title: 'Созвон',
    project_id: app.projectId,
    scheduled_at: inMinutes(30),
    ...fields,
  })
}

// The power fails, and the program starts again on what the disk has.
async function restartKilled() {
  const left = mkdtempSync(join(tmpdir(), 'zelkora-test-'))
  // Copied before the closing, so that whatever closing still writes isn't in the copy. The clock
  // goes on where it stood.
  cpSync(app.home.root, left, { recursive: true })
  await app.close()
  app = startTestBackend({ onDisk: true, folder: left, now: app.clock.now })
}

it('hands over what fell due, once', () => {
  const { id } = plan()
  // One millisecond before the moment nothing is due yet; the next step reaches it exactly.
  app.clock.pass(30 * MINUTE - 1)
  expect(claim()).toEqual({ count: 0 })
  app.clock.pass(1)
  expect(claim()).toMatchObject({
    count: 1,
    single: { title: 'Созвон', itemId: id, projectId: app.projectId, type: 'task' },
  })
  expect(claim()).toEqual({ count: 0 })
})

it('reminds earlier when asked to, and at nine of what lasts all day', () => {
  app.invoke('settings:save', { notifications: { enabled: true, leadMinutes: 10 } })
  plan()
  // Begins in 30 minutes, reminded 10 ahead: due after 20.
  app.clock.pass(20 * MINUTE)
  expect(claim().count).toBe(1)
  const tomorrow = addDays(app.clock.now, 1)
  plan({ scheduled_at: undefined, due_date: formatISO(tomorrow, { representation: 'date' }) })
  // Sets the clock to a local time of the next day. Nine o'clock less the lead of 10 minutes is
  // 8:50, so 8:49 must still be silent.
  const at = (hours: number, minutes: number) => {
    app.clock.now = new Date(tomorrow)
    app.clock.now.setHours(hours, minutes, 0, 0)
    return claim().count
  }
  expect([at(8, 49), at(8, 50)]).toEqual([0, 1])
})

it.each([
  ['switched on', false, 0, 0],
  ['switched on for an hour before', false, 0, 60],
  ['moved to an hour before', true, 0, 60],
  ['moved from an hour before', true, 60, 0],
])('%s, misses nothing that begins soon', (_name, wasOn, leadBefore, leadMinutes) => {
  app.invoke('settings:save', { notifications: { enabled: wasOn, leadMinutes: leadBefore } })
  plan()
  claim()
  app.clock.pass(15 * MINUTE)
  // Half of the 30 minutes is over. With a lead of an hour the moment for the reminder lies before
  // the planning, so the change itself tells nothing, and the start does.
  app.invoke('settings:save', { notifications: { enabled: true, leadMinutes } })
  expect(claim().count).toBe(0)
  app.clock.pass(15 * MINUTE)
  expect(claim().count).toBe(1)
  expect(claim().count).toBe(0)
})

it('tells of what was planned too late for it when it begins, once', () => {
  app.invoke('settings:save', { notifications: { enabled: true, leadMinutes: 60 } })
  const claimAfter = (minutes: number) => {
    app.clock.pass(minutes * MINUTE)
    return claim().count
  }
  const { id } = plan()
  // With an hour ahead the moment was over when the task was planned. The steps reach minutes 0,
  // 29, 30 and 40, and the start at 30 is the one that tells.
  expect([0, 29, 1, 10].map(claimAfter)).toEqual([0, 0, 1, 0])
  // An hour before, and then it is moved into that hour.
  app.invoke('items:update', { id, scheduled_at: inMinutes(70) })
  // Now 70 minutes ahead, so there is time for the reminder an hour before: it comes after 10
  // minutes and not again.
  expect([10, 1].map(claimAfter)).toEqual([1, 0])
  app.invoke('items:update', { id, title: 'Звонок' })
  // A new title isn't a new plan, so what was told of stays told.
  expect(claimAfter(19)).toBe(0)
  app.invoke('items:update', { id, scheduled_at: inMinutes(20) })
  // The start is now 20 minutes ahead, too late for the hour before, so it is told of at the start
  // itself. The last step also passes the former start, which must stay silent.
  expect([1, 19, 1, 20].map(claimAfter)).toEqual([0, 1, 0, 0])
})

it('tells of what was planned in the minute before the program was killed', async () => {
  await app.close()
  app = startTestBackend({ onDisk: true })
  app.invoke('settings:save', { notifications: { enabled: true, leadMinutes: 60 } })
  // The claim comes a minute before the planning, so nothing has looked at the new task when the
  // power fails.
  app.clock.pass(MINUTE)
  claim()
  plan()
  await restartKilled()
  // The start is 30 minutes after the planning, which the third step reaches. If the restart had
  // forgotten when it was planned, the reminder could come at once or not at all.
  const counts = [0, 29, 1, 1].map(minutes => {
    app.clock.pass(minutes * MINUTE)
    return claim().count
  })
  expect(counts).toEqual([0, 0, 1, 0])
})

/**
 * Each of these takes the reason for a reminder away, whether it was already shown or is still to
 * come. Both tests below use the list.
 */
const changes: [string, (id: string) => unknown][] = [
  ['a deleted item', id => app.invoke('items:delete', { id })],
  ['a finished one', id => app.invoke('items:complete', { id })],
  ['one of an archived project', () => app.invoke('projects:archive', { id: app.projectId })],
  ['one that was put off', id => app.invoke('items:update', { id, scheduled_at: inMinutes(90) })],
]

it.each(changes)('what a page shows holds no longer for %s', (_name, change) => {
  const { id } = plan()
  plan()
  // Half an hour after both tasks began, so one claim sums them up under a single ticket.
  app.clock.pass(HOUR)
  const ticket = claim().snoozeTicket ?? ''
  const holds = () => app.invoke('notifications:still-hold', { ticket })
  // A new title and an end date that stays empty don't touch the moment, so the ticket goes on to
  // hold, and nothing new is due.
  app.invoke('items:update', { id, title: 'Звонок', due_end_date: null })
  expect([holds(), claim().count]).toEqual([true, 0])
  change(id)
  // The other one is told of by its name.
  const isArchived = app.invoke('projects:list')[0]?.status === 'archived'
  // Once one of the two drops out, the shared ticket ends and the remaining task is told of
  // afresh, once. With the project archived both are gone, so nothing follows.
  expect([holds(), claim().count, claim().count]).toEqual([false, isArchived ? 0 : 1, 0])
})

describe('says nothing about', () => {
  it.each([
    ...changes,
    [
      'what was due before reminders were switched on',
      () => {
        // The start passes while reminders are off. Switching them on afterwards must not bring it
        // back.
        const notifications = { enabled: false, leadMinutes: 0 }
        app.invoke('settings:save', { notifications })
        claim()
        app.clock.pass(HOUR)
        app.invoke('settings:save', { notifications: { ...notifications, enabled: true } })
      },
    ],
    ['what was missed more than a week ago', () => app.clock.pass(8 * 24 * HOUR)],
  ])('%s', (_name, change) => {
    // The change comes first and the moment after it, so here nothing has been shown yet.
    const { id } = plan()
    change(id)
    app.clock.pass(30 * MINUTE)
    expect(claim()).toEqual({ count: 0 })
  })
})

it('names what falls due at one moment one by one, and sums up what was missed over a weekend', () => {
  const daily = plan({ title: 'Зарядка' })
  plan()
  app.invoke('items:update', { id: daily.id, recurrence: '{"freq":"daily","interval":1}' })
  app.clock.pass(30 * MINUTE)
  // Two toasts and an empty claim. Their order isn't fixed, so the titles are sorted, and `sort`
  // puts undefined last.
  const titles = [claim(), claim(), claim()].map(({ single }) => single?.title)
  expect(titles.sort()).toEqual(['Зарядка', 'Созвон', undefined])
  plan({ title: 'Счёт' })
  // In these 71 hours the daily task comes round twice, after 24 and 48 hours, and the new one
  // once. That is three occurrences but a count of 2.
  app.clock.pass(3 * 24 * HOUR - HOUR)
  // The series counts once.
  expect([claim(), claim()]).toMatchObject([{ count: 2 }, { count: 0 }])
})

it.each([
  [6, [1, 1, 1]],
  [12, [10, 1, 1]],
])('of %i that begin at one moment the first three toasts tell %j', (planned, told) => {
  for (let count = 0; count < planned; count++) plan()
  app.clock.pass(30 * MINUTE)
  // Twelve are told of completely, as 10 + 1 + 1: the first toast sums up so that the next two can
  // name one each. Of six, the three toasts name one each.
  expect([claim(), claim(), claim()].map(({ count }) => count)).toEqual(told)
})

it('comes back after a snooze, which each ticket allows once', () => {
  const { id } = plan()
  app.clock.pass(30 * MINUTE)
  const ticket = claim().snoozeTicket ?? ''
  const snoozed = app.invoke('notifications:snooze', { ticket, preset: 'm10' })
  // The clock stands still between the calls, so the end of the snooze can be compared exactly.
  expect(snoozed).toEqual({ ok: true, until: inMinutes(10) })
  // The first snooze used the ticket up. The reminder that comes back carries a new one.
  expect(app.invoke('notifications:snooze', { ticket, preset: 'm10' })).toMatchObject({ ok: false })
  expect(claim().count).toBe(0)
  app.clock.pass(10 * MINUTE)
  const again = claim()
  expect(again.single?.itemId).toBe(id)
  // Deleted while its toast is shown: the fresh ticket is refused too, as there is nothing left to
  // remind of.
  app.invoke('items:delete', { id })
  expect(
    app.invoke('notifications:snooze', { ticket: again.snoozeTicket ?? '', preset: 'h1' }),
  ).toEqual({ ok: false, reason: 'expired' })
})

it('can be put off by whoever comes back after hours, and again after the machine has slept', () => {
  plan()
  app.clock.pass(30 * MINUTE)
  const ticket = claim().snoozeTicket ?? ''
  // Each look comes three hours after the last sign of life. With the hour that follows, the
  // ticket is seven hours old and must still allow a snooze.
  for (let look = 0; look < 2; look++) {
    app.clock.pass(3 * HOUR)
    app.invoke('notifications:seen', { ticket })
  }
  app.clock.pass(HOUR)
  expect(app.invoke('notifications:snooze', { ticket, preset: 'm10' })).toMatchObject({ ok: true })
})

// Answers the other one.
function seeOneOfTwo() {
  // Switched on again here because the callers have replaced `app` with a new backend.
  app.invoke('settings:save', { notifications: { enabled: true, leadMinutes: 0 } })
  claim()
  plan()
  plan({ title: 'Обед' })
  app.clock.pass(30 * MINUTE)
  // Which of the two comes first isn't fixed, so callers compare with the title of the claim that
  // is returned.
  const [seen, unseen] = [claim(), claim()]
  app.invoke('notifications:seen', { ticket: seen.snoozeTicket ?? '' })
  return unseen
}

it('brings back what nobody had seen when the store was locked', async () => {
  await app.close()
  app = startTestBackend({ onDisk: true })
  // Plays the page, which is asked to save its changes and has to answer that it is done, with the
  // id it was given.
  app.backend.onEvent((name, payload) => {
    if (name !== 'app:flush-saves') return
    app.invoke('app:flush-complete', { id: (payload as { id: string }).id, ok: true })
  })
  const password = 'correct horse'
  await app.invoke('storage:protect', { password, trustDevice: false })
  const unseen = seeOneOfTwo()
  app.clock.pass(2 * HOUR)
  await app.invoke('storage:lock')
  await app.invoke('storage:unlock', { password })
  const after = [claim(), claim()]
  // The unseen one comes back once. The one that was seen stays away, although both had been
  // claimed.
  expect(after.map(({ single }) => single?.title)).toEqual([unseen.single?.title, undefined])
})

it.each([
  ['the power failed', restartKilled],
  ['its page was closed', async () => app.backend.pageGone('test-page')],
])('brings back what nobody had seen when %s', async (_name, happen) => {
  await app.close()
  app = startTestBackend({ onDisk: true })
  const unseen = seeOneOfTwo()
  // Both were claimed before this. What sets them apart is the word that one was seen.
  await happen()
  const after = [claim(), claim()]
  expect(after.map(({ single }) => single?.title)).toEqual([unseen.single?.title, undefined])
})

it('loses none to a clock that was years ahead, put off or not', () => {
  plan()
  app.clock.pass(30 * MINUTE)
  const ticket = claim().snoozeTicket ?? ''
  // Planned at minute 30, so it begins at minute 60, while the first one already has a ticket.
  plan()
  const { now } = app.clock
  app.clock.now = addDays(now, 3650)
  app.invoke('notifications:snooze', { ticket, preset: 'm10' })
  // Ten years later the second task was missed long ago, beyond the week that is still told of.
  expect(claim().count).toBe(0)
  app.clock.now = now
  app.clock.pass(40 * MINUTE)
  // With the clock set back, 40 minutes cover both the snooze of 10 minutes and the start after
  // 30. Neither may be lost to what happened in the wrong year.
  expect([claim().count, claim().count, claim().count]).toEqual([1, 1, 0])
})

it.each([
  ['the morning is over there', 'Asia/Vladivostok', '07:00', 0, 1],
  ['it was told of at home', 'Europe/Berlin', '09:30', 1, 0],
])('tells of a whole day once on a journey: %s', (_name, zone, time, atHome, there) => {
  vi.stubEnv('TZ', 'Europe/Moscow')
  plan({ scheduled_at: undefined, due_date: '2026-03-06' })
  // Read as Moscow time. 07:00 there is 14:00 in Vladivostok, past nine, so it is told of soon
  // after arrival. 09:30 is 07:30 in Berlin, where nine o'clock comes a second time.
  app.clock.now = new Date(`2026-03-06T${time}`)
  expect(claim().count).toBe(atHome)
  vi.stubEnv('TZ', zone)
  app.clock.pass(MINUTE)
  const soon = claim().count
  // In Berlin this goes past the second nine o'clock, which must not tell again.
  app.clock.pass(5 * HOUR)
  expect([soon, claim().count]).toEqual([there, 0])
})

it('brings a whole day back that was put off in another time zone', () => {
  vi.stubEnv('TZ', 'Europe/Moscow')
  const { id } = plan({ scheduled_at: undefined, due_date: '2026-03-06' })
  // Nine in Moscow is seven in Berlin. The snooze ends at eight there, before the day's usual
  // reminder, and must bring it back all the same.
  app.clock.now = new Date('2026-03-06T09:00')
  const ticket = claim().snoozeTicket ?? ''
  app.invoke('notifications:snooze', { ticket, preset: 'h1' })
  vi.stubEnv('TZ', 'Europe/Berlin')
  app.clock.pass(HOUR)
  expect(claim().single?.itemId).toBe(id)
})

it('reminds of each occurrence of a series', () => {
  const { id } = plan()
  app.invoke('items:update', { id, recurrence: '{"freq":"weekly","interval":2}' })
  // The first step goes past the start, the others go on by a week each. Every second week has an
  // occurrence.
  const counts = [0, 1, 2, 3, 4].map(week => {
    app.clock.pass(week === 0 ? HOUR : 7 * 24 * HOUR)
    return claim().count
  })
  expect(counts).toEqual([1, 0, 1, 0, 1])
})

it.each([
  ['a window that has the keyboard', true, true, 0],
  ['a window behind another program', false, false, 1],
  ['that window, where the system takes no notice', false, true, 1],
  ['a page of another browser that is in front', null, true, 0],
  ['pages of other browsers that nobody sees', null, false, 1],
])('reminds by a notice where no page does: %s', async (_name, isFocused, isClaimed, count) => {
  // `setImmediate` stays real, so the test can wait for pending work while the timers stand still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Resolves to whether the system took the notice. False stands for one that doesn't, and the
  // page then has to tell.
  const show = vi.fn(async () => !isClaimed)
  // True and false tell whether the program's window has the keyboard; null stands for there being
  // no such window.
  const notices = { isWindowFocused: async () => isFocused, show, removeAll() {} }
  const watched = startTestBackend({ notices })
  try {
    watched.backend.onEvent(name => {
      // A page that is in use claims as soon as it hears of something due.
      if (name === 'notifications:due' && isClaimed) watched.invoke('notifications:claim-pending')
    })
    watched.invoke('settings:save', { notifications: { enabled: true, leadMinutes: 0 } })
    const scheduled_at = new Date(watched.clock.now.getTime() + MINUTE).toISOString()
    const project_id = watched.projectId
    watched.invoke('items:create', { type: 'task', title: 'Созвон', project_id, scheduled_at })
    // The backend's clock and the faked timers are separate, so both have to be moved by the same
    // minute.
    watched.clock.pass(MINUTE)
    await vi.advanceTimersByTimeAsync(MINUTE)
    await new Promise(resolve => setImmediate(resolve))
    // Leaves the page time to claim before the count of notices is taken.
    await vi.advanceTimersByTimeAsync(2000)
    expect(show).toHaveBeenCalledTimes(count)
    // A notice of the system doesn't use the reminder up: where no page claimed it, it can still
    // be claimed.
    expect(watched.invoke('notifications:claim-pending').count).toBe(isClaimed ? 0 : 1)
  } finally {
    await watched.close()
    vi.useRealTimers()
  }
})

it('takes the notice of the system away when its task is done, and one of before ends no snooze', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const signals: AbortSignal[] = []
  const clicks: (() => void)[] = []
  const watched = startTestBackend({
    notices: {
      isWindowFocused: async () => false,
      // `push` returns the new length, which is the same for both lists, so this keeps the click
      // and the signal and also resolves to true.
      show: async (_notice, onClick, gone) => clicks.push(onClick) === signals.push(gone),
      removeAll() {},
    },
  })
  try {
    watched.invoke('settings:save', { notifications: { enabled: true, leadMinutes: 0 } })
    const scheduled_at = new Date(watched.clock.now.getTime() + MINUTE).toISOString()
    const fields = { type: 'task', project_id: watched.projectId, scheduled_at } as const
    const [pills] = ['Таблетки', 'Капли'].map(title =>
      watched.invoke('items:create', { ...fields, title }),
    )
    watched.clock.pass(MINUTE)
    await vi.advanceTimersByTimeAsync(MINUTE)
    const { id = '' } = pills ?? {}
    // Moves the timers on by a second first, so a delayed check can run. Sorted, false comes
    // before true, whichever notice is gone.
    const areGone = async () => {
      await vi.advanceTimersByTimeAsync(1000)
      return signals.map(({ aborted }) => aborted).sort()
    }
    watched.invoke('items:update', { id, title: 'Таблетки, две' })
    // A changed title alone takes no notice away.
    expect(await areGone()).toEqual([false, false])
    watched.invoke('items:complete', { id })
    // Only the notice of the finished task is withdrawn; the other one stays.
    expect(await areGone()).toEqual([false, true])
    const { snoozeTicket: ticket = '' } = watched.invoke('notifications:claim-pending')
    watched.invoke('notifications:snooze', { ticket, preset: 'm10' })
    // Both notices are from before the snooze. A click on them now must not count as an answer to
    // it.
    for (const click of clicks) click()
    watched.clock.pass(10 * MINUTE)
    // The snoozed task comes back after its 10 minutes, in spite of the clicks.
    expect(watched.invoke('notifications:claim-pending').single?.title).toBe('Капли')
  } finally {
    await watched.close()
    vi.useRealTimers()
  }
})

it('tells the page at the moment itself, and again when a snooze ends', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const watched = startTestBackend()
  try {
    const due = vi.fn()
    watched.backend.onEvent(name => name === 'notifications:due' && due())
    // Moves the clock before the timers, so a timer that fires sees the new time, and then lets
    // pending work finish.
    const pass = async (ms: number) => {
      watched.clock.pass(ms)
      vi.advanceTimersByTime(ms)
      await new Promise(resolve => setImmediate(() => setImmediate(resolve)))
    }
    watched.invoke('settings:save', { notifications: { enabled: true, leadMinutes: 0 } })
    // Lets a minute pass with nothing planned, so the program's waiting has begun before the task
    // exists.
    await pass(MINUTE)
    const scheduled_at = new Date(watched.clock.now.getTime() + MINUTE).toISOString()
    const project_id = watched.projectId
    watched.invoke('items:create', { type: 'task', title: 'Созвон', project_id, scheduled_at })
    expect(due).toHaveBeenCalledTimes(0)
    await pass(MINUTE)
    expect(due).toHaveBeenCalledTimes(1)
    // Nobody is told twice of what still waits.
    await pass(MINUTE)
    expect(due).toHaveBeenCalledTimes(1)
    const ticket = watched.invoke('notifications:claim-pending').snoozeTicket ?? ''
    // Shifts the start of the snooze away from the full minute, so that its end isn't found by a
    // look on the minute alone.
    await pass(20_000)
    watched.invoke('notifications:snooze', { ticket, preset: 'm10' })
    // Nine minutes, then 40 and 20 seconds, make the ten of the snooze. Up to the ninth nothing
    // may be told.
    for (let minute = 0; minute < 9; minute++) await pass(MINUTE)
    expect(due).toHaveBeenCalledTimes(1)
    await pass(40_000)
    await pass(20_000)
    expect(due).toHaveBeenCalledTimes(2)

    // Right after a clock that was years ahead, too.
    const { clock } = watched
    // Two minutes ahead. One passes while the clock is wrong, and the second, after it is set
    // back, reaches the start.
    const next = { title: 'Обед', project_id, scheduled_at: addMinutes(clock.now, 2).toISOString() }
    watched.invoke('items:create', { type: 'task', ...next })
    clock.now = addDays(clock.now, 3650)
    await pass(MINUTE)
    clock.now = addDays(clock.now, -3650)
    // Taken after the clock is back, so that only what the last minute adds is counted.
    const told = due.mock.calls.length
    await pass(MINUTE)
    expect(due).toHaveBeenCalledTimes(told + 1)
  } finally {
    await watched.close()
    vi.useRealTimers()
  }
})

it('tells in its minute when the timer comes early, and the minute begins while the program looks', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const watched = startTestBackend()
  try {
    const due = vi.fn()
    watched.backend.onEvent(name => name === 'notifications:due' && due())
    watched.invoke('settings:save', { notifications: { enabled: true, leadMinutes: 0 } })
    const { clock, projectId: project_id } = watched
    let time = clock.now
    let earlyLooks = 0
    // For the next `earlyLooks` readings the clock is a millisecond behind, as if the timer had
    // fired just before the minute. After that it shows the true time.
    Object.defineProperty(clock, 'now', {
      get: () => (earlyLooks-- > 0 ? addMilliseconds(time, -1) : time),
      set: next => (time = next),
    })
    // In the first round no reading is early, then one, then two, so the minute begins at a
    // different point of the program's look each time.
    for (const early of [0, 1, 2]) {
      const scheduled_at = addMinutes(time, 1).toISOString()
      watched.invoke('items:create', { type: 'task', title: 'Созвон', project_id, scheduled_at })
      clock.pass(MINUTE)
      earlyLooks = early
      await vi.advanceTimersByTimeAsync(MINUTE)
      // One more millisecond, for a timer that was set again because the minute hadn't begun.
      await vi.advanceTimersByTimeAsync(1)
      await new Promise(resolve => setImmediate(() => setImmediate(resolve)))
      // The calls add up over the rounds to 1, 2 and 3: each task is announced once, though nobody
      // claims the earlier ones.
      expect(due).toHaveBeenCalledTimes(early + 1)
    }
  } finally {
    await watched.close()
    vi.useRealTimers()
  }
})
