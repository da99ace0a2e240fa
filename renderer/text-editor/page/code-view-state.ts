import type { StateEffect, Text } from '@codemirror/state'
import type { CodePreviewMode } from '../chrome/preview-mode'
import type { CodePreviewKind } from '../editor/capabilities'
import type { LogFilter } from '../structure/log-filter'

// How a text page was left, while the window lives. A length tells for which text folds, caret
// and scroll position hold.
export interface CodeViewState {
  selection?: { anchor: number; head: number }
  folds?: string
  foldsDocLength?: number
  scrollSnapshot?: StateEffect<unknown>
  scrollDocLength?: number
  // The text itself, unless it is long: who changed it meanwhile has moved the caret's words.
  scrollDoc?: Text | undefined
  previewMode?: CodePreviewMode
  previewModeKind?: CodePreviewKind
  logFilter?: LogFilter
  logFilterOpen?: boolean
}

const byItem = new Map<string, CodeViewState>()

export function saveCodeViewState(itemId: string, patch: CodeViewState): void {
  byItem.set(itemId, { ...byItem.get(itemId), ...patch })
}

export function getCodeViewState(itemId: string): CodeViewState | undefined {
  return byItem.get(itemId)
}
