const AT_ONCE = 3

// Does up to three things at once, in the order in which `next` gives them.
export class Lanes<Job> {
  // Of the last thing that was done. Null: it worked.
  failure: unknown = null
  private readonly running = new Set<Promise<void>>()
  private isGoing = false

  constructor(
    private readonly next: () => Job | undefined,
    private readonly work: (job: Job) => Promise<void>,
  ) {}

  get isBusy(): boolean {
    return this.running.size > 0
  }

  // To be called whenever there may be something to do. After a failure it goes on with the next
  // call.
  start(): void {
    this.isGoing = true
    this.fill()
  }

  // The failure of what comes to its end first.
  async outcome(): Promise<unknown> {
    await Promise.race(this.running)
    return this.failure
  }

  // What runs comes to its end.
  pause(): void {
    this.isGoing = false
  }

  // Resolves when nothing runs any more.
  async close(): Promise<void> {
    this.pause()
    await Promise.all(this.running)
  }

  private fill(): void {
    while (this.isGoing && this.running.size < AT_ONCE) {
      const job = this.next()
      if (!job) {
        if (this.running.size === 0) this.failure = null
        return
      }
      const run: Promise<void> = this.work(job).then(
        () => {
          this.failure = null
          this.running.delete(run)
          this.fill()
        },
        error => {
          this.failure = error
          this.running.delete(run)
        },
      )
      this.running.add(run)
    }
  }
}
