// While the tabs of the last session can still come back, nobody may store a layout of
// tabs or land on a start page.

let isPending = false
const listeners = new Set<() => void>()

export function claimSessionRestore(): void {
  setPending(true)
}

export function releaseSessionRestore(): void {
  setPending(false)
}

export function isSessionRestorePending(): boolean {
  return isPending
}

export function subscribeSessionRestore(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

function setPending(pending: boolean): void {
  if (isPending === pending) return
  isPending = pending
  for (const listener of [...listeners]) listener()
}
