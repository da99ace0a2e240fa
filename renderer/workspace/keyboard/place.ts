import { isListed, itemById, useItemsStore } from '../../items'
import { useAppStore } from '../../shell'
import { giveFocusBack, isFocusByKey, isInsideFloatingPopover, OWN_KEYS_ATTR } from '../../ui'
import { useEditorStore } from '../editor-store'
import { focusActivePage, focusSidePage, type WritingPlace } from '../save/pane-registry'
import { tabOf } from '../state'
import { isHoldingKeys } from './key-holder'

// Where keys go.
export interface Place {
  itemId: string | null
  focus(place?: WritingPlace): void
}

export function currentPlace(): Place {
  const focused = document.activeElement
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = getSelection() ?? {}
  const { selectedItemId } = useAppStore.getState()
  const sideId = focused?.closest(SIDE_PANEL) ? selectedItemId : null
  // The page behind the board is nobody's aim.
  const isBoard = editor().editorMinimized
  const isButtonDone = isPressedButton(focused) && !isBoard
  return {
    itemId: isBoard ? sideId : editor().activeTabId,
    focus(place) {
      const isGone = !(focused instanceof HTMLElement && focused.isConnected)
      if (isGone || isButtonDone || focused === document.body || isPageText(focused)) {
        if (isAtSide(sideId)) focusSidePage(place)
        else if (isBoard) leaveKeyboard()
        else focusActivePage(place)
        return
      }
      giveFocusBack(focused)
      // A field keeps its caret, any other text has that of the window.
      if (anchorNode && focusNode && focused.contains(anchorNode) && focused.contains(focusNode)) {
        getSelection()?.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset)
      }
    },
  }
}

// A text beside the pages that was only left by the mouse. Until the next key a page that the press
// has opened can have the keyboard.
let lender: Element | null = null

export function lendKeyboard(text: Element | null): void {
  lender = text
}

// Nobody needs the keyboard, and the page can have it. A button that was pressed has had its use.
export function isKeyboardFree(itemId: string | null): boolean {
  const focused = document.activeElement
  if (!focused || focused === document.body || focused === lender || isHoldingKeys()) return true
  // Behind the page that has come in front, where the browser takes it away a moment later.
  if (focused.closest('[inert]')) return true
  // In the text where a link was pressed that led to the other pane.
  const pane = focused.closest<HTMLElement>('[data-workspace-pane]')
  if (pane && pane.dataset.workspacePane !== editor().focusedPane) return true
  // The keys of a row that was pressed are about its own page, as long as that is in front. Once that is
  // deleted, the next "Delete" is meant for the next row.
  const rowId = focused.getAttribute('data-open-item')
  const row = itemById(useItemsStore.getState().items, rowId)
  if (row && isListed(row) && rowId !== itemId && !isFocusByKey) return true
  return focused.matches(`button:not(:focus-visible, [${OWN_KEYS_ATTR}])`)
}

// A pressed button or box has had its use, and whoever types on means the text. In a drawing the keys are
// tools, which it hears of itself, and in a menu they may be meant for the next row.
export function isPressedButton(focused: Element | null): boolean {
  const isPressed = !isFocusByKey && focused?.matches('button, input[type=checkbox]')
  if (!isPressed || isInsideFloatingPopover(focused)) return false
  return tabOf(editor(), editor().activeTabId)?.viewMode !== 'diagram'
}

export function isInPane(element: Element | null): boolean {
  return Boolean(element?.closest(`[data-workspace-pane], ${SIDE_PANEL}`))
}

// The keyboard goes to nobody, or to the page that is awaited next, which gets what is typed until
// it is there.
export function leaveKeyboard(): void {
  const { activeElement } = document
  if (activeElement instanceof HTMLElement) activeElement.blur()
}

// The page stands beside board or calendar, where no pane is in sight.
export function isAtSide(itemId: string | null): boolean {
  return itemId !== null && itemId === useAppStore.getState().selectedItemId
}

// The text of a page, and not that of a block in it.
function isPageText(element: Element): boolean {
  return element.matches('.ProseMirror, .cm-content:not(.ProseMirror *)')
}

export function isInText(): boolean {
  return document.activeElement?.matches(TEXT) === true
}

const TEXT = 'input:not([type=checkbox], [type=radio]), textarea, [contenteditable]'

const SIDE_PANEL = '[data-item-panel]'

const editor = useEditorStore.getState
