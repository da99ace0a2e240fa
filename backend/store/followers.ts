import type { StoreFollower } from './follower'

type Ending = 'storeCloses' | 'storeHidden' | 'cutOff'

// All services, in the order in which they were made.
export class Followers {
  private all: readonly StoreFollower[] = []

  join(services: object): void {
    // One can have two names.
    this.all = [...new Set<StoreFollower>(Object.values(services))]
  }

  tell(event: Exclude<keyof StoreFollower, Ending | 'isAtWork'>): void {
    for (const each of this.all) each[event]?.()
  }

  // The last one first. None waits for another, and one that fails holds up none.
  async end(...steps: Ending[]): Promise<void> {
    const last = this.all.toReversed()
    const endings = steps.flatMap(step => last.map(async each => each[step]?.()))
    const failures = (await Promise.allSettled(endings)).flatMap(ending =>
      ending.status === 'rejected' ? [ending.reason] : [],
    )
    if (failures.length > 0) throw new AggregateError(failures, 'Not every service has ended')
  }

  get areAtWork(): boolean {
    return this.all.some(each => each.isAtWork)
  }
}
