/**
 * Remembers the last 20 closed tabs so that they can be opened again, newest first; one more
 * pushes out the oldest.
 */
const MAX_CLOSED_TABS = 20

// Newest last, each id once.
let closedTabs: readonly string[] = []

export function pushClosedTab(itemId: string): void {
  // Closing a, b and then a again leaves b, a.
  closedTabs = [...closedTabs.filter(id => id !== itemId), itemId].slice(-MAX_CLOSED_TABS)
}

export function popClosedTab(): string | null {
  const newest = closedTabs.at(-1) ?? null
  closedTabs = closedTabs.slice(0, -1)
  return newest
}

export function purgeClosedTabs(itemIds: ReadonlySet<string>): void {
  closedTabs = closedTabs.filter(id => !itemIds.has(id))
}
