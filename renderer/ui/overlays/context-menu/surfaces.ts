import type { ReactNode } from 'react'
import type { PasteAdapter } from './clipboard'
import type { ContextMenuPoint } from './model'

// How editors and the context menu work together. A press moves the caret and
// may destroy a selection before the backend's request for a menu arrives, so
// the surface under the pointer arms a snapshot of its state when the press
// begins, and the host takes it from there.

export interface ContextMenuSurface {
  // None while another element has the keyboard focus.
  buildKeyboardSnapshot(): ContextMenuSnapshot | null
  live(): SurfaceLiveState
  // Carries out a row that isn't the host's own; ids it does not know are ignored.
  execute(id: string, point: ContextMenuPoint): void
  // Holds the focus while the surface is edited.
  surfaceEl(): HTMLElement | null
  paste: PasteAdapter
  // The rows of a slot entry. They carry the menu item role, keep the focus
  // where it is, and call `close` when they are done.
  renderSlot?(slot: MenuSlot, point: ContextMenuPoint, close: () => void): ReactNode
}

export type MenuSlot = 'table-menu'

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

export type Invocation =
  | { invokedBy: 'mouse' }
  // The selection's head, in viewport pixels; all zero when it can't be measured.
  | { invokedBy: 'keyboard'; caretRect: Rect }

export type LockedState = 'no' | 'session-unlocked'

export interface SnapshotSelection {
  empty: boolean
  // It reaches from the start of one top-level block to the end of one.
  wholeBlocks: boolean
  hasTextSelection: boolean
  clickedInsideSelection: boolean
  hasCellSelection: boolean
}

export type ContextMenuSnapshot = Invocation & {
  selection: SnapshotSelection
  locked: LockedState
  surface:
    | { kind: 'rich'; hit: RichContextHit }
    | { kind: 'plain'; selectionTools: PlainSelectionTools; caretTools: PlainCaretTools }
    | { kind: 'field' }
}

// What lies under the pointer, or at the caret for the keyboard.
export interface RichContextHit {
  tableCell?: TableCellHit
  chip?: ChipHit
  webLink?: WebLinkHit
}

export interface TableCellHit {
  tablePos: number
  cellPos: number | null
  canMerge: boolean
  canSplit: boolean
  sortActive: boolean
}

export interface ChipHit {
  href: string
  itemId: string
}

export interface WebLinkHit {
  href: string
  isFile: boolean
}

export interface PlainSelectionTools {
  canDecodeJwt: boolean
  canDecodeBase64: boolean
  canDecodeUrl: boolean
  canHash: boolean
  canFormatJson: boolean
  canUnescapeJson: boolean
}

export interface PlainCaretTools {
  canFormatDoc: boolean
  canFold: boolean
  isLog: boolean
}

// Counters that are only compared: the document's grows with each change of it,
// the selection's with each change of either.
export interface SurfaceLiveState {
  docVersion: number
  selectionVersion: number
}

export interface ArmedContextSnapshot {
  snapshot: ContextMenuSnapshot
  surface: ContextMenuSurface
  // Where the press happened, in the viewport.
  client: { x: number; y: number }
}

const surfaces = new Set<ContextMenuSurface>()
let armed: ArmedContextSnapshot | null = null

export function registerContextMenuSurface(surface: ContextMenuSurface): () => void {
  surfaces.add(surface)
  return () => surfaces.delete(surface)
}

export function findKeyboardSurface(): {
  surface: ContextMenuSurface
  snapshot: ContextMenuSnapshot
} | null {
  for (const surface of surfaces) {
    const snapshot = surface.buildKeyboardSnapshot()
    if (snapshot) return { surface, snapshot }
  }
  return null
}

export function armContextSnapshot(entry: ArmedContextSnapshot): void {
  armed = entry
}

export function takeContextSnapshot(): ArmedContextSnapshot | null {
  const entry = armed
  armed = null
  return entry
}

export function clearContextSnapshot(): void {
  armed = null
}

const PRIMARY_BUTTON = 0
const SECONDARY_BUTTON = 2

export function isSecondaryPointerGesture(
  event: { button: number; ctrlKey: boolean },
  platform: string,
): boolean {
  if (event.button === SECONDARY_BUTTON) return true
  return platform === 'darwin' && event.button === PRIMARY_BUTTON && event.ctrlKey
}
