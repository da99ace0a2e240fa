/*
 * Gives tests an EditorSession on a detached div and drives it by the events and handler calls a
 * browser would otherwise make. Typing and key presses go through the session's own view, so its
 * plugins answer them, and the result stays in view.state for the next helper. An undo cache can
 * outlive its session: the same one goes into the options of the next.
 */
import { TextSelection } from 'prosemirror-state'
import { NOTE_BASE_FONT_PX } from '../core/active-format'
import { EditorSession, type EditorSessionOptions } from './editor-session'

// Pages in a document without layout, and hands that write in them.

export function openPage(
  value: string,
  options: Partial<EditorSessionOptions> = {},
): EditorSession {
  // The options are spread last and win field by field: an events object that is given replaces
  // the default one whole.
  return new EditorSession(document.createElement('div'), {
    itemId: null,
    value,
    baseFontPx: NOTE_BASE_FONT_PX,
    undoCache: null,
    events: { onChange() {} },
    getScrollContainer: () => null,
    ...options,
  })
}

export type Cache = NonNullable<EditorSessionOptions['undoCache']>
type HistoryState = Parameters<Cache['setNoteHistoryFromStepLog']>[1]
type MemoryCache = Cache & { restart(): MemoryCache }

// Where the undo history waits while a page is closed.
export function memoryCache(stored: HistoryState = null): MemoryCache {
  let log: Parameters<Cache['setNoteHistoryFromStepLog']>[0] = null
  let state: HistoryState = null
  return {
    getNoteHistory: () => state ?? undefined,
    getNoteStepLog: () => log ?? undefined,
    setNoteHistoryFromStepLog(nextLog: typeof log, nextState: typeof state) {
      log = nextLog
      state = nextState
    },
    // What was set in this run goes before what was stored; with neither the answer is null.
    async loadPersisted() {
      const kept = state ?? stored
      return kept && { kind: 'note', state: kept }
    },
    onFlush: () => () => {},
    // After a restart only what was stored is left.
    restart: () => memoryCache(state ?? stored),
  }
}

export function type({ view }: EditorSession, text: string): void {
  for (const letter of text) {
    const charCode = letter.charCodeAt(0)
    // False means that a handler prevented the default: the letter is written already, and going
    // on would double it.
    const isLeft = view.dom.dispatchEvent(
      new KeyboardEvent('keypress', { charCode, cancelable: true }),
    )
    // Over several lines the editor writes it itself.
    if (!isLeft) continue
    view.dom.dispatchEvent(new InputEvent('beforeinput', { inputType: 'insertText', data: letter }))
    // Read anew for each letter, since the one before has moved the caret.
    const { from, to } = view.state.selection
    const insert = () => view.state.tr.insertText(letter, from, to)
    if (!view.someProp('handleTextInput', handle => handle(view, from, to, letter, insert))) {
      view.dispatch(insert())
    }
  }
}

// Answers whether the editor took the key.
export function press(
  { view }: EditorSession,
  key: string,
  modifiers: KeyboardEventInit = {},
): boolean {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...modifiers })
  return view.someProp('handleKeyDown', handle => handle(view, event)) === true
}

// Behind the text.
export function caretAt({ view }: EditorSession, text: string): void {
  view.state.doc.descendants((node, pos) => {
    // The walk goes on after a match, so the last text node that has the text wins, at its first
    // match there. For "ab" in "xaby" at position 1 the caret is 1 + 1 + 2 = 4.
    const at = node.text?.indexOf(text) ?? -1
    if (at < 0) return
    const caret = TextSelection.create(view.state.doc, pos + at + text.length)
    view.dispatch(view.state.tr.setSelection(caret))
  })
}
