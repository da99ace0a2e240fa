import { addDays, addMinutes, formatISO, max, min, setHours, startOfDay } from 'date-fns'
import { ARCHIVED_STATUS } from '../../shared/board/columns'
import type { EventName, Events } from '../../shared/channels/index'
import {
  type ClaimedReminders,
  MORNING_HOUR,
  REMINDERS_AT_ONCE,
  type SnoozePreset,
} from '../../shared/channels/notifications'
import type { AppSettings } from '../../shared/settings/record'
import { t } from '../../shared/translate'
import type { Basis } from '../basis'
import type { EventQueue } from '../events'
import { randomId } from '../ids'
import type { ItemRow } from '../items/rows'
import { boardsOf } from '../kanban/boards'
import type { Navigation } from '../navigate/navigation'
import type { StoreFollower } from '../store/follower'
import { isTimed, type Scheduled, startsBetween, stillStartsAt } from './schedule'

const MINUTE_MS = 60 * 1000
const TICKET_MS = 60 * MINUTE_MS
// A page in front has claimed them by then.
const CLAIM_MS = 2000
// Until then nobody has missed one.
const JUST_DUE_MS = 2 * MINUTE_MS
// After a longer absence only the last week counts.
const GRACE_DAYS = 7
const EXAMINED = 'reminders-examined'
const IS_DUE_BESIDE = `remind_at <= ? AND (item_id, starts_at) NOT IN
  (SELECT value ->> 'item_id', value ->> 'starts_at' FROM json_each(?))`

interface KeptReminder {
  item_id: string
  // The occurrence that it reminds of.
  starts_at: string
  remind_at: string
}

interface Reminder
  extends KeptReminder,
    Scheduled,
    Pick<ItemRow, 'title' | 'type' | 'project_id' | 'status'> {
  project_name: string
}

interface Ticket {
  pageId: string
  reminders: Reminder[]
  // Infinity: nobody has seen them yet.
  endsAt: number
}

interface Start {
  id: string
  start: Date
  isTimed: boolean
  changedAt: string
}

// Finds what falls due and keeps it until somebody has seen it in a page. Each moment is looked at
// once: a reminder that was seen comes back only when the user puts it off.
export class Reminders implements StoreFollower {
  // Up to here, exclusive; null while reminders are switched off.
  private examined: Date | null = null
  // Whole days were told of up to here. In another time zone their mornings are at other moments.
  private examinedDays = new Date(0)
  private zoneOffset = 0
  // What begins so soon that the moment to remind of it has passed. Null: not looked at yet.
  private soon: ReadonlySet<string> | null = null
  // The user heard of reminders up to here, by an event or a notice.
  private toldUntil = ''
  private timer: NodeJS.Timeout | undefined
  private isClosed = true
  // What pages have taken over.
  private readonly tickets = new Map<string, Ticket>()
  // What takes the notices of the system away again.
  private readonly notices = new Map<Reminder, AbortController>()

  constructor(
    private readonly context: Basis & { navigation: Navigation },
    events: EventQueue,
  ) {
    events.listen((name, payload) => {
      if (name !== ('items:changed' satisfies EventName) || this.isClosed) return
      this.removeNotices((payload as Events['items:changed']).items?.map(({ id }) => id))
    })
  }

  // What fell due meanwhile is found now.
  storeShown(): void {
    const { store, now } = this.context
    this.isClosed = false
    const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', EXAMINED)
    this.examined = row ? new Date(row.value) : null
    this.zoneOffset = now().getTimezoneOffset()
    this.soon = null
    // Pages ask by themselves when they start.
    this.toldUntil = now().toISOString()
    this.plan()
  }

  claim(pageId: string): ClaimedReminders {
    if (this.isClosed) return { count: 0 }
    this.examine()
    const { store, now } = this.context
    const time = now()
    const due = this.waiting(time)
    // What was missed is told together. What falls due just now goes one by one, each with its name.
    // Where a window would have to make room for them more than once, most come first, and together:
    // nobody waits a minute for the last one.
    const justDue = new Date(time.getTime() - JUST_DUE_MS).toISOString()
    const missed = due.filter(reminder => reminder.remind_at <= justDue)
    const isMuch = due.length > 2 * REMINDERS_AT_ONCE
    const together = isMuch ? due.length - REMINDERS_AT_ONCE + 1 : 1
    const taken = new Set(missed.length > 0 ? missed : due.slice(0, together))
    // Of a series that was missed several times only the last.
    const reminders = [...new Map([...taken].map(each => [each.item_id, each])).values()]
    const left = due.filter(reminder => !taken.has(reminder))
    const kept = JSON.stringify([...this.unseen, ...reminders, ...left])
    // The others of it go, and those that don't hold any more.
    store.write(() =>
      store.run(`DELETE FROM reminders WHERE ${IS_DUE_BESIDE}`, time.toISOString(), kept),
    )
    const [first] = reminders
    if (!first) return { count: 0 }
    const snoozeTicket = randomId(32)
    this.tickets.set(snoozeTicket, { pageId, reminders, endsAt: Number.POSITIVE_INFINITY })
    return {
      count: reminders.length,
      snoozeTicket,
      ...(reminders.length === 1 && {
        single: {
          title: first.title,
          projectName: first.project_name,
          itemId: first.item_id,
          projectId: first.project_id,
          type: first.type,
        },
      }),
    }
  }

  // Whether all of them stand as they did. Else what is left waits to be claimed anew.
  stillHold(ticket: string): boolean {
    const { reminders = [] } = this.tickets.get(ticket) ?? {}
    const left = this.standing(reminders)
    if (left.length > 0 && left.length === reminders.length) return true
    this.tickets.delete(ticket)
    for (const reminder of left) this.keepUntil(reminder.remind_at, reminder)
    return false
  }

  // They can be put off from now on, for an hour.
  see(ticket: string): void {
    const given = this.tickets.get(ticket)
    if (!given) return
    this.context.store.write(() => {
      for (const reminder of given.reminders) this.forget(reminder)
    })
    given.endsAt = this.context.uptime() + TICKET_MS
  }

  // What nobody has seen there waits for another one.
  pageGone(pageId: string): void {
    for (const [ticket, given] of this.tickets) {
      if (given.pageId === pageId && !Number.isFinite(given.endsAt)) this.tickets.delete(ticket)
    }
  }

  // When they come back; null: they can't be put off any more.
  snooze(ticket: string, preset: SnoozePreset): Date | null {
    const { store, now, uptime } = this.context
    const given = this.tickets.get(ticket)
    this.tickets.delete(ticket)
    if (!given || given.endsAt < uptime()) return null
    const until = snoozedUntil(now(), preset)
    const count = store.write(() => {
      const ids = new Set(given.reminders.map(reminder => reminder.item_id))
      for (const reminder of given.reminders) this.keepUntil(until.toISOString(), reminder)
      return this.waiting(until).filter(reminder => ids.has(reminder.item_id)).length
    })
    this.plan()
    return count > 0 ? until : null
  }

  // The switch or the lead time was another one before. What begins so soon that its new moment
  // has passed already is reminded of when it begins.
  followSettings(before: AppSettings['notifications']): void {
    if (this.isClosed) return
    const { settings, now } = this.context
    const { enabled, leadMinutes } = settings.onDevice().notifications
    const examined = before.enabled ? this.examined : null
    const from = examined ? addMinutes(examined, before.leadMinutes) : now()
    this.examine()
    if (!enabled || !this.examined) return
    const to = addMinutes(examined ?? this.examined, leadMinutes)
    if (from < to) this.keep(this.startsIn(from, to), 0, this.examined)
  }

  storeHidden(): void {
    if (this.isClosed) return
    this.isClosed = true
    this.tickets.clear()
    clearTimeout(this.timer)
    this.notices.clear()
    this.context.host.notices?.removeAll()
    try {
      this.examine()
      if (this.examined) this.storeExamined(this.examined)
    } catch (error) {
      // On a full disk: the next start then looks a little further back.
      this.context.log.error('reminders', error)
    }
  }

  // Looks again at the next full minute, or when the next one that was put off comes back.
  private plan(): void {
    clearTimeout(this.timer)
    if (this.isClosed) return
    const { store, now, log } = this.context
    const time = now()
    const snoozed = store.get<{ next: string | null }>(
      'SELECT MIN(remind_at) AS next FROM reminders WHERE remind_at > ?',
      time.toISOString(),
    )
    const toMinute = MINUTE_MS - (time.getTime() % MINUTE_MS)
    const toSnoozed = snoozed?.next ? Date.parse(snoozed.next) - time.getTime() : toMinute
    this.timer = setTimeout(
      () => {
        // First, as it can come a moment early: what isn't due yet is then found a moment later.
        this.plan()
        this.tell().catch(error => log.error('reminders', error))
      },
      Math.min(toMinute, toSnoozed),
    ).unref()
  }

  private async tell(): Promise<void> {
    const { emit, host, navigation, now } = this.context
    // Looked at once: what falls due between two looks would count as told.
    const time = now()
    this.examine(time)
    const until = time.toISOString()
    // What a clock said that was ahead tells nothing of what was told.
    const since = this.toldUntil <= until ? this.toldUntil : ''
    this.toldUntil = until
    const findDue = () => this.waiting(time).filter(reminder => reminder.remind_at > since)
    let due = findDue()
    if (due.length === 0) return
    const { notices } = host
    const isSeen = notices ? await notices.isWindowFocused() : true
    const tellPages = () => emit('notifications:due', undefined, navigation.ownPage)
    if (isSeen !== false) tellPages()
    if (!notices || isSeen) return
    if (isSeen === null) {
      const { length } = due
      await new Promise(resolve => setTimeout(resolve, CLAIM_MS).unref())
      if (this.isClosed) return
      due = findDue()
      // A page that took the first one shows the others after it.
      if (due.length < length) return
    }
    const open = t(this.context.settings.get().uiLocale, 'notifications.open')
    const areTaken = due.map(reminder => {
      const { project_name: text, title } = reminder
      const gone = new AbortController()
      this.notices.set(reminder, gone)
      return notices.show({ title, text, open }, () => this.open(reminder), gone.signal)
    })
    // Without notices a window beside another program is better than nothing.
    if (isSeen === false && !(await Promise.all(areTaken)).includes(true)) tellPages()
  }

  // A clicked notice has done its work.
  private open(reminder: Reminder): void {
    const { navigation, log } = this.context
    this.forget(reminder)
    const { item_id, project_id, type } = reminder
    const payload = { id: item_id, projectId: project_id, type }
    navigation
      .show({ event: 'navigate:item', payload })
      .catch(error => log.error('reminders', error))
  }

  // Absent: any item can have changed.
  private removeNotices(itemIds?: readonly string[]): void {
    for (const [reminder, gone] of this.notices) {
      if (itemIds && !itemIds.includes(reminder.item_id)) continue
      if (this.standing([reminder]).length > 0) continue
      this.notices.delete(reminder)
      gone.abort()
    }
  }

  private examine(time = this.context.now()): void {
    const { store, settings } = this.context
    const { enabled, leadMinutes } = settings.onDevice().notifications
    const to = new Date(time.getTime() + 1)
    if (!enabled) {
      if (this.examined) store.run('DELETE FROM meta WHERE key = ?', EXAMINED)
      this.examined = null
      return
    }
    if (!this.examined) {
      // Nobody waits for what was due before they were switched on.
      store.write(() => {
        store.run('DELETE FROM reminders WHERE remind_at <= ?', time.toISOString())
        this.storeExamined(to)
      })
      this.examined = to
      return
    }
    const offset = time.getTimezoneOffset()
    const movedMinutes = offset - this.zoneOffset
    // No journey leads so far: the clock was wrong. Nobody knows what was told by the right one.
    if (this.examinedDays > addDays(to, 2)) this.examinedDays = to
    if (this.examined > addDays(to, 1)) {
      this.examined = addDays(time, -1)
      this.bringBackSnoozed(time)
    }
    this.examinedDays = addMinutes(max([this.examined, this.examinedDays]), movedMinutes)
    this.zoneOffset = offset
    const earliest = addDays(time, -GRACE_DAYS)
    const since = max([this.examined, earliest])
    const daysSince = max([this.examinedDays, earliest])
    const starts = this.startsIn(since, addMinutes(to, leadMinutes), daysSince)
    const due = starts.filter(
      ({ start, isTimed }) => start >= addMinutes(isTimed ? since : daysSince, leadMinutes),
    )
    this.keep(due, leadMinutes, to)
    this.keep(this.plannedLate(starts, since), 0, to)
    this.examined = to
  }

  // What was planned or moved since the last look, and begins sooner than one is to be reminded, is
  // told of when it begins. After a start it is what was changed since then.
  private plannedLate(starts: readonly Start[], examined: Date): Start[] {
    const known = this.soon
    const since = examined.toISOString()
    this.soon = new Set(starts.map(keyOf))
    return starts.filter(start => (known ? !known.has(keyOf(start)) : start.changedAt > since))
  }

  // Nobody can put one off for so long: the clock was ahead when he did.
  private bringBackSnoozed(time: Date): void {
    const latest = addDays(time, 2).toISOString()
    this.context.store.run(
      'UPDATE reminders SET remind_at = ? WHERE remind_at > ? AND starts_at < ?',
      ...[time.toISOString(), latest, latest],
    )
  }

  private keep(starts: readonly Start[], leadMinutes: number, examined: Date): void {
    if (starts.length === 0) return
    const { store } = this.context
    store.write(() => {
      for (const { id, start } of starts) {
        store.run(
          'INSERT OR IGNORE INTO reminders (item_id, starts_at, remind_at) VALUES (?, ?, ?)',
          id,
          start.toISOString(),
          addMinutes(start, -leadMinutes).toISOString(),
        )
      }
      // Together with them: what a page has taken over is not found a second time.
      this.storeExamined(examined)
    })
  }

  // Each occurrence that begins in [from, to).
  private startsIn(from: Date, to: Date, daysFrom = from): Start[] {
    const first = min([from, daysFrom])
    if (first >= to) return []
    // A day more on either side: the texts are in any time zone.
    const firstDay = dayText(addDays(first, -1))
    const dayAfter = dayText(addDays(to, 2))
    return this.context.store
      .all<Scheduled & Pick<ItemRow, 'id' | 'updated_at'>>(
        `SELECT id, due_date, scheduled_at, all_day, recurrence, updated_at FROM items
         WHERE deleted_at IS NULL AND status <> '${ARCHIVED_STATUS}' AND (recurrence IS NOT NULL
           OR scheduled_at >= :firstDay AND scheduled_at < :dayAfter
           OR due_date >= :firstDay AND due_date < :dayAfter)`,
        { firstDay, dayAfter },
      )
      .flatMap(item =>
        startsBetween(item, isTimed(item) ? from : daysFrom, to).map(start => ({
          id: item.id,
          start,
          isTimed: isTimed(item),
          changedAt: item.updated_at,
        })),
      )
  }

  // What pages show, and nobody has seen yet.
  private get unseen(): Reminder[] {
    return [...this.tickets.values()].flatMap(({ endsAt, reminders }) =>
      Number.isFinite(endsAt) ? [] : reminders,
    )
  }

  // Those whose time has come, and that no page shows yet.
  private waiting(time: Date): Reminder[] {
    const { store, settings } = this.context
    if (!settings.onDevice().notifications.enabled) return []
    const kept = store.all<KeptReminder>(
      `SELECT * FROM reminders WHERE ${IS_DUE_BESIDE} ORDER BY starts_at, item_id`,
      time.toISOString(),
      JSON.stringify(this.unseen),
    )
    return this.standing(kept)
  }

  // Those whose item still stands as it did, as it is now.
  private standing(kept: readonly KeptReminder[]): Reminder[] {
    const boards = boardsOf(this.context)
    return this.context.store
      .all<Reminder>(
        `SELECT kept.value ->> 'item_id' AS item_id, kept.value ->> 'starts_at' AS starts_at,
           kept.value ->> 'remind_at' AS remind_at, items.title, items.type, items.project_id,
           items.status, items.due_date, items.scheduled_at, items.all_day, items.recurrence,
           projects.name AS project_name
         FROM json_each(?) AS kept JOIN items ON items.id = kept.value ->> 'item_id'
           JOIN projects ON projects.id = project_id
         WHERE items.deleted_at IS NULL AND projects.status <> '${ARCHIVED_STATUS}'
         ORDER BY kept.key`,
        JSON.stringify(kept),
      )
      .filter(reminder => {
        const { status, project_id, starts_at } = reminder
        if (status === ARCHIVED_STATUS || status === boards.doneColumn(project_id)) return false
        return stillStartsAt(reminder, new Date(starts_at))
      })
  }

  private keepUntil(time: string, { item_id, starts_at }: Reminder): void {
    this.context.store.run(
      `INSERT OR REPLACE INTO reminders (item_id, starts_at, remind_at)
       SELECT id, ?, ? FROM items WHERE id = ? AND deleted_at IS NULL`,
      starts_at,
      time,
      item_id,
    )
  }

  // One that was put off since stays.
  private forget({ item_id, starts_at, remind_at }: Reminder): void {
    this.context.store.run(
      'DELETE FROM reminders WHERE item_id = ? AND starts_at = ? AND remind_at = ?',
      ...[item_id, starts_at, remind_at],
    )
  }

  private storeExamined(time: Date): void {
    const text = time.toISOString()
    this.context.store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', EXAMINED, text)
  }
}

// The morning of a day comes at another moment in another time zone.
function keyOf({ id, start, isTimed }: Start): string {
  return `${id} ${isTimed ? start.toISOString() : dayText(start)}`
}

function snoozedUntil(now: Date, preset: SnoozePreset): Date {
  switch (preset) {
    case 'm10':
      return addMinutes(now, 10)
    case 'h1':
      return addMinutes(now, 60)
    case 'tomorrow':
      return setHours(startOfDay(addDays(now, 1)), MORNING_HOUR)
  }
}

function dayText(date: Date): string {
  return formatISO(date, { representation: 'date' })
}
