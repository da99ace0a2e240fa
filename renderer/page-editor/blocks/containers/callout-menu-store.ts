/*
 * Holds the single request behind the callout kind menu: a callout's icon sets it, the menu draws
 * from it, and null means that the menu is closed.
 */
import type { EditorView } from 'prosemirror-view'
import { create } from 'zustand'

// The callout whose kind is being chosen.
export interface CalloutKindRequest {
  view: EditorView
  pos: number
  kind: string
  anchor: HTMLElement
}

export const useCalloutMenu = create<{ request: CalloutKindRequest | null }>(() => ({
  request: null,
}))

export function openCalloutMenu(request: CalloutKindRequest): void {
  useCalloutMenu.setState({ request })
}

export function closeCalloutMenu(): void {
  useCalloutMenu.setState({ request: null })
}
