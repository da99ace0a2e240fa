/*
 * Joins one code node of the page to a CodePane, which holds the code's own editor. Changes made
 * in the pane reach the page through `write`, as node attributes in a transaction, and the page's
 * new node comes back through `update`. The pane and the view share a sheet object, which carries
 * the maximized state and is registered until `destroy`.
 */
import type { Node } from 'prosemirror-model'
import type { EditorView, NodeView } from 'prosemirror-view'
import type { CodeBlockAttrs } from '../../../../shared/editor/schema/code-block'
import { itemById, useItemsStore } from '../../../items'
import { saveSession } from '../../navigation/session-record'
import { CodePane } from './code-pane'
import { openCodeCompare } from './compare-commands'
import { type CodeChangeKind, markCodeChange } from './hooks'
import {
  isNoteCodeMaximized,
  noteCodeBlockIndex,
  releaseNoteCodeMaximized,
  type Sheet,
  setNoteCodeMaximizedByUser,
} from './maximize'
import { registerCodePanes } from './registry'
import { convertCodeBlockToPage, createTextPageForBlock } from './to-page'
import { unwrapNoteCodeBlockToText } from './unwrap'

// A block of code in a page.
export class CodeBlockView implements NodeView {
  readonly dom: HTMLElement
  private readonly pane: CodePane
  private readonly sheet: Sheet
  private readonly unregister: () => void
  /**
   * Set while a conversion to a page is running, so that further presses join it instead of
   * starting another.
   */
  private leaving: Promise<void> | null = null

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
    itemId: string | null,
  ) {
    this.pane = new CodePane(node.attrs as CodeBlockAttrs, {
      page: view,
      getPos,
      write: (attrs, kind) => this.write(attrs, kind),
      toggleCompare: () => openCodeCompare(view, getPos()),
      isMaximized: () => isNoteCodeMaximized(this.sheet),
      setMaximized: isWanted => setNoteCodeMaximizedByUser(this.sheet, isWanted),
      unwrapToText: () => {
        // Read before the unwrap: once the block is taken out, `destroy` releases the sheet.
        const wasMaximized = isNoteCodeMaximized(this.sheet)
        if (unwrapNoteCodeBlockToText(view, getPos) && wasMaximized) this.sheet.remember(false)
      },
      // What stands in a page with a lock is not taken out of it.
      ...(itemId &&
        !itemById(useItemsStore.getState().items, itemId)?.locked && {
          convertToPage: () => {
            setNoteCodeMaximizedByUser(this.sheet, false)
            // A second press comes before the page is there.
            this.leaving ??= convertCodeBlockToPage(
              view,
              getPos,
              createTextPageForBlock(itemId),
            ).finally(() => {
              // Runs after a failure too, so that the command can be tried again.
              this.leaving = null
            })
          },
        }),
    })
    this.dom = this.pane.dom
    this.sheet = {
      element: this.dom,
      panes: [this.pane],
      // The page opens again as it was left.
      remember: isMaximized => {
        // Null stands for no maximized block; without an item nothing is stored.
        const index = isMaximized ? noteCodeBlockIndex(view, this.dom) : null
        if (itemId) saveSession(itemId, { maximizedCodeIndex: index })
      },
    }
    this.unregister = registerCodePanes(this.dom, this.sheet)
  }

  update(node: Node): boolean {
    // False makes ProseMirror build a new view; true keeps this one, with its code editor and
    // caret.
    if (node.type !== this.node.type) return false
    this.node = node
    this.pane.update(node.attrs as CodeBlockAttrs)
    return true
  }

  selectNode(): void {
    this.dom.classList.add('ProseMirror-selectednode')
  }

  deselectNode(): void {
    this.dom.classList.remove('ProseMirror-selectednode')
  }

  // Nothing that happens in the block is for the page's editor.
  stopEvent(): boolean {
    return true
  }

  /**
   * ProseMirror would otherwise take the code editor's own DOM changes for edits of the page.
   */
  ignoreMutation(): boolean {
    return true
  }

  destroy(): void {
    releaseNoteCodeMaximized(this.sheet)
    this.unregister()
    this.pane.destroy()
  }

  private write(attrs: Partial<CodeBlockAttrs>, kind: CodeChangeKind): void {
    const pos = this.getPos()
    if (pos === undefined) return
    const { tr } = this.view.state
    for (const [name, value] of Object.entries(attrs)) {
      // Only differing values become steps: with the same language and new folds, just the folds
      // are set. Attribute steps move nothing, so `pos` holds for the whole loop.
      if (this.node.attrs[name] !== value) tr.setNodeAttribute(pos, name, value)
    }
    // Without a step nothing is dispatched.
    if (tr.docChanged) this.view.dispatch(markCodeChange(tr, kind, this.pane.run))
  }
}
