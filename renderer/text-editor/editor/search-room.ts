import { searchPanelOpen } from '@codemirror/search'
import type { Extension } from '@codemirror/state'
import { EditorView } from '@codemirror/view'

// The find panel lies over the text. Room for it comes above the first line, and the scroll
// position makes up for that: the text stays where it is, and one can scroll up to what the
// panel covers.

// As high as it gets in a narrow pane.
const ROOM_PX = 112

export const searchRoom: Extension = [
  EditorView.theme({
    '.cm-panels.cm-panels-top': {
      position: 'absolute',
      // Above what the text tells of the place under the pointer.
      zIndex: 501,
      top: '6px',
      left: 'auto',
      right: '16px',
      width: '34rem',
      maxWidth: 'calc(100% - 2rem)',
      borderBottom: 'none',
      borderRadius: 'var(--radius-lg)',
      backgroundColor: 'var(--color-raised)',
      boxShadow: 'var(--shadow-float)',
    },
    '&.cm-searching .cm-content': {
      minHeight: `calc(100% + ${ROOM_PX}px)`,
      // Above the room that the first line has in any case.
      paddingTop: `${ROOM_PX + 10}px`,
    },
    '&.cm-searching .cm-gutters': { height: `calc(100% + ${ROOM_PX}px)` },
  }),
  // By `:has` the panel would be looked for in the whole text at each letter.
  EditorView.editorAttributes.of(({ state }) =>
    searchPanelOpen(state) ? { class: 'cm-searching' } : null,
  ),
  EditorView.updateListener.of(({ startState, state, view }) => {
    const isOpen = searchPanelOpen(state)
    if (isOpen === searchPanelOpen(startState)) return
    view.scrollDOM.scrollTop += isOpen ? ROOM_PX : -ROOM_PX
  }),
]
