import type { StoreFollower } from '../store/follower'

// Pages with a lock that were opened with the password in this run.
export class UnlockedItems extends Set<string> implements StoreFollower {
  storeReplaced(): void {
    this.clear()
  }

  storeLocked(): void {
    this.clear()
  }
}
