/*
 * Draws a foldable section: a header with a toggle, a title and an unwrap button, over a body that
 * ProseMirror fills. The title lies outside that body, so the view carries it both ways itself:
 * writeTitle stores what was typed, while show and showUndone bring back what is stored. Changes
 * to the section look the block up afresh, go out as transactions and return through update. Two
 * fields link these steps: ownTitle tells typed text from a title changed elsewhere, and leftAt
 * brings the caret back when a fold is undone or opened again.
 */
import { type Node, Slice } from 'prosemirror-model'
import { Selection } from 'prosemirror-state'
import { ReplaceAroundStep } from 'prosemirror-transform'
import type { EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view'
import { CHEVRON_RIGHT, CROSS } from '../../../text-editor'
import { focusedText, translateCached as t } from '../../../ui'
import {
  beforePage,
  bringCaretToFocus,
  goOnInText,
  goToEndOf,
  leadsOn,
  selectWholeLine,
} from '../../core/own-carets'
import { NOTE_CODE_MIRROR_TR } from '../../core/transaction-metas'
import { onHistory, undoInPage } from '../../history/undo-in-page'
import { blockButton } from '../block-button'
import { findBlock } from '../block-place'
import './containers.css'

// A part of a page that folds away under its title. The title is written here, and kept in the
// section itself.
export class SectionView implements NodeView {
  readonly dom = document.createElement('div')
  readonly contentDOM = document.createElement('div')
  private readonly header = document.createElement('div')
  private readonly toggle = blockButton(
    'note-section-toggle',
    CHEVRON_RIGHT,
    t('sectionView.toggleTip'),
    () => this.toggleCollapsed(),
  )
  private readonly title = document.createElement('span')
  // As it was last shown here or written from here.
  private ownTitle = ''
  // Where in the section one stood as it was folded, until he does anything else.
  private leftAt: number | null = null

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
  ) {
    this.dom.className = 'note-section'
    this.contentDOM.className = 'note-section-body'
    this.header.className = 'note-section-header'
    this.header.contentEditable = 'false'

    this.toggle.ariaLabel = t('sectionView.toggleAria')

    this.title.className = 'note-section-title'
    this.title.contentEditable = 'plaintext-only'
    this.title.role = 'textbox'
    this.title.ariaLabel = t('sectionView.titlePlaceholder')
    this.title.dataset.placeholder = t('sectionView.titlePlaceholder')
    // Text in composition is provisional, so it is stored at compositionend instead.
    this.title.addEventListener('input', event => {
      if (!(event as InputEvent).isComposing) this.writeTitle()
    })
    this.title.addEventListener('compositionend', () => this.writeTitle())
    this.title.addEventListener('focus', () => bringCaretToFocus(this.view, this.getPos))
    // The order matters: writing first saves what was typed, and show may then replace the text
    // with a title that came from elsewhere.
    this.title.addEventListener('blur', () => {
      this.writeTitle()
      this.show()
    })
    this.title.addEventListener('keydown', event => this.onTitleKey(event))
    this.title.addEventListener('paste', pasteAsText)
    onHistory(this.title, () => this.showUndone())

    const unwrap = blockButton('note-section-unwrap-btn', CROSS, t('sectionView.unwrapTip'), () =>
      this.unwrap(),
    )
    this.header.append(this.toggle, this.title, unwrap)
    this.dom.append(this.header, this.contentDOM)
    this.show()
  }

  update(node: Node): boolean {
    if (node.type !== this.node.type) return false
    this.node = node
    this.show()
    return true
  }

  /**
   * Keys and clicks in the header are handled here; ProseMirror would otherwise take them as meant
   * for the page.
   */
  stopEvent(event: Event): boolean {
    return this.header.contains(event.target as HTMLElement)
  }

  /**
   * Typing in the title changes DOM that ProseMirror doesn't know. Were it not ignored, the
   * section could be redrawn under the caret.
   */
  ignoreMutation(mutation: ViewMutationRecord): boolean {
    if (mutation.type === 'selection') return this.header.contains(mutation.target)
    return mutation.type === 'attributes' || !this.contentDOM.contains(mutation.target)
  }

  private show(): void {
    const { collapsed, title } = this.node.attrs
    this.dom.dataset.collapsed = String(collapsed)
    this.toggle.ariaExpanded = String(!collapsed)
    // A title being edited is left alone, since setting its text would throw the caret out of
    // place.
    if (this.title !== document.activeElement) this.showTitle(title)
  }

  private showTitle(title: string): void {
    this.ownTitle = title
    if (this.title.textContent !== title) this.title.textContent = title
  }

  private find() {
    return findBlock(this.view, this.getPos, this.node.type)
  }

  private toggleCollapsed(): void {
    const found = this.find()
    if (!found) return
    const { pos, node } = found
    const { collapsed } = node.attrs
    // goToText opens the section itself, in the same transaction that sets the caret, so nothing
    // is toggled here.
    if (collapsed && this.leftAt !== null) {
      this.goToText(this.leftAt)
      return
    }
    const { selection, tr } = this.view.state
    // Counted from the section's start, so edits above don't spoil it: with the section at 10 and
    // the caret at 25 it is 15. A value of 0 or less, or of nodeSize or more, means the caret was
    // outside.
    const leftAt = selection.head - pos
    const isInText = this.view.hasFocus() || !focusedText()
    const isLeft = !collapsed && isInText && leftAt > 0 && leftAt < node.nodeSize
    this.view.dispatch(tr.setNodeAttribute(pos, 'collapsed', !collapsed))
    if (isLeft) {
      // The browser would take the next letters on into another text, which is seen.
      goToEndOf(this.title)
      // Lasts until writeTitle next runs, be it on input or on blur.
      this.leftAt = leftAt
    } else {
      goOnInText(this.view)
    }
  }

  /**
   * Say 'A' is shown here and 'B' gets stored from elsewhere. On blur the text still equals
   * ownTitle, so nothing is written, and the show that follows brings 'B'.
   */
  private writeTitle(): void {
    this.leftAt = null
    const found = this.find()
    const title = this.title.textContent ?? ''
    // One that came from elsewhere while the caret stood here gives way only to what is typed.
    if (!found || title === this.ownTitle) return
    this.ownTitle = title
    // The same title may already have been stored from elsewhere; an empty change is not
    // dispatched.
    if (found.node.attrs.title === title) return
    const tr = this.view.state.tr.setNodeAttribute(found.pos, 'title', title)
    // It is taken back by its words.
    this.view.dispatch(tr.setMeta(NOTE_CODE_MIRROR_TR, 'insertText'))
  }

  private onTitleKey(event: KeyboardEvent): void {
    // Enter and the arrows belong to the input method while it composes.
    if (event.isComposing) return
    if (undoInPage(this.view, event)) {
      event.preventDefault()
    } else if (!selectWholeLine(this.title, event) && leadsOn(event)) {
      event.preventDefault()
      this.goToText()
    } else if (event.key === 'ArrowUp' && this.getPos() === 0) {
      // At position 0 nothing of the page stands above the section, so the selection before the
      // page is set by hand.
      event.preventDefault()
      this.view.focus()
      const { doc, tr } = this.view.state
      this.view.dispatch(tr.setSelection(beforePage(doc)))
    }
  }

  /**
   * Undoing changes the node while the title may have the focus, and show skips a focused title,
   * so the text is put in here. If the section itself is gone, both attributes are undefined and
   * nothing happens.
   */
  private showUndone(): void {
    const { collapsed, title } = this.find()?.node.attrs ?? {}
    if (collapsed === false && this.leftAt !== null) this.goToText(this.leftAt)
    if (title === undefined || this.title.textContent === title) return
    this.showTitle(title)
    // New text drops the caret. Offset 1 is behind the title's single text node; an empty title
    // has none, hence 0.
    if (this.title === document.activeElement) getSelection()?.collapse(this.title, title ? 1 : 0)
  }

  // Goes to the text also of a folded section, which opens for it.
  private goToText(at = 1): void {
    // Before the lookup, because writing the title replaces the node. It also clears leftAt, whose
    // value has by then been passed in as the argument.
    this.writeTitle()
    const found = this.find()
    if (!found) return
    const { pos, node } = found
    const { tr } = this.view.state
    if (node.attrs.collapsed) tr.setNodeAttribute(pos, 'collapsed', false)
    // The section may have shrunk since the place was noted. One at 0 that holds only the
    // paragraph 'abc' has size 7, so the furthest place is 5, right behind the c. The default 1
    // lies before the first block, and Selection.near moves on into its text.
    const $place = tr.doc.resolve(pos + Math.min(at, node.nodeSize - 2))
    this.view.dispatch(tr.setSelection(Selection.near($place)))
    this.view.focus()
  }

  private unwrap(): void {
    const found = this.find()
    if (!found) return
    const { pos, node } = found
    // The step below keeps what lies between pos + 1 and end - 1 and deletes the two tokens around
    // it. Replacing the whole section with its content would lose the caret's place.
    const end = pos + node.nodeSize
    const { schema, tr } = this.view.state
    // Only its frame goes: the caret stays in its line, and the title as one above.
    tr.step(new ReplaceAroundStep(pos, end, pos + 1, end - 1, Slice.empty, 0, true))
    // With the frame gone, pos is just before the first block of the former body. An empty title
    // adds no paragraph.
    const { title } = node.attrs
    if (title) tr.insert(pos, schema.node('paragraph', null, schema.text(title)))
    this.view.dispatch(tr)
    goOnInText(this.view)
  }
}

/**
 * Line breaks would not fit a title of one line: 'a\n b' goes in as 'a b'. Inserting by command
 * fires an input event, and that is what stores the title.
 */
function pasteAsText(event: ClipboardEvent): void {
  event.preventDefault()
  const text = event.clipboardData?.getData('text/plain').replace(/\s+/g, ' ') ?? ''
  document.execCommand('insertText', false, text)
}
