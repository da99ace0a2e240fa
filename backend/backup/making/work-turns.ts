import { Turns } from '../../../shared/turns'
import { UserError } from '../../errors'
import { endArchiveWork } from '../archive-work'

// What is done with the store as a whole, or with its backups: one piece at a time. The locking of the
// store breaks it off.
export class WorkTurns {
  private readonly turns = new Turns()
  private isBreaking = false
  private isAtWork = false
  private isOver = false

  get isBusy(): boolean {
    return this.isAtWork
  }

  // At the program's end also afterwards: whoever was broken off hears of it a moment later.
  get isBreakingOff(): boolean {
    return this.isBreaking || this.isOver
  }

  // The program ends.
  get isClosed(): boolean {
    return this.isOver
  }

  // Waits for what is under way, and holds up what comes after it.
  alone<T>(work: () => Promise<T>): Promise<T> {
    return this.next(async () => {
      this.goOn()
      return work()
    })
  }

  // Throws when the work is to end.
  goOn(): void {
    if (this.isBreaking) throw new UserError('storage.locked')
  }

  // Breaks off what is under way and what waits behind it.
  async breakOff<T>(work: () => Promise<T>): Promise<T> {
    this.isBreaking = true
    // Between two workers there is none to end.
    const ending = setInterval(endArchiveWork, 50)
    endArchiveWork()
    try {
      return await this.next(() => {
        clearInterval(ending)
        return work()
      })
    } finally {
      clearInterval(ending)
      this.isBreaking = false
    }
  }

  async close(): Promise<void> {
    this.isOver = true
    await this.breakOff(async () => {})
  }

  private next<T>(work: () => Promise<T>): Promise<T> {
    return this.turns.take(async () => {
      this.isAtWork = true
      try {
        return await work()
      } finally {
        this.isAtWork = false
      }
    })
  }
}
