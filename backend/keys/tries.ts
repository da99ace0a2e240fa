import { setTimeout as sleep } from 'node:timers/promises'

const FREE_TRIES = 3
const LONGEST_MS = 10_000

// Guesses come one after the other, and each wrong one in a row holds up the next for longer.
// Nobody is locked out: the right one still opens.
export class Tries {
  private last: Promise<unknown> = Promise.resolve()
  private wrongInRow = 0

  next<T>(guess: () => Promise<T | null>): Promise<T | null> {
    const answer = this.last.then(async () => {
      const found = await guess()
      this.wrongInRow = found === null ? this.wrongInRow + 1 : 0
      return found
    })
    this.last = answer.then(
      () => this.pause(),
      () => {},
    )
    return answer
  }

  private async pause(): Promise<void> {
    const late = this.wrongInRow - FREE_TRIES
    if (late > 0) await sleep(Math.min(LONGEST_MS, 500 * 2 ** late), undefined, { ref: false })
  }
}
