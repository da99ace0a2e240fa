// Works that must not overlap. Each begins when the one before it has ended, in the order in which
// they were asked for. One that fails tells whoever asked for it, and the next begins all the same.
export class Turns {
  private last: Promise<unknown> = Promise.resolve()

  take<Answer>(work: () => Answer | Promise<Answer>): Promise<Answer> {
    const done = this.last.then(work)
    // The answer is for whoever asked alone: it can be a text of a store that is locked by then.
    this.last = done.then(
      () => {},
      () => {},
    )
    return done
  }

  // Resolves once all works that were asked for up to now have ended.
  async ended(): Promise<void> {
    await this.last
  }
}
