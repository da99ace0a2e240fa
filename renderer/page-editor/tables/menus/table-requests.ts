import type { AnchorRect } from '../../../ui'

// What the controls inside a table ask the page to open.
export type TableRequest =
  | { kind: 'filter'; tablePos: number; column: number; current: string; anchor: AnchorRect }
  | { kind: 'summary'; tablePos: number; column: number; x: number; y: number; top: number }
