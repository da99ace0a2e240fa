import { askNoMore, beginAnew, on, useToastStore } from '../ui'

// Whoever clears the store or restores a backup puts another one in the place of that which the
// windows show. They all load anew, as after a lock, so that nobody has to know what to forget.

const KEY = 'zelkora:store-exchange'

// What the new page of the window that asked for it tells.
export interface Outcome {
  message: string
  level?: 'error'
}

interface Left {
  isLocked: boolean
  outcomes: readonly Outcome[]
}

const given = globalThis.sessionStorage?.getItem(KEY) ?? null
if (given !== null) sessionStorage.removeItem(KEY)
// Nothing but `markExchange` writes it.
const left = JSON.parse(given ?? 'null') as Left | null
let outcomes = left?.outcomes ?? []

// This page is the first one that shows the other store.
export const isAfterExchange = left !== null
// And that has a password of its own.
export const isAfterLockedRestore = left?.isLocked === true

let isAsking = false
let isLeft = false
let isReplaced = false

// What this page still holds was meant for the store before.
export const isStoreReplaced = () => isReplaced

// Rejects as `ask` does: then the store is the same as before.
export async function exchangeStore(ask: () => Promise<readonly Outcome[]>): Promise<void> {
  isAsking = true
  try {
    outcomes = await ask()
  } finally {
    isAsking = false
    if (isLeft) loadAnew()
  }
}

export function followExchange(): () => void {
  const leave = () => {
    askNoMore()
    isLeft = true
    if (!isAsking) loadAnew()
  }
  const stops = [
    on('data:cleared', leave),
    on('data:restored', lock => {
      if (!lock?.isLocked) return leave()
      // The lock takes the page away, which follows at once.
      isReplaced = true
      markExchange(true)
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

function loadAnew(): void {
  markExchange()
  beginAnew()
}

function markExchange(isLocked = false): void {
  const left: Left = { isLocked, outcomes }
  sessionStorage.setItem(KEY, JSON.stringify(left))
}

// Once the store is open.
export function tellOutcome(): void {
  for (const { message, level } of outcomes) useToastStore.getState().push(message, level)
  outcomes = []
}
