import type { Context } from '../context'

const MINUTE_MS = 60_000
const LOOK_MS = 10_000
// Nobody looked for so long: the machine slept.
const SLEEP_MS = MINUTE_MS

// Locks the store when nobody was at the windows for as long as the settings say.
export class IdleLock {
  private lastInputAt: number
  private lastLookAt: number
  private minutes = 0
  private isLocking = false
  // Since then the store was not locked.
  private hasSlept = false
  private readonly timer: NodeJS.Timeout

  constructor(private readonly context: Context) {
    this.lastInputAt = this.time
    this.lastLookAt = this.time
    this.timer = setInterval(() => {
      this.look().catch(error => context.log.error('idle lock', error))
    }, LOOK_MS).unref()
  }

  heardInput(): void {
    this.lastInputAt = this.time
  }

  close(): void {
    clearInterval(this.timer)
  }

  private get time(): number {
    return this.context.now().getTime()
  }

  private async look(): Promise<void> {
    const { backups, exitFlush, keyring, settings, storeLock } = this.context
    const { time } = this
    this.hasSlept ||= time - this.lastLookAt > SLEEP_MS
    this.lastLookAt = time
    const { autoLockMinutes } = settings.onDevice().storage
    if (autoLockMinutes !== this.minutes || this.isAtWork()) this.lastInputAt = time
    this.minutes = autoLockMinutes
    if (autoLockMinutes === 0 || !keyring.isProtected() || this.isLocking) return
    const isIdle = () => this.time - this.lastInputAt >= autoLockMinutes * MINUTE_MS
    // A backup that was begun is worth the moment that it still takes.
    if (!this.hasSlept && (!isIdle() || backups.isAtWork)) return
    this.isLocking = true
    try {
      // What can't be saved puts it off until the next look.
      if ((await exitFlush.flush()) && (this.hasSlept || isIdle())) {
        await storeLock.lock(this.context)
      }
    } finally {
      this.isLocking = false
    }
  }

  // Somebody waits for what the program is doing.
  private isAtWork(): boolean {
    const { assistant, imports, openDialogs, printing } = this.context
    return assistant.isAnswering || imports.isRunning || openDialogs.count > 0 || printing.isBusy
  }
}
