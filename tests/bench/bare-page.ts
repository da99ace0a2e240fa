/*
 * Puts a bare ProseMirror view or a bare CodeMirror editor into the page, to stand beside the
 * program's own editors. Opening a page reads the HTML with the shared reader and times both
 * reading and drawing, while the code editor is only set up for typing. The ProseMirror view is
 * kept between calls: the next opening destroys it, and focusEnd works on it.
 */
import { defaultKeymap, history, historyKeymap } from '@codemirror/commands'
import { json } from '@codemirror/lang-json'
import { defaultHighlightStyle, syntaxHighlighting } from '@codemirror/language'
import { EditorView as CodeView, keymap as codeKeymap, lineNumbers } from '@codemirror/view'
import { baseKeymap } from 'prosemirror-commands'
import { keymap } from 'prosemirror-keymap'
import { EditorState, Selection } from 'prosemirror-state'
import { EditorView } from 'prosemirror-view'
import { NoteReader } from '../../shared/editor'

// A page with nothing but the library's view of the same text. Runs in the browser.

const reader = new NoteReader(document.implementation.createHTMLDocument(''))
let view: EditorView | null = null

const bare = {
  // Answers how long it took to read and to draw.
  open(html: string): number {
    view?.destroy()
    const start = performance.now()
    const state = EditorState.create({ doc: reader.htmlToDoc(html), plugins: [keymap(baseKeymap)] })
    view = new EditorView(document.body, { state })
    // Asking for the height forces the layout to happen now. Without it the browser would put that
    // work off until after the clock is read.
    void document.body.offsetHeight
    return performance.now() - start
  },
  openCode(doc: string): void {
    const parent = document.body.appendChild(document.createElement('div'))
    const frame = CodeView.theme({ '&': { height: '600px', width: '900px' } })
    const colors = syntaxHighlighting(defaultHighlightStyle)
    // Nobody writes code without these.
    const needed = [lineNumbers(), history(), codeKeymap.of([...defaultKeymap, ...historyKeymap])]
    const extensions = [needed, CodeView.lineWrapping, json(), colors, frame]
    new CodeView({ doc, parent, extensions }).focus()
  },
  focusEnd(): void {
    if (!view) return
    view.focus()
    view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)).scrollIntoView())
  },
}

Object.assign(window, { bare })
