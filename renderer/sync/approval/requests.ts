/*
 * Pure steps over the list of join requests: each takes a state and returns the next one, without
 * changing what it was given.
 */
import type { SyncEnrollRequest } from '../../../shared/channels/sync'

// Devices that ask to join, and which of them the user put aside.
export interface Requests {
  // In the order in which they came.
  requests: readonly SyncEnrollRequest[]
  hidden: ReadonlySet<string>
}

export const NO_REQUESTS: Requests = { requests: [], hidden: new Set() }

export function withRequest(state: Requests, request: SyncEnrollRequest): Requests {
  // The same object goes back, so React sees no change.
  if (state.requests.some(({ id }) => id === request.id)) return state
  return { ...state, requests: [...state.requests, request] }
}

export function withList({ hidden }: Requests, requests: readonly SyncEnrollRequest[]): Requests {
  // Ids that left the list are forgotten: hidden {a, b} with a new list [b] leaves {b}. The chip
  // shows the size of this set.
  return { requests, hidden: new Set(requests.map(({ id }) => id).filter(id => hidden.has(id))) }
}

export function withoutRequest(state: Requests, id: string): Requests {
  return withList(
    state,
    state.requests.filter(request => request.id !== id),
  )
}

export function withHidden(state: Requests, id: string): Requests {
  return { ...state, hidden: new Set([...state.hidden, id]) }
}

export function visibleOf({ requests, hidden }: Requests): readonly SyncEnrollRequest[] {
  return requests.filter(({ id }) => !hidden.has(id))
}
