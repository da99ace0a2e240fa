/*
 * Draws a layout as a shell with three parts: the buttons that change its grid, the element that
 * ProseMirror fills with the cells, and a layer with the handles between the columns. A button
 * works out a new node from the present one and puts it into the document, with the caret carried
 * along; when ProseMirror then updates this view, the columns, classes and buttons are set from
 * the new node. The handles follow in the next animation frame, as they are measured from the
 * drawn grid. Dragging one changes styles only, until the release writes the shares into the node.
 */
import { Fragment, type Node } from 'prosemirror-model'
import { Selection, type Transaction } from 'prosemirror-state'
import type { EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view'
import type { MessageKey } from '../../../../shared/messages'
import { box, nameControl, stroke } from '../../../text-editor'
import { setDomTip, translateCached as t } from '../../../ui'
import { emptyParagraph } from '../../core/document-rules'
import { caretBehindBlock, goOnInText } from '../../core/own-carets'
import { caretInBlock, restoreCaretInBlock } from '../../navigation/block-caret'
import { blockButton } from '../block-button'
import { findBlock } from '../block-place'
import {
  LAYOUT_CHROME,
  LAYOUT_EDITING,
  LAYOUT_HANDLE,
  layoutCellSelKey,
} from './layout-cell-selection'
import { cellAtPos } from './layout-cells'
import {
  addLayoutColumn,
  addLayoutRow,
  columnTemplate,
  computeLayoutPlacement,
  MAX_COLUMNS,
  MAX_ROWS,
  mergeLayoutCells,
  normalizeSizes,
  removeLayoutColumn,
  removeLayoutRow,
  resizeColsAtDivider,
  splitLayoutCellAt,
  unwrappedLayout,
} from './layout-grid'
import './layout.css'

const icons = {
  edit: stroke('m14 5 4 4M4 20l1-4L16.5 4.5a2.1 2.1 0 0 1 3 3L8 19zM13 20h7'),
  addColumn: stroke('M4 4h6v16H4zM14 12h7M17.5 8.5v7'),
  removeColumn: stroke('M4 4h6v16H4zM14 12h7'),
  addRow: stroke('M4 4h16v6H4zM12 14v7M8.5 17.5h7'),
  removeRow: stroke('M4 4h16v6H4zM8.5 17.5h7'),
  merge: stroke('M3 5h18v14H3zM3 12h6M15 12h6'),
  split: stroke('M3 5h18v14H3zM12 5v14'),
  borders:
    '<svg width="15" height="15" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-dasharray="3 3.6" aria-hidden="true"><rect x="4" y="4" width="16" height="16" rx="3"/></svg>',
  unwrap: stroke('M4 4h8v8H4zM12 12h8v8h-8z'),
}

// Text in columns. Its grid is changed in a mode of its own, so that nothing but the text shows
// while one writes.
export class LayoutView implements NodeView {
  readonly dom = document.createElement('div')
  readonly contentDOM = document.createElement('div')
  private readonly chrome: HTMLElement
  /**
   * The handles and the guide lie outside the content element, so ProseMirror does not take them
   * for cells.
   */
  private readonly handleLayer = box('note-layout-handle-layer')
  private readonly guide = box('note-layout-drag-guide')
  private readonly buttons: ReturnType<LayoutView['makeButtons']>
  private handles: HTMLElement[] = []
  /**
   * A state of this view and not of the document: no transaction changes it, and a view that is
   * built anew starts without it.
   */
  private isEditing = false
  /**
   * Set only while a column is being resized. It ends the gesture without writing, and its
   * presence keeps the scheduled handles from being rebuilt under the pointer.
   */
  private endDrag: (() => void) | null = null
  private frame = 0

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
  ) {
    this.dom.className = 'note-layout-shell'
    this.contentDOM.className = 'note-layout'
    this.buttons = this.makeButtons()
    const { addColumn, removeColumn, addRow, removeRow, merge, split, borders, unwrap } =
      this.buttons
    const group = (...children: HTMLElement[]) => box('note-layout-chrome-group', ...children)
    this.chrome = box(
      LAYOUT_CHROME,
      this.buttons.edit,
      box(
        'note-layout-chrome-row',
        group(addColumn, removeColumn),
        group(addRow, removeRow),
        group(merge, split),
        group(borders),
        group(unwrap),
        this.buttons.done,
      ),
    )
    this.chrome.contentEditable = 'false'
    this.handleLayer.contentEditable = 'false'
    this.guide.hidden = true
    this.handleLayer.append(this.guide)
    this.dom.append(this.chrome, this.contentDOM, this.handleLayer)
    this.show()
  }

  update(node: Node): boolean {
    // On false ProseMirror builds a new view. For another layout the view is kept, and the editing
    // mode with it.
    if (node.type !== this.node.type) return false
    this.node = node
    this.show()
    return true
  }

  destroy(): void {
    // Ends a resize that is still going on, and takes back the frame that would otherwise measure
    // a grid no longer in the page.
    this.endDrag?.()
    cancelAnimationFrame(this.frame)
  }

  stopEvent(event: Event): boolean {
    // What happens on the buttons and handles is kept from the editor's own handlers. A press on
    // the merge button would otherwise count as a press outside the cells and clear the choice
    // before it is merged.
    return this.isFrame(event.target as HTMLElement)
  }

  ignoreMutation(mutation: ViewMutationRecord): boolean {
    // A selection within the shell still has to be read by the editor.
    if (mutation.type === 'selection') return false
    // The view itself sets classes, styles and data on its elements and moves the handles about.
    // If ProseMirror took these for edits, it would read the content again or redraw it.
    return mutation.type === 'attributes' || !this.contentDOM.contains(mutation.target)
  }

  private isFrame(target: HTMLElement): boolean {
    return this.chrome.contains(target) || this.handleLayer.contains(target)
  }

  private makeButtons() {
    const button = (name: string, icon: string, label: MessageKey, run: () => void) =>
      blockButton(`btn-ghost-sm note-layout-${name}`, icon, t(label), run)
    // The layout is looked up at the press, not when the button is made, so the change works on
    // what then stands in the document.
    const change = (next: (layout: Node) => Node | null) => () => this.replace(next)
    const done = button('done-btn', '', 'layoutBlock.done', () => this.setEditing(false))
    done.textContent = t('layoutBlock.done')
    setDomTip(done, t('layoutBlock.doneHint'))
    return {
      edit: button('edit-trigger', icons.edit, 'layoutBlock.configureColumns', () =>
        this.setEditing(true),
      ),
      addColumn: button(
        'add-col-btn',
        icons.addColumn,
        'layoutBlock.addColumn',
        change(addLayoutColumn),
      ),
      removeColumn: button(
        'remove-col-btn',
        icons.removeColumn,
        'layoutBlock.removeColumn',
        change(removeLayoutColumn),
      ),
      addRow: button('add-row-btn', icons.addRow, 'layoutBlock.addRow', change(addLayoutRow)),
      removeRow: button(
        'remove-row-btn',
        icons.removeRow,
        'layoutBlock.removeRow',
        change(removeLayoutRow),
      ),
      merge: button('merge-btn', icons.merge, 'layoutBlock.mergeCells', () => this.merge()),
      split: button('split-btn', icons.split, 'layoutBlock.splitCell', () => this.split()),
      borders: button('borders-btn', icons.borders, 'layoutBlock.hideBorders', () =>
        this.replace(layout =>
          layout.type.create(
            { ...layout.attrs, noBorders: !layout.attrs.noBorders },
            layout.content,
          ),
        ),
      ),
      unwrap: button('unwrap-btn', icons.unwrap, 'layoutBlock.ungroup', () => this.unwrap()),
      done,
    }
  }

  private show(): void {
    const { layout, noBorders, colSizes } = this.node.attrs
    const { totalCols, totalRows } = computeLayoutPlacement(this.node)
    const { addColumn, removeColumn, addRow, removeRow, borders } = this.buttons
    this.dom.classList.toggle('note-layout-no-borders', noBorders)
    this.contentDOM.dataset.layout = layout
    // Counted over the whole grid and not one row, since a row under a tall cell has fewer cells
    // than there are columns. Shares that do not fit this count give way to equal columns.
    this.contentDOM.style.gridTemplateColumns = columnTemplate(totalCols, colSizes)
    addColumn.disabled = totalCols >= MAX_COLUMNS
    removeColumn.disabled = totalCols <= 1
    addRow.disabled = totalRows >= MAX_ROWS
    removeRow.disabled = totalRows <= 1
    nameControl(borders, t(noBorders ? 'layoutBlock.showBorders' : 'layoutBlock.hideBorders'))
    borders.ariaPressed = String(noBorders)
    borders.classList.toggle('is-active', noBorders)
    this.scheduleHandles()
  }

  private setEditing(isEditing: boolean): void {
    this.isEditing = isEditing
    this.dom.classList.toggle(LAYOUT_EDITING, isEditing)
    this.scheduleHandles()
    goOnInText(this.view)
  }

  private find() {
    return findBlock(this.view, this.getPos, this.node.type)
  }

  private replace(next: (layout: Node) => Node | null, isMerging = false): void {
    const found = this.find()
    // Null means that there is nothing to change, and then no transaction is sent.
    const changed = found && next(found.node)
    if (found && changed) {
      const { pos, node } = found
      const { selection, tr } = this.view.state
      const place = isMerging
        ? newCell(node, changed.content)
        : sameLine(node, changed.content, selection.head - pos)
      tr.replaceWith(pos, pos + node.nodeSize, changed)
      // The place is counted within the layout's content, which begins one behind the layout's own
      // position.
      if (place !== null) setCaret(tr, pos + 1 + place)
      this.view.dispatch(tr)
    }
    goOnInText(this.view)
  }

  private merge(): void {
    const chosen = layoutCellSelKey.getState(this.view.state)
    // The plugin holds one choice for the whole editor, which may lie in another layout than the
    // one whose button was pressed.
    if (!chosen || chosen.layoutPos !== this.getPos()) return
    this.replace(layout => mergeLayoutCells(layout, chosen.anchor, chosen.head), true)
  }

  private split(): void {
    const { doc, selection } = this.view.state
    const cell = cellAtPos(doc, selection.from)
    // The innermost cell counts. With the caret in a layout nested in this one, the outer button
    // does nothing.
    if (!cell || cell.layoutPos !== this.getPos()) return
    this.replace(layout => splitLayoutCellAt(layout, cell))
  }

  private unwrap(): void {
    const found = this.find()
    if (!found) return
    const { pos, node } = found
    const blocks = unwrappedLayout(node)
    // With no blocks to leave behind, an empty line takes the layout's place.
    const content = blocks.size > 0 ? blocks : Fragment.from(emptyParagraph(node.type.schema))
    const { selection, tr } = this.view.state
    const place = sameLine(node, content, selection.head - pos)
    // Code, captions and titles are drawn anew.
    const own = caretInBlock(this.view)
    tr.replaceWith(pos, pos + node.nodeSize, content)
    // Here no one is added: the blocks stand where the layout itself began, with nothing around
    // them.
    if (place !== null) setCaret(tr, pos + place)
    this.view.dispatch(tr)
    goOnInText(this.view)
    // Read before the replacement and put back after it, because the elements that held this caret
    // are gone by then.
    if (own) restoreCaretInBlock(this.view, own.inBlock)
  }

  // The cells have their places only after the editor has drawn them.
  private scheduleHandles(): void {
    // Several calls before the next frame end in a single pass.
    cancelAnimationFrame(this.frame)
    this.frame = requestAnimationFrame(() => {
      if (!this.endDrag) this.syncHandles()
    })
  }

  private syncHandles(): void {
    const dividers = this.isEditing ? visibleDividers(this.node) : []
    // Handles are used again by their order; the splice cuts off those too many. Outside the
    // editing mode there are no dividers, so all of them go.
    for (const handle of this.handles.splice(dividers.length)) handle.remove()
    while (this.handles.length < dividers.length) this.handles.push(this.createHandle())
    dividers.forEach((divider, index) => {
      const handle = this.handles[index]
      // The place in the list is not the number of the divider: with dividers 0 and 2 shown, the
      // second handle stands for 2.
      if (handle) handle.dataset.divider = String(divider)
    })
    this.placeHandles()
  }

  private createHandle(): HTMLElement {
    const handle = box(LAYOUT_HANDLE)
    handle.role = 'separator'
    handle.ariaOrientation = 'vertical'
    handle.ariaLabel = t('layoutBlock.resizeColumns')
    handle.addEventListener('mousedown', event => event.preventDefault())
    handle.addEventListener('pointerdown', event => this.startResize(event, handle))
    this.handleLayer.append(handle)
    return handle
  }

  private placeHandles(): void {
    if (this.handles.length === 0) return
    const centres = dividerCentres(this.contentDOM)
    // A divider without a measured centre gives undefined, which hides its handle.
    for (const handle of this.handles) this.place(handle, centres[Number(handle.dataset.divider)])
  }

  private place(line: HTMLElement, centre: number | undefined): void {
    line.hidden = centre === undefined
    const { offsetTop, offsetLeft, offsetHeight } = this.contentDOM
    line.style.top = `${offsetTop}px`
    line.style.height = `${offsetHeight}px`
    line.style.left = `${offsetLeft + (centre ?? 0)}px`
  }

  // The widths are written once, at the release. Ended from outside, the gesture changes nothing.
  private startResize(press: PointerEvent, handle: HTMLElement): void {
    const found = this.find()
    const divider = Number(handle.dataset.divider)
    const count = found ? computeLayoutPlacement(found.node).totalCols : 0
    // Three columns have the dividers 0 and 1, so count - 2 is the last one. The handle may be
    // older than the present grid, hence the check against the node just found.
    if (!found || press.button !== 0 || divider > count - 2) return
    press.preventDefault()
    press.stopPropagation()
    // A gesture that is still open is ended first, else its listeners would go on beside the new
    // ones.
    this.endDrag?.()

    const start =
      normalizeSizes(count, found.node.attrs.colSizes) ?? Array.from({ length: count }, () => 1)
    const width = this.contentDOM.offsetWidth
    const listening = new AbortController()
    const { signal } = listening
    let frame = 0
    let sizes = start
    const showSizes = () => {
      // The columns have to be set first, since the handles and the guide are then placed by the
      // widths measured from them.
      this.contentDOM.style.gridTemplateColumns = columnTemplate(count, sizes)
      this.placeHandles()
      this.place(this.guide, dividerCentres(this.contentDOM)[divider])
    }

    this.endDrag = () => {
      // One abort takes off the listeners for moving, release and cancelling together, so the end
      // can't run twice for one gesture.
      listening.abort()
      cancelAnimationFrame(frame)
      this.endDrag = null
      this.guide.hidden = true
      this.dom.classList.remove('note-layout-resize-active')
    }
    // The moves and the release then reach the handle even when the pointer has left it.
    handle.setPointerCapture(press.pointerId)
    this.dom.classList.add('note-layout-resize-active')
    showSizes()

    const onEnd = () => {
      // The listeners and the waiting frame go before the dispatch, which may update this view.
      this.endDrag?.()
      const now = this.find()
      // The document can change during the drag. The shares are written only if the layout is
      // still there with as many columns as they were worked out for.
      if (now && computeLayoutPlacement(now.node).totalCols === count) {
        this.view.dispatch(this.view.state.tr.setNodeAttribute(now.pos, 'colSizes', sizes))
      }
      this.scheduleHandles()
    }
    handle.addEventListener(
      'pointermove',
      event => {
        if (event.pointerId !== press.pointerId) return
        // Worked out from the shares at the press and the whole way since then, not from the last
        // move. So a pointer that overshoots the limit and comes back finds the divider where it
        // was.
        sizes = resizeColsAtDivider(start, divider, event.clientX - press.clientX, width)
        cancelAnimationFrame(frame)
        // However many moves come in between, a frame draws only the latest shares.
        frame = requestAnimationFrame(showSizes)
      },
      { signal },
    )
    handle.addEventListener('pointerup', onEnd, { signal })
    handle.addEventListener('pointercancel', onEnd, { signal })
  }
}

function setCaret(tr: Transaction, pos: number): void {
  const $pos = tr.doc.resolve(pos)
  tr.setSelection(caretBehindBlock($pos) ?? Selection.near($pos))
}

// Where the caret stands among what the layout has become. Null: it was not in there.
function sameLine(before: Node, after: Fragment, caret: number): number | null {
  // Counted from the layout's own position, 0 is before it and its size is behind it; only what
  // lies between is inside.
  if (caret <= 0 || caret >= before.nodeSize) return null
  // Resolving within a node counts from the start of its content, one behind its own position.
  const { parent, parentOffset, nodeBefore } = before.resolve(caret - 1)
  // One that writes in code or a caption rests behind the block.
  const isInLine = parent.isTextblock
  // Compared as the same object: a changed grid may have new cells and rows, but the blocks in
  // them are carried over as they are.
  const place = placeOf(after, node => node === (isInLine ? parent : nodeBefore))
  // The line is gone, as when it stood in a removed column or was the empty line of a merged cell.
  // The caret then goes to the start.
  if (place === null) return 0
  // With the caret behind the second letter of a line found at 12, this gives 12 + 1 + 2 = 15.
  // Between blocks it is the end of the block before it.
  return place + (isInLine ? 1 + parentOffset : (nodeBefore?.nodeSize ?? 0))
}

// To be split again at once, if it was a mistake.
function newCell(before: Node, after: Fragment): number | null {
  const known = new Set(before.children.flatMap(row => row.children))
  return placeOf(after, node => node.type.name === 'layout_column' && !known.has(node))
}

function placeOf(blocks: Fragment, isWanted: (node: Node) => boolean): number | null {
  let place: number | null = null
  blocks.descendants((node, offset) => {
    // The first match counts. Returning false only keeps the walk from going deeper, so the nodes
    // beside it still come by and must not replace it.
    if (place === null && isWanted(node)) place = offset
    return place === null
  })
  return place
}

// The dividers with two cells beside them in some row: none lies within a cell only.
function visibleDividers(layout: Node): number[] {
  const { placements, totalCols, totalRows } = computeLayoutPlacement(layout)
  const owners = Array.from({ length: totalRows }, () => new Array<Node | undefined>(totalCols))
  for (const { node, left, right, top, bottom } of placements) {
    // Each place of the grid gets the cell that covers it, so a wide or tall one stands in
    // several; right and bottom are not part of it.
    for (const row of owners.slice(top, bottom)) row.fill(node, left, right)
  }
  // With a:2x1 b above c:2x1 d, divider 0 has the same cell on both sides in both rows and is left
  // out, while divider 1 stays. One row with different cells beside it is enough.
  return Array.from({ length: Math.max(0, totalCols - 1) }, (_, divider) => divider).filter(
    divider => owners.some(row => row[divider] !== row[divider + 1]),
  )
}

// In the middle of the gaps, from the left edge of the grid.
function dividerCentres(grid: HTMLElement): number[] {
  // The computed columns come in pixels, while the style that was set has shares.
  const { gridTemplateColumns, columnGap, paddingLeft } = getComputedStyle(grid)
  // A grid that is not laid out has no widths to read; the list is then empty and the handles are
  // hidden.
  const widths = gridTemplateColumns.split(' ').map(Number.parseFloat).filter(Number.isFinite)
  const gap = Number.parseFloat(columnGap) || 0
  let edge = Number.parseFloat(paddingLeft) || 0
  return widths.slice(0, -1).map(width => {
    // With a padding of 8, a gap of 16 and columns of 200, the edge goes to 224 and then 440, and
    // the centres are 216 and 432.
    edge += width + gap
    return edge - gap / 2
  })
}
