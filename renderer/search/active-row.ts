import type { PointerEvent } from 'react'

// The row that Enter acts on. One that the keys chose is brought into view.
export interface ActiveRow {
  index: number
  isByKeyboard: boolean
}

// Rows that scroll under a resting pointer don't count as touched.
export function hasMoved({ movementX, movementY }: PointerEvent): boolean {
  return movementX !== 0 || movementY !== 0
}
