import { randomUUID } from 'node:crypto'
import type { AppEvents } from '../../shared/channels/app'
import type { Basis, Sender } from '../basis'

const SILENCE_MS = 15_000
const RETURN_MS = 3_000
// A page that hangs can go on sending requests from its timers.
const LONGEST_MS = 60_000
const SECOND_CLOSE_MS = 60_000
// Stands for the page of an open window that is cut off from here.
const CUT_OFF = 'cut off'

// Asks the pages to write what is still waiting before their window goes or the
// store closes.
export class ExitFlush {
  private readonly pages = new Set<string>()
  private readonly runs = new Map<string, Run>()
  private closing: Promise<boolean> | null = null
  private refusedAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly context: Pick<Basis, 'emit' | 'host' | 'log' | 'settings' | 'uptime'>,
  ) {}

  // By their ids.
  get openPages(): ReadonlySet<string> {
    return this.pages
  }

  // Every request of a page passes here: as long as it sends some, it is still
  // saving.
  heard(sender: Sender): void {
    if (sender.page !== 'main') return
    const isNew = !this.pages.has(sender.id)
    this.pages.add(sender.id)
    for (const [id, run] of this.runs) {
      // A page that comes (back) during the wait has missed the question.
      if (isNew) {
        run.waiting.delete(CUT_OFF)
        run.waiting.add(sender.id)
        this.context.emit('app:flush-saves', { id, ...run.purpose })
      }
      if (run.waiting.has(sender.id)) this.waitFor(run, SILENCE_MS)
    }
  }

  pageGone(senderId: string): void {
    this.pages.delete(senderId)
    for (const run of this.runs.values()) {
      if (!run.waiting.delete(senderId) || run.waiting.size > 0) continue
      if (run.isWindowOpen) {
        run.waiting.add(CUT_OFF)
        this.waitFor(run, SILENCE_MS)
        continue
      }
      // A lost connection is made again at once, and the page is asked again. One
      // that doesn't come back has nothing left to save.
      this.waitFor(run, RETURN_MS)
    }
  }

  // True when everything is saved. Without a page there is nothing to wait for, unless its
  // window is known to be open.
  flush(isWindowOpen = false): Promise<boolean> {
    return this.ask({ isWindowOpen, purpose: {} })
  }

  // The same while the user goes on working.
  saveOpenPages(): Promise<boolean> {
    return this.ask({ isWindowOpen: false, purpose: { goesOn: true } })
  }

  // The same before the store is locked or replaced, under windows that stay and load anew.
  saveForLock(): Promise<boolean> {
    return this.ask({ isWindowOpen: false, purpose: { isLock: true } })
  }

  private ask({ isWindowOpen, purpose }: Pick<Run, 'isWindowOpen' | 'purpose'>): Promise<boolean> {
    if (this.pages.size === 0 && !isWindowOpen) return Promise.resolve(true)
    return new Promise(resolve => {
      const id = randomUUID()
      const run: Run = {
        waiting: new Set(this.pages.size > 0 ? this.pages : [CUT_OFF]),
        isWindowOpen,
        purpose,
        isSaved: true,
        latestEnd: this.context.uptime() + LONGEST_MS,
        end: isSaved => {
          clearTimeout(run.timer)
          this.runs.delete(id)
          resolve(isSaved)
        },
      }
      this.runs.set(id, run)
      this.context.emit('app:flush-saves', { id, ...purpose })
      this.waitFor(run, SILENCE_MS)
    })
  }

  // Whoever is asked by this question stays at work afterwards.
  goesOn(id: string): boolean {
    return this.runs.get(id)?.purpose.goesOn === true
  }

  // A page's answer. One that comes late, or to no question, changes nothing.
  complete(id: string, isSaved: boolean, senderId: string): void {
    const run = this.runs.get(id)
    if (!run?.waiting.delete(senderId)) return
    run.isSaved &&= isSaved
    if (run.waiting.size === 0) run.end(run.isSaved)
  }

  // The user quits or closes the window: may it go? With unsaved text it stays,
  // and says so; a second close soon after goes through.
  mayClose(isWindowOpen = false): Promise<boolean> {
    this.closing ??= this.decideClose(isWindowOpen).finally(() => {
      this.closing = null
    })
    return this.closing
  }

  private async decideClose(isWindowOpen: boolean): Promise<boolean> {
    const { emit, host, log, settings, uptime } = this.context
    const wasWarned = uptime() - this.refusedAt <= SECOND_CLOSE_MS
    if ((await this.flush(isWindowOpen)) || wasWarned) return true
    this.refusedAt = uptime()
    host.window.show().catch(error => log.error('exit flush', error))
    emit('app:toast', { level: 'error', message: unsavedTexts[settings.onDevice().uiLocale] })
    return false
  }

  private waitFor(run: Run, ms: number): void {
    clearTimeout(run.timer)
    const left = run.latestEnd - this.context.uptime()
    run.timer = setTimeout(() => run.end(run.waiting.size === 0 && run.isSaved), Math.min(ms, left))
  }
}

interface Run {
  // The pages that have not answered yet.
  waiting: Set<string>
  isWindowOpen: boolean
  purpose: Omit<AppEvents['app:flush-saves'], 'id'>
  isSaved: boolean
  latestEnd: number
  timer?: NodeJS.Timeout
  end(isSaved: boolean): void
}

const unsavedTexts = {
  ru: 'Правки не сохранились. Закройте ещё раз, чтобы выйти без них.',
  en: 'Your changes were not saved. Close again to quit without them.',
}
