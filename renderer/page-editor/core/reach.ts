import type { Selection } from 'prosemirror-state'

export interface Reach {
  from: number
  to: number
}

// Selected cells are ranges of their own, and not in their order.
export function reachOf({ ranges }: Selection): Reach {
  return {
    from: Math.min(...ranges.map(({ $from }) => $from.pos)),
    to: Math.max(...ranges.map(({ $to }) => $to.pos)),
  }
}
