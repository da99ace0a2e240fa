import type { Log } from '../basis'
import { appendFileSync, existsSync, rmSync } from '../disk/own-files'

// It answers five seconds after its tabs have come.
const LONGEST_SILENCE_MS = 10_000

// Does the window still answer? A page can stop it for good, and would do so again at each start: a file
// tells the next one. A window that had no time to answer isn't stopped: the power can fail soon after
// a start.
export class WindowWatch {
  private isStopped: boolean
  private silence: NodeJS.Timeout | undefined

  constructor(
    private readonly file: string,
    private readonly log: Log,
  ) {
    this.isStopped = existsSync(file)
  }

  // Whether it stopped in the last run. Who asks is told once, and so is the next start when this one
  // ends by a power cut.
  takeStopped(): boolean {
    const { isStopped } = this
    this.isStopped = false
    if (isStopped) this.note(false)
    return isStopped
  }

  // Its tabs come: from now on they can stop it.
  begin(): void {
    clearTimeout(this.silence)
    this.silence = setTimeout(() => this.note(true), LONGEST_SILENCE_MS).unref()
  }

  // It answers with all its tabs.
  end(): void {
    clearTimeout(this.silence)
    this.note(false)
  }

  // What is noted of an earlier silence is over. Tabs that are still coming can stop it yet.
  answers(): void {
    this.note(false)
  }

  clear(): void {
    clearTimeout(this.silence)
    rmSync(this.file, { force: true })
  }

  private note(isSilent: boolean): void {
    try {
      if (isSilent) appendFileSync(this.file, '')
      else rmSync(this.file, { force: true })
    } catch (error) {
      // The window that says so may be about to close.
      this.log.error('window watch', error)
    }
  }
}
