/*
 * Gathers the figures about a text and its main caret. The cheap ones come straight from the
 * editor state; those that need the whole text are computed apart and handed in, so they may also
 * come later.
 */
import type { EditorView } from '@codemirror/view'
import { countWordsAndNonSpace } from '../../../shared/text/count'
import { utf8ByteLength } from '../../../shared/text/utf8'
import type { EditorStats } from '../../workspace'

export interface CodeEditorStats extends EditorStats {
  selectionChars: number
  // Of the caret, both from 1 on.
  line: number
  column: number
  heavyPending: boolean
}

// What can only be told by reading the whole text.
export interface HeavyStats {
  words: number
  charsNoSpaces: number
  bytes: number
}

export function computeHeavy(text: string): HeavyStats {
  return { ...countWordsAndNonSpace(text), bytes: utf8ByteLength(text) }
}

/**
 * Without `heavy` the words are 0 only to fill the place, and `heavyPending` tells so.
 */
export function statsFromView(
  { state }: Pick<EditorView, 'state'>,
  heavy: HeavyStats | null,
): CodeEditorStats {
  const { doc, selection } = state
  // The caret is the head. At 12, in a line from 10, its column is 3.
  const { from, to, head } = selection.main
  const line = doc.lineAt(head)
  return {
    lines: doc.lines,
    chars: doc.length,
    selectionChars: to - from,
    line: line.number,
    column: head - line.from + 1,
    heavyPending: heavy === null,
    ...(heavy ?? { words: 0 }),
  }
}

export function collectStats(view: Pick<EditorView, 'state'>): CodeEditorStats {
  return statsFromView(view, computeHeavy(view.state.doc.toString()))
}
