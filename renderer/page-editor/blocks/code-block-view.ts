/*
 * Shows a block of code as a CodeMirror editor inside a ProseMirror node whose text lives in the
 * attribute `source`. Text flows both ways: a change in the code is mirrored into the attribute,
 * and a change of the node, as by an undo, is patched into the code with a flag set that stops the
 * mirror. Arrow keys at the edges and Ctrl-Enter lead the caret out into the page, and Backspace
 * in an empty block turns it into a paragraph.
 */
import { defaultKeymap, indentWithTab } from '@codemirror/commands'
import { EditorState, Prec } from '@codemirror/state'
import { EditorView as CodeView, drawSelection, keymap, lineNumbers } from '@codemirror/view'
import type { Node } from 'prosemirror-model'
import { TextSelection } from 'prosemirror-state'
import type { EditorView, NodeView } from 'prosemirror-view'
import { noteCodeLangLabel } from '../../../shared/code/detection/labels'
import { registerCodeSurface } from '../../ui'
import { lineBesideBlockTr } from '../core/document-rules'
import { textReplaceRange } from '../core/replace-range'
import { NOTE_CODE_MIRROR_TR } from '../core/transaction-metas'
import { undoInPage } from '../history/undo-in-page'

const theme = CodeView.theme({
  '&': { background: 'none', color: 'var(--color-fg)' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { font: '13px/1.5 var(--code-font-family)' },
  '.cm-content': { padding: '10px 0', caretColor: 'var(--color-fg)' },
  '.cm-line': { padding: '0 14px 0 0' },
  '.cm-cursor': { borderLeftColor: 'var(--color-fg)' },
  '.cm-gutters': { border: 'none', background: 'none', color: 'var(--color-subtle)' },
  '.cm-lineNumbers .cm-gutterElement': { minWidth: '2.5rem', padding: '0 14px 0 0' },
  '.cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground':
    { background: 'var(--color-selection-tint)' },
})

/**
 * Null when no node is drawn at this position or the one there holds no code editor.
 */
export function codeEditorAt(view: EditorView, pos: number): CodeView | null {
  const dom = view.nodeDOM(pos)
  const editor = dom instanceof Element ? dom.querySelector<HTMLElement>('.cm-editor') : null
  return editor && CodeView.findFromDOM(editor)
}

// Only the lines in sight are drawn. Bubbles when they become others.
export const CODE_DRAWN_EVENT = 'zelkora-code-drawn'

// A block of code holds an editor of its own. What is typed there goes into the page with
// every key, and an undo of the page comes back here.
export class CodeBlockView implements NodeView {
  readonly dom = document.createElement('div')
  private readonly language = document.createElement('span')
  private readonly code: CodeView
  // The text comes from the page: telling the page again would be an echo.
  private isUpdating = false
  private readonly leaveContextMenu: () => void

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
  ) {
    this.dom.className = 'note-code-block'
    this.language.className = 'note-code-language'
    const mount = document.createElement('div')
    mount.className = 'note-code-mount'
    this.dom.append(this.language, mount)
    this.code = new CodeView({
      parent: mount,
      state: EditorState.create({
        doc: node.attrs.source,
        extensions: [
          Prec.highest(
            keymap.of([
              { key: 'ArrowUp', run: () => this.leave(-1, 'line') },
              { key: 'ArrowLeft', run: () => this.leave(-1, 'char') },
              { key: 'ArrowDown', run: () => this.leave(1, 'line') },
              { key: 'ArrowRight', run: () => this.leave(1, 'char') },
              { key: 'Ctrl-Enter', mac: 'Cmd-Enter', run: () => this.leave(1, 'block') },
              { key: 'Backspace', run: () => this.deleteEmpty() },
            ]),
          ),
          CodeView.domEventHandlers({ keydown: event => undoInPage(this.view, event) }),
          keymap.of([...defaultKeymap, indentWithTab]),
          lineNumbers(),
          drawSelection(),
          CodeView.lineWrapping,
          theme,
          CodeView.contentAttributes.of({ spellcheck: 'false' }),
          EditorState.lineSeparator.of('\n'),
          CodeView.updateListener.of(({ docChanged, viewportChanged }) => {
            // This runs inside `dispatch`, before it returns, which is why a flag set around the
            // call in `update` is enough to stop the echo.
            if (docChanged) this.mirror()
            if (viewportChanged) {
              this.dom.dispatchEvent(new Event(CODE_DRAWN_EVENT, { bubbles: true }))
            }
          }),
        ],
      }),
    })
    this.leaveContextMenu = registerCodeSurface(this.code)
    this.showLanguage()
  }

  update(node: Node): boolean {
    // False makes ProseMirror drop this view and draw another for the new node.
    if (node.type !== this.node.type) return false
    this.node = node
    this.showLanguage()
    // Only the part that differs is replaced, so the caret and the scroll position outside it
    // survive. From "ab" to "aXb" a range with start 1, endA 1 and endB 2 puts "X" in at 1. After
    // a key typed here both texts agree already and nothing is dispatched.
    const change = textReplaceRange(this.code.state.doc.toString(), node.attrs.source)
    if (change) {
      const insert = node.attrs.source.slice(change.start, change.endB)
      this.isUpdating = true
      this.code.dispatch({ changes: { from: change.start, to: change.endA, insert } })
      this.isUpdating = false
    }
    return true
  }

  selectNode(): void {
    this.dom.classList.add('ProseMirror-selectednode')
  }

  deselectNode(): void {
    this.dom.classList.remove('ProseMirror-selectednode')
  }

  stopEvent(event: Event): boolean {
    const { target } = event
    // Keys and presses in the code belong to CodeMirror. Those on the language label still reach
    // ProseMirror.
    return target instanceof Element && target.closest('.note-code-mount') !== null
  }

  ignoreMutation(): boolean {
    // CodeMirror rewrites its lines all the time. ProseMirror would take that for edits of the
    // page and draw the block anew.
    return true
  }

  destroy(): void {
    // No text has to be saved here, as each change has gone into the page already.
    this.leaveContextMenu()
    this.code.destroy()
  }

  private showLanguage(): void {
    this.language.textContent = noteCodeLangLabel(this.node.attrs.language)
  }

  private mirror(): void {
    const pos = this.getPos()
    if (this.isUpdating || pos === undefined) return
    // Setting the attribute keeps the node in its place, so ProseMirror can pass the new one to
    // `update` and this editor lives on with its caret.
    const tr = this.view.state.tr.setNodeAttribute(pos, 'source', this.code.state.doc.toString())
    this.view.dispatch(tr.setMeta(NOTE_CODE_MIRROR_TR, true))
  }

  // At its very edge an arrow leads on into the page.
  private leave(dir: -1 | 1, unit: 'char' | 'line' | 'block'): boolean {
    // In "ab\ncd" ArrowRight leaves only from position 5, the end, while ArrowDown leaves from
    // anywhere in the last line, 3 to 5. Ctrl-Enter leaves from everywhere.
    const { doc, selection } = this.code.state
    const { head, empty } = selection.main
    const line = doc.lineAt(head)
    const isAtEdge =
      unit === 'block' ||
      (unit === 'char'
        ? head === (dir < 0 ? 0 : doc.length)
        : dir < 0
          ? line.number === 1
          : line.number === doc.lines)
    const pos = this.getPos()
    // False hands the key on to the default keymap, which moves the caret inside the code or
    // collapses a selection.
    if (!empty || !isAtEdge || pos === undefined) return false
    const tr = lineBesideBlockTr(this.view.state, pos, dir)
    if (!tr) return false
    this.view.dispatch(tr)
    this.view.focus()
    return true
  }

  private deleteEmpty(): boolean {
    const pos = this.getPos()
    // With text in the block, Backspace falls through to the default keymap and deletes there.
    if (this.code.state.doc.length > 0 || pos === undefined) return false
    const { state } = this.view
    const paragraph = state.schema.nodes.paragraph?.create()
    if (!paragraph) return false
    const tr = state.tr.replaceWith(pos, pos + this.node.nodeSize, paragraph)
    // The selection is made in `tr.doc`, where the paragraph stands already. `pos` is in front of
    // it and `pos + 1` inside, so a block at 0 leaves the caret at 1.
    this.view.dispatch(tr.setSelection(TextSelection.create(tr.doc, pos + 1)))
    this.view.focus()
    return true
  }
}
