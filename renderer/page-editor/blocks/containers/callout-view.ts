/*
 * Draws a callout as an icon beside a body that ProseMirror fills. Pressing the icon puts a
 * request into the menu store and changes nothing in the document. A changed kind comes back
 * through update, which writes it to data-kind.
 */
import type { Node } from 'prosemirror-model'
import type { EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view'
import { setDomTip, translateCached as t } from '../../../ui'
import { openCalloutMenu } from './callout-menu-store'
import './containers.css'

// A callout's sign says its kind, and offers the others.
export class CalloutView implements NodeView {
  readonly dom = document.createElement('div')
  readonly contentDOM = document.createElement('div')
  private readonly icon = document.createElement('div')

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
  ) {
    this.dom.className = 'note-callout'
    this.contentDOM.className = 'note-callout-body'
    this.icon.className = 'note-callout-icon'
    this.icon.contentEditable = 'false'
    this.icon.role = 'button'
    this.icon.tabIndex = 0
    this.icon.ariaLabel = t('calloutView.kindAria')
    setDomTip(this.icon, t('calloutView.changeKindTip'))
    // Keeps the focus and the selection in the text when the icon is pressed.
    this.icon.addEventListener('mousedown', event => event.preventDefault())
    this.icon.addEventListener('click', () => this.offerKinds())
    // A div with a button's role gets no click from the keyboard. Space would also scroll the page
    // if its default were left.
    this.icon.addEventListener('keydown', event => {
      if (event.key !== 'Enter' && event.key !== ' ') return
      event.preventDefault()
      this.offerKinds()
    })
    this.dom.append(this.icon, this.contentDOM)
    this.show()
  }

  update(node: Node): boolean {
    // Answering false makes ProseMirror build another view for the node.
    if (node.type !== this.node.type) return false
    this.node = node
    this.show()
    return true
  }

  stopEvent(event: Event): boolean {
    return event.target === this.icon
  }

  /**
   * Changes to the body's content must reach ProseMirror, or typing would be lost. Attributes and
   * whatever lies outside the body are the view's own affair.
   */
  ignoreMutation(mutation: ViewMutationRecord): boolean {
    if (mutation.type === 'selection') return mutation.target === this.icon
    return mutation.type === 'attributes' || !this.contentDOM.contains(mutation.target)
  }

  private show(): void {
    this.dom.dataset.kind = this.node.attrs.kind
  }

  private offerKinds(): void {
    // Asked for at each press, since edits above move the callout.
    const pos = this.getPos()
    if (pos === undefined) return
    openCalloutMenu({ view: this.view, pos, kind: this.node.attrs.kind, anchor: this.icon })
  }
}
