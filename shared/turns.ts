// Works that must not overlap. Each begins when the one before it has ended, in the order in which
// they were asked for. One that fails tells whoever asked for it, and the next begins all the same.
export class Turns {
  private last: Promise<unknown> = Promise.resolve()

  take<Answer>(work: () => Answer | Promise<Answer>): Promise<Answer> {
    const done = this.last.then(work)
    this.last = done.catch(() => {})
    return done
  }

  // Resolves once all works that were asked for up to now have ended.
  async ended(): Promise<void> {
    await this.last
  }
}
