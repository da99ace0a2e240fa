/*
 * Gives the editor's library the program's own words for its phrases. The table pairs each phrase,
 * spelled exactly as it is looked up, with a message key, and translatedPhrases turns it into an
 * extension.
 */
import { EditorState, type Extension } from '@codemirror/state'
import type { MessageKey } from '../../../shared/messages'
import { translateCached as t } from '../../ui'

// What the editor's library says by itself, to the eye and to a screen reader.
const keys = {
  'Go to line': 'codePhrases.goToLine',
  go: 'codePhrases.go',
  'Fold line': 'codePhrases.foldLine',
  'Unfold line': 'codePhrases.unfoldLine',
  'Folded lines': 'codePhrases.foldedLines',
  'Unfolded lines': 'codePhrases.unfoldedLines',
  to: 'codePhrases.to',
  'current match': 'codePhrases.currentMatch',
  'on line': 'codePhrases.onLine',
  'replaced match on line $': 'codePhrases.replacedOnLine',
  'replaced $ matches': 'codePhrases.replacedMatches',
  'Selection deleted': 'codePhrases.selectionDeleted',
  'Control character': 'codePhrases.controlCharacter',
  close: 'codePhrases.close',
} satisfies Record<string, MessageKey>

export function translatedPhrases(): Extension {
  // The messages are read at this call: an extension built earlier keeps the words it got then.
  const phrases = Object.entries(keys).map(([phrase, key]) => [phrase, t(key)])
  return EditorState.phrases.of(Object.fromEntries(phrases))
}
