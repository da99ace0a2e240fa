// A service that holds something of the open store, or does something with it, says so by these,
// and joins by the line that makes it in `createServices`.
export interface StoreFollower {
  // The store can be used from now on. Services hear it in the order in which they are made.
  storeOpened?(): void
  // The store is about to be closed, perhaps for a moment only. Afterwards nothing writes but what
  // the user does.
  storeCloses?(): void | Promise<void>

  // For whoever shows or gives out what is written, beside the pages. The windows can show a locked
  // store while it is still open.
  storeShown?(): void
  storeHidden?(): void | Promise<void>

  // The store is about to be locked, or the program ends. What the user has under way is cut off.
  cutOff?(): void | Promise<void>
  // Something is under way that a lock would cut off: it waits.
  readonly isAtWork?: boolean

  // The same content lies in another file: the store's password came or went, or its file was lost.
  storeRecoded?(): void
  // The attachments of an open store with a password have been encrypted, if any were not.
  storeSealed?(): void
  // The store was cleared or restored: the content is another one.
  storeReplaced?(): void
  // Nothing of it may stay in memory.
  storeLocked?(): void
}
