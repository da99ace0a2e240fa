import { type ComponentType, memo, type ReactNode } from 'react'
import type { TextPageLanguage } from '../../../shared/code/languages'
import type { ItemLayoutWidth } from '../../../shared/records'
import type { WritingPlace } from '../save/pane-registry'
import type { ViewMode } from '../tab-record'
import type { EditorStats } from './editor-stats'
import type { UndoCache } from './undo-cache-of'

// Which editor shows an item in a pane: one for each kind of item, registered by its area.
// An editor is mounted when its item is loaded and not hidden by a lock, anew for each item (a
// diagram also for each new scene from outside).

export interface ItemEditorProps {
  itemId: string
  // The text of the tab. It also changes from outside: after a sync, or when an older
  // version comes back.
  body: string
  // False while the page is turned into another format.
  editable: boolean
  // The whole text, as it is to be stored. Writing it out at each key press is too much for
  // a long one: until the user rests, `onPendingEdit` is enough.
  onChange(body: string): void
  // To be called at every edit that `onChange` hasn't told of, not only at the first: a save
  // in between has marked the tab as stored.
  onPendingEdit(): void
  onStatsChange(stats: EditorStats): void
  // How the pane gets at what the editor holds. Null when it is gone.
  registerHandle(handle: ItemEditorHandle | null): void
  undoCache: UndoCache
  language: TextPageLanguage
  layoutWidth: ItemLayoutWidth
  spellcheck: boolean
  // Title and dates of a document, above its text.
  header: ReactNode
  // What acts on the page as a whole, for the end of the editor's toolbar. Null in a split:
  // the pane shows it then.
  pageActions: ReactNode
}

export interface ItemEditorHandle {
  itemId: string
  // What the editor holds now, as it is to be stored. Throws when it can't be read: then the
  // user stays where the text is.
  readBody(): string
  // The caret stays where it is, at first at the start.
  focus(place?: WritingPlace): void
  // For a press beside the text.
  focusAtPoint?(x: number, y: number): void
  // Shows the first place where the text stands, for a search hit. One writes on behind it.
  revealText?(text: string): void
  // Where the page changes its form, the caret goes on behind the same words.
  textBeforeCaret?(): string
  setCaretBehind?(text: string): void
  // The numbers that a large text leaves out until they are asked for.
  computeHeavyStats?(): void
}

export interface ItemMenuProps {
  itemId: string
  close(): void
}

export interface ItemEditor {
  kind: ViewMode
  component: ComponentType<ItemEditorProps>
  // What it tells in the status bar, beside the numbers of the text.
  status?: ComponentType<{ itemId: string }>
  // The stored item to look at, where its text says little.
  preview?: ComponentType<{ body: string | null }>
  // The kind's own rows in the menu of the page.
  menu?: ComponentType<ItemMenuProps>
}

export function registerItemEditor(editor: ItemEditor): void {
  // The tab changes with the first letter after a save, and again when it is saved: the editor is
  // not drawn anew for that.
  editors[editor.kind] = { ...editor, component: memo(editor.component) }
}

export function itemEditorOf(kind: ViewMode): ItemEditor | undefined {
  return editors[kind]
}

const editors: Partial<Record<ViewMode, ItemEditor>> = {}
