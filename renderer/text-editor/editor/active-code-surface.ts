import type { Extension } from '@codemirror/state'
import { EditorView } from '@codemirror/view'

// The code editor that was used last: the palette's tools act on it.
export interface ActiveCodeSurface {
  view: EditorView
  getLanguage(): string
  // Pins it on the page or block that the editor belongs to.
  setLanguage?(language: string): void
  // What only a code block can do: it turns into paragraphs, or shows another text beside its own.
  unwrapToText?(): void
  toggleCompare?(): void
}

let active: { surface: ActiveCodeSurface; focusedAt: number } | null = null
let lastFocusStamp = 0

// One counter for code and documents tells which of them was used last.
export function nextFocusStamp(): number {
  lastFocusStamp += 1
  return lastFocusStamp
}

export function getActiveCodeSurface(): ActiveCodeSurface | null {
  if (active && !active.surface.view.dom.isConnected) active = null
  return active?.surface ?? null
}

export function getActiveCodeSurfaceFocusedAt(): number {
  return getActiveCodeSurface() && active ? active.focusedAt : 0
}

export function codeSurfaceTracker(make: (view: EditorView) => ActiveCodeSurface): Extension {
  return EditorView.domEventObservers({
    focus(_event, view) {
      active = { surface: make(view), focusedAt: nextFocusStamp() }
    },
  })
}
