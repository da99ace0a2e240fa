import { setTimeout as sleep } from 'node:timers/promises'
import type { ExitFlush } from '../app/exit-flush'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import type { StoreFollower } from '../store/follower'
import type { StoreLock } from './store-lock'

const MINUTE_MS = 60_000
const LOOK_MS = 10_000
// Whoever opens a machine that slept must not see the windows for longer.
const WAKE_MS = 2_000
// Nobody looked for so long: the machine slept.
const SLEEP_MS = MINUTE_MS
// The screen is hidden by then, whatever is still to be saved.
const SAVING_MS = 2_000
// What a page couldn't save by then waits in it for the next unlocking.
const LONGEST_BEHIND_MS = 60 * MINUTE_MS

// Hides the windows when nobody was at them for as long as the settings say, and locks the store
// once nothing is under way in it.
export class IdleLock implements StoreFollower {
  private lastInputAt = 0
  private lastWakeAt = 0
  private lastLookAt = 0
  private minutes = 0
  private isLocking = false
  // Since then nothing was hidden.
  private hasSlept = false
  private timer: NodeJS.Timeout | undefined

  constructor(
    private readonly context: Basis & {
      blobs: BlobFiles
      exitFlush: ExitFlush
      storeLock: StoreLock
    },
  ) {}

  storeOpened(): void {
    const { log, settings } = this.context
    this.lastInputAt = this.time
    this.minutes = settings.onDevice().storage.autoLockMinutes
    this.lastWakeAt = this.time
    this.lastLookAt = this.time
    this.hasSlept = false
    this.timer = setInterval(() => {
      this.look().catch(error => log.error('idle lock', error))
    }, WAKE_MS).unref()
  }

  // Somebody has come back.
  storeShown(): void {
    this.heardInput()
  }

  heardInput(): void {
    this.lastInputAt = this.time
  }

  storeCloses(): void {
    clearInterval(this.timer)
  }

  private get time(): number {
    return this.context.uptime()
  }

  private async look(): Promise<void> {
    const { blobs, protection, settings, storeLock } = this.context
    const { time } = this
    const { autoLockMinutes } = settings.onDevice().storage
    // A password that is on its way out can't be asked for later.
    const mayHide = autoLockMinutes > 0 && !blobs.isUnsealing
    this.hasSlept = mayHide && (this.hasSlept || time - this.lastWakeAt > SLEEP_MS)
    this.lastWakeAt = time
    if (!this.hasSlept && time - this.lastLookAt < LOOK_MS) return
    this.lastLookAt = time
    if (!mayHide || autoLockMinutes !== this.minutes) this.lastInputAt = time
    this.minutes = autoLockMinutes
    if (!protection.isProtected() || blobs.isUnsealing || this.isLocking) return
    this.isLocking = true
    try {
      if (mayHide && !storeLock.curtain.isDown) await this.hideWhenIdle()
      if (storeLock.curtain.isDown) await this.lockWhenDone()
    } finally {
      this.isLocking = false
    }
  }

  private async hideWhenIdle(): Promise<void> {
    const { exitFlush, host, log, storeLock } = this.context
    const isDue = () => this.hasSlept || this.time - this.lastInputAt >= this.minutes * MINUTE_MS
    if (!isDue()) return
    // Saving counts as such as well.
    const isPageAtWork = storeLock.curtain.isPageAtWork
    const saving = host.window
      .closeDialogs()
      .catch(error => log.error('dialogs', error))
      .then(() => (isPageAtWork ? exitFlush.saveOpenPages() : exitFlush.saveForLock()))
    const isSaved = await Promise.race([saving, sleep(SAVING_MS, false, { ref: false })])
    if (!isDue()) return
    this.hasSlept = false
    await storeLock.hide(isPageAtWork || !isSaved)
  }

  // What can't be saved, or isn't done, puts it off until the next look.
  private async lockWhenDone(): Promise<void> {
    const { exitFlush, storeLock } = this.context
    const { curtain } = storeLock
    if (curtain.hasPagesBehind) {
      const isDone = !curtain.isPageAtWork && (await exitFlush.saveForLock())
      if (!isDone && curtain.downMs < LONGEST_BEHIND_MS) return
      await storeLock.emptyWindows()
    }
    if (!curtain.isWorkBehind) await storeLock.lockHidden()
  }
}
