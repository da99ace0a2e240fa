import type { MouseEvent } from 'react'

// A double-click acts once.
export function onSingleClick(handler: () => void): (event: MouseEvent) => void {
  return event => {
    if (event.detail !== 2) handler()
  }
}
