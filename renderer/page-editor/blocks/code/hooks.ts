import type { Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { CodeBlockAttrs } from '../../../../shared/editor/schema/code-block'
import {
  NOTE_CODE_LOOKS_TR,
  NOTE_CODE_MIRROR_TR,
  NOTE_CODE_RUN_TR,
} from '../../core/transaction-metas'

// How a change counts in the page's history. What is typed is undone by the word, whatever takes
// text away is a step of its own, as a command is, and how a text is shown is undone together with
// the text.
export type CodeChangeKind = 'typed' | 'erased' | 'command' | 'look'

const INPUT_TYPES: Partial<Record<CodeChangeKind, string>> = {
  typed: 'insertText',
  erased: 'deleteContent',
}

export function markCodeChange(tr: Transaction, kind: CodeChangeKind, run: object): Transaction {
  return tr
    .setMeta(NOTE_CODE_MIRROR_TR, INPUT_TYPES[kind])
    .setMeta(NOTE_CODE_LOOKS_TR, kind === 'look')
    .setMeta(NOTE_CODE_RUN_TR, run)
}

// Where a pane of code stands: it is a block of the page, or one half of a comparison. What is
// missing is not offered there.
export interface CodePlace {
  readonly page: EditorView
  // Of the block in the page.
  getPos(): number | undefined
  write(attrs: Partial<CodeBlockAttrs>, kind: CodeChangeKind): void
  toggleCompare(): void
  setMaximized(isWanted: boolean): void
  isMaximized(): boolean
  differences?: {
    toggle(): void
    step(dir: -1 | 1): void
  }
  convertToPage?(): void
  unwrapToText?(): void
}

// What the controls of a block do with it.
export interface NoteCodeHooks {
  syncAttrs(attrs: Partial<Omit<CodeBlockAttrs, 'source'>>): void
  // A new text in one step of the history, apart from what is typed around it.
  replaceSource(source: string): void
  togglePreview(): void
}
