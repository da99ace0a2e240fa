import { searchPanelOpen } from '@codemirror/search'
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import {
  NOTE_CODE_MAXIMIZED_ATTR,
  NOTE_CODE_SEARCH_OPEN_ATTR,
  toggleSearchPanel,
} from '../../../text-editor'
import { isAnyModalOpen, isAnyPopoverOpen, isEditableTarget } from '../../../ui'
import { normalizeDocumentInvariants } from '../../core/document-rules'
import { bringCaretTo } from '../../core/own-carets'
import type { CodePane } from './code-pane'
import { NOTE_CODE_BLOCK_CLASS } from './names'
import { sheetOf } from './registry'

// A block of code, or a comparison, that lies over its page like a sheet. There is one at most.

export interface Sheet {
  element: HTMLElement
  panes: readonly CodePane[]
  // For the next time the page opens.
  remember(isMaximized: boolean): void
}

interface Maximized {
  sheet: Sheet
  end(): void
}

let maximized: Maximized | null = null

export function isNoteCodeMaximized(sheet: Sheet | undefined): boolean {
  return maximized !== null && maximized.sheet === sheet
}

// What the user does is remembered.
export function setNoteCodeMaximizedByUser(sheet: Sheet, isWanted: boolean): void {
  if (isNoteCodeMaximized(sheet) === isWanted) return
  setNoteCodeMaximized(sheet, isWanted)
  sheet.remember(isWanted)
}

export function setNoteCodeMaximized(sheet: Sheet, isWanted: boolean): void {
  if (isNoteCodeMaximized(sheet) === isWanted) return
  if (isWanted) begin(sheet)
  else endNoteCodeMaximized()
  if (!sheet.panes.some(({ code }) => code.hasFocus)) focusSheet(sheet)
}

// A drawing hides the text. While it covers the page, too, the keys are for the sheet.
function focusSheet(sheet: Sheet): void {
  const [pane] = sheet.panes
  if (!pane) return
  const { page, getPos } = pane.place
  if (pane.code.dom.checkVisibility()) pane.code.focus()
  else if (isNoteCodeMaximized(sheet)) {
    sheet.element.focus()
    // The browser writes where its caret is, wherever the focus.
    getSelection()?.collapse(sheet.element)
  } else {
    bringCaretTo(page, getPos())
    page.focus()
  }
}

// The page opens as it was left. Blocks may have come and gone since.
export function restoreNoteCodeMaximized(page: EditorView, index: number | null | undefined): void {
  const block = typeof index === 'number' ? noteCodeBlocksIn(page)[index] : null
  const sheet = sheetOf(block)
  if (sheet && sheet.panes[0]?.attrs.collapsed === false) begin(sheet)
}

// Called when the block on the sheet goes.
export function releaseNoteCodeMaximized(sheet: Sheet): void {
  if (isNoteCodeMaximized(sheet)) endNoteCodeMaximized()
}

// Something else of the page is to be seen.
export function uncoverPage(page: EditorView): void {
  const sheet = maximized?.sheet
  if (!sheet || !page.dom.contains(sheet.element)) return
  endNoteCodeMaximized()
  sheet.remember(false)
}

// What the page's own tools and its history do under the sheet, nobody would see.
export function uncoverChangesPlugin(): Plugin {
  return new Plugin({
    view: () => ({
      update(page, { doc: left }) {
        const element = maximized?.sheet.element
        const { doc } = page.state
        if (!element?.isConnected || doc === left) return
        // The line that a page gets behind its last block is nobody's change.
        const before = normalizeDocumentInvariants(left, doc.type.schema) ?? left
        const start = before.content.findDiffStart(doc.content)
        const end = before.content.findDiffEnd(doc.content)?.b
        if (start === null || end === undefined) return
        const isItself = page.nodeDOM(start) === element
        if (!isItself || end !== start + (doc.nodeAt(start)?.nodeSize ?? 0)) uncoverPage(page)
      },
    }),
  })
}

// The place of a block among all of its page, those of comparisons included.
export function noteCodeBlockIndex(page: EditorView, block: Element): number | null {
  const index = noteCodeBlocksIn(page).indexOf(block)
  return index < 0 ? null : index
}

function noteCodeBlocksIn(page: EditorView): Element[] {
  return [...page.dom.querySelectorAll(`.${NOTE_CODE_BLOCK_CLASS}`)]
}

// Null as well when it is a comparison, which isn't remembered.
export function maximizedNoteCodeBlockIndex(page: EditorView): number | null {
  return maximized ? noteCodeBlockIndex(page, maximized.sheet.element) : null
}

function endNoteCodeMaximized(): void {
  const ended = maximized
  maximized = null
  ended?.end()
}

function begin(sheet: Sheet): void {
  endNoteCodeMaximized()
  const { element, panes } = sheet
  const surface = element.closest('[data-note-editor-surface]')
  const listeners = new AbortController()
  const { signal } = listeners

  const cover = () => {
    if (!surface) return
    const box = surface.getBoundingClientRect()
    for (const side of SHEET_RECT_PROPS) element.style[side] = `${box[side]}px`
  }
  const sizes = typeof ResizeObserver === 'undefined' ? null : new ResizeObserver(cover)
  if (surface) sizes?.observe(surface)

  const show = (isMaximized: boolean) => {
    for (const [name, value] of [
      [NOTE_CODE_MAXIMIZED_ATTR, 'true'],
      ['tabindex', '-1'],
    ] as const) {
      if (isMaximized) element.setAttribute(name, value)
      else element.removeAttribute(name)
    }
    for (const pane of panes) pane.showMaximized(isMaximized)
  }

  // A press on the sheet's own parts leaves the caret where it is.
  const keepFocus = (event: MouseEvent) => {
    const { target } = event
    if (target instanceof Element && !target.closest('.cm-editor, input, textarea')) {
      event.preventDefault()
    }
  }
  // The page below can't be seen: nobody should write there.
  const passFocusOn = () => {
    const focused = document.activeElement
    const isPage = focused !== element && focused?.contains(element) && surface?.contains(focused)
    if (isPage) focusSheet(sheet)
  }
  element.addEventListener('mousedown', keepFocus, { signal })
  surface?.addEventListener('focusin', passFocusOn, { signal })
  document.addEventListener('keydown', event => onEscape(event, sheet), { signal, capture: true })

  let unmount = () => {}
  maximized = {
    sheet,
    end() {
      listeners.abort()
      sizes?.disconnect()
      unmount()
      for (const side of SHEET_RECT_PROPS) element.style.removeProperty(side)
      show(false)
    },
  }
  cover()
  show(true)
  passFocusOn()
  const [pane, other] = panes
  if (!pane || other) return
  import('./max-surface').then(
    ({ mountCodeBlockMaxSurface }) => {
      if (!signal.aborted) unmount = mountCodeBlockMaxSurface(pane)
    },
    error => console.error('Не удалось смонтировать maximize-поверхность:', error),
  )
}

const SHEET_RECT_PROPS = ['top', 'left', 'width', 'height'] as const

// Leads back one step: from several cursors to one, from the search to the text, from the sheet
// to the page.
function onEscape(event: KeyboardEvent, sheet: Sheet): void {
  const { element, panes } = sheet
  const { target } = event
  if (event.key !== 'Escape' || event.isComposing || isAnyModalOpen()) return
  // Not from behind the board. Texts elsewhere have a use for the key, and so have the page in the other pane
  // and a picture that is shown large.
  const isElsewhere =
    target instanceof Element &&
    !element.contains(target) &&
    (isEditableTarget(target) || target.closest('[data-workspace-pane], dialog, [role=dialog]'))
  if (isElsewhere || element.closest('[inert]')) return
  // An open menu or list has a use for the key.
  if (isAnyPopoverOpen()) return
  if (element.querySelector('[aria-haspopup][aria-expanded="true"]')) return
  if (element.querySelector(`[${NOTE_CODE_SEARCH_OPEN_ATTR}="true"]`)) return

  event.preventDefault()
  event.stopImmediatePropagation()
  const writing = panes.find(({ code }) => code.hasFocus)?.code
  const [pane, other] = panes
  if (writing && writing.state.selection.ranges.length > 1) {
    writing.dispatch({ selection: writing.state.selection.asSingle() })
  } else if (pane && !other && searchPanelOpen(pane.code.state)) {
    toggleSearchPanel(pane.code)
    pane.code.focus()
  } else setNoteCodeMaximizedByUser(sheet, false)
}
