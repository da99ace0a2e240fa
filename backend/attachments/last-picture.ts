import type { StoreFollower } from '../store/follower'

// The item that a picture was stored for last, null before the first one of this run.
export class LastPicture implements StoreFollower {
  itemId: string | null = null

  storeLocked(): void {
    this.itemId = null
  }
}
