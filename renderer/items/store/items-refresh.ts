// After a local reorder of the board, refreshes of the item list wait a moment: an
// answer read before the write would put the cards back. However many are asked for
// meanwhile, one runs.

let suppressItemsRefreshUntil = 0
let deferredRefresh: (() => void) | null = null
let timer: ReturnType<typeof setTimeout> | undefined

export function suppressItemsRefresh(ms = 2000): void {
  suppressItemsRefreshUntil = performance.now() + ms
  if (deferredRefresh) armTimer()
}

function shouldSuppressItemsRefresh(): boolean {
  return performance.now() < suppressItemsRefreshUntil
}

export function refreshItemsOrDefer(refresh: () => void): void {
  if (!shouldSuppressItemsRefresh()) {
    refresh()
    return
  }
  deferredRefresh = refresh
  armTimer()
}

export function cancelDeferredItemsRefresh(): void {
  clearTimeout(timer)
  deferredRefresh = null
}

function armTimer(): void {
  clearTimeout(timer)
  timer = setTimeout(
    () => {
      const refresh = deferredRefresh
      deferredRefresh = null
      refresh?.()
    },
    Math.max(0, suppressItemsRefreshUntil - performance.now()),
  )
}

// Only the answer of the newest list request is stored.
let itemsFetchSeq = 0

export function beginItemsFetch(): { isNewest(): boolean } {
  itemsFetchSeq += 1
  const own = itemsFetchSeq
  return { isNewest: () => own === itemsFetchSeq }
}
