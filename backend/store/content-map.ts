import type { StoreFollower } from './follower'

// What is remembered about the content of the store, as long as that stays the same.
export class ContentMap<Key, Value> extends Map<Key, Value> implements StoreFollower {
  storeReplaced(): void {
    this.clear()
  }

  storeLocked(): void {
    this.clear()
  }
}
