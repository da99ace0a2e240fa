import type { RendererEvent } from '../../shared/channels/telemetry'
import type { Basis } from '../basis'
import { appendFileSync, renameSync, rmSync, statSync } from '../disk/own-files'
import type { StoreFollower } from '../store/follower'

const MAX_TEXT_CHARS = 10_000
const MAX_EVENTS_PER_MINUTE = 100
const MAX_FILE_BYTES = 2 * 1024 * 1024

// The page's failures and long tasks, a line of JSON each. They never leave this
// machine. A page that fails in a loop must not fill the disk, and recording must
// never fail: the failure would be recorded again.
export class Telemetry implements StoreFollower {
  private minute = 0
  private eventsThisMinute = 0
  private hasFailed = false

  constructor(private readonly context: Pick<Basis, 'home' | 'now' | 'protection' | 'log'>) {}

  record(event: RendererEvent): void {
    const { home, now, protection, log } = this.context
    const at = now()
    if (!this.hasRoom(at)) return
    try {
      const record = protection.isProtected() ? withoutPageText(event) : event
      const line = JSON.stringify({ at: at.toISOString(), ...record }, (_, value: unknown) =>
        typeof value === 'string' ? value.slice(0, MAX_TEXT_CHARS) : value,
      )
      rotate(home.telemetry)
      appendFileSync(home.telemetry, `${line}\n`)
      this.hasFailed = false
    } catch (error) {
      // A full disk stays full for hours.
      if (!this.hasFailed) log.error('telemetry', error)
      this.hasFailed = true
    }
  }

  // Without a password it could quote what stands in pages.
  storeRecoded(): void {
    const { home, log, protection } = this.context
    if (!protection.isProtected()) return
    try {
      for (const path of [home.telemetry, olderOf(home.telemetry)]) rmSync(path, { force: true })
    } catch (error) {
      log.error('telemetry', error)
    }
  }

  private hasRoom(at: Date): boolean {
    const minute = Math.floor(at.getTime() / 60_000)
    if (minute !== this.minute) {
      this.minute = minute
      this.eventsThisMinute = 0
    }
    this.eventsThisMinute++
    return this.eventsThisMinute <= MAX_EVENTS_PER_MINUTE
  }
}

// Messages can quote what the user wrote. Whoever protects the store does not want
// that in a plain file: only the places in the code are kept.
function withoutPageText(event: RendererEvent): RendererEvent {
  if (event.kind !== 'renderer-error') return event
  const frames = event.stack?.split('\n').filter(line => /^\s+at /.test(line))
  return { ...event, msg: '', ...(frames && { stack: frames.join('\n') }) }
}

// One older file is kept beside the current one.
function rotate(path: string): void {
  const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
  if (size >= MAX_FILE_BYTES) renameSync(path, olderOf(path))
}

function olderOf(path: string): string {
  return `${path}.old`
}
