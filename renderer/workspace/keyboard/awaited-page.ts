import { flushSync } from 'react-dom'
import { consumeEditorFocus } from '../../items'
import {
  type AwaitedPage,
  claimStartupLanding,
  hasMod,
  isSessionRestorePending,
  useAppStore,
} from '../../shell'
import {
  isAnyModalOpen,
  isFocusByKey,
  isInsideFloatingPopover,
  OWN_KEYS_ATTR,
  pageBridge,
} from '../../ui'
import { flushLiveEditorToActiveTab, useEditorStore } from '../editor-store'
import { focusActivePage, focusSidePage } from '../save/pane-registry'
import { hasTab, tabOf } from '../state'
import type { ItemEditorHandle } from '../ui/item-editors'
import {
  createKeyHolder,
  type HeldKey,
  holdPaste,
  isPasteKey,
  type KeyHolder,
  pressAgain,
  pressHeldKey,
  pressOf,
  writesText,
} from './key-holder'

// Whoever asks for a page types on at once and means that page, however long it takes to come.
// Until its editor is there the keys are held, then it gets them in their order. Where no page
// comes, they go to where they would have gone.

interface Wish {
  // Null: the page isn't made yet.
  itemId: string | null
  keys: HeldKey[]
  origin: Place
  // What was in front when the keys began to wait.
  shownId: string | null
  // Another page was opened since, or Escape pressed.
  isOvertaken: boolean
  // Board or calendar were chosen since.
  isParked: boolean
}

// Where keys go.
interface Place {
  itemId: string | null
  focus(): void
}

// In the order of asking. Keys belong to the last one.
let wishes: readonly Wish[] = []
let placeBefore: Place | null = null
let holder: KeyHolder | null = null

const editor = useEditorStore.getState

export function awaitPage(itemId: string | null = null): AwaitedPage {
  const origin = placeBefore ?? currentPlace()
  const shownId = editor().activeTabId
  const wish: Wish = { itemId, keys: [], origin, shownId, isOvertaken: false, isParked: false }
  placeBefore = null
  wishes = [...wishes, wish]
  if (itemId === null || isKeyboardFree() || isInPane(document.activeElement)) holdKeys()
  return {
    isLeft: () => isLeft(wish),
    comes(id) {
      wish.itemId = id
    },
    end: () => void endWish(wish),
  }
}

// To be called before a page that is on its way takes the place of the one in front. It is
// awaited at once.
export function notePlace(): void {
  placeBefore = currentPlace()
  for (const wish of wishes) wish.isOvertaken = true
  queueMicrotask(() => {
    placeBefore = null
  })
}

// The user turns to the board or the calendar: what he waited for stays behind them.
export function parkEditor(): void {
  for (const wish of wishes) wish.isParked = true
  if (isSessionRestorePending()) claimStartupLanding()
  editor().minimizeEditor()
}

// An editor is there. Its page takes the keyboard when it was asked for, or when nobody else
// has it.
export function offerKeyboard(handle: ItemEditorHandle): void {
  const { itemId } = handle
  const isAsked = consumeEditorFocus(itemId)
  const offer = () => {
    const wish = currentWish()
    const isInSight = isAtSide(itemId) || !editor().editorMinimized
    const nextId = wish ? wish.itemId : isAtSide(itemId) ? itemId : editor().activeTabId
    const isNext = nextId === itemId && isKeyboardFree()
    // A drawing takes a while to come: the user may be writing in a dialog by then.
    if (!isInSight || isAnyModalOpen() || !(isAsked || isNext)) return
    handle.focus(isAsked)
    const own = wishes.filter(each => each.itemId === itemId)
    wishes = wishes.filter(each => each.itemId !== itemId)
    void write([...firstKeys(), ...own.flatMap(each => each.keys)])
  }
  if (holder) holder.afterComposition(offer)
  else offer()
}

// The page in front has just come into sight. Its editor may have been there before, when it could
// not take the keyboard.
export function offerKeyboardInFront(): void {
  flushSync(() => {})
  if (wishes.length > 0 || !isKeyboardFree() || isAnyModalOpen()) return
  focusActivePage()
  if (document.activeElement?.matches(TEXT)) void write(firstKeys())
}

// A key that whatever has the focus has no use for belongs to the page as well.
export function passKeyOn(event: KeyboardEvent): void {
  const focused = document.activeElement
  const isOnRow = focused?.matches(`[${OWN_KEYS_ATTR}]`)
  const isDone = isPressedButton(focused)
  const isStray = (isOnRow || isDone || focused === document.body) && !event.defaultPrevented
  if (!isStray || editor().editorMinimized || KEPT_KEYS.test(event.key)) return
  // Whoever has come to a row by keys stays there: at the last one an arrow leads nowhere.
  if (isOnRow && isFocusByKey && !hasMod(event)) return
  if (currentWish()) holdKeys()
  else {
    if (isDone && textBeforePress?.itemId === editor().activeTabId) textBeforePress.focus()
    // It may lie behind the page by now.
    if (document.activeElement === focused) focusActivePage()
  }
  const next = document.activeElement
  if (!next || next === focused) return
  const press = pressOf(event)
  if (writesText(event)) {
    // A button would keep a space for itself.
    event.preventDefault()
    pressHeldKey({ kind: 'key', press, text: event.key })
  } else if (!next.dispatchEvent(pressAgain(press))) {
    // Otherwise the browser goes on with the key where the focus is by now.
    event.preventDefault()
  }
}

// Where one was writing when a press took the keyboard away.
let textBeforePress: Place | null = null

export function followPresses(): () => void {
  const note = () => {
    if (document.activeElement?.matches(TEXT)) textBeforePress = currentPlace()
  }
  window.addEventListener('pointerdown', note, true)
  return () => window.removeEventListener('pointerdown', note, true)
}

// Whoever closes a dialog types on behind it, also while it still saves. Answers how to write the
// keys where the focus is by then.
export function holdKeysOfDialog(): () => Promise<void> {
  const keys: HeldKey[] = []
  let written: Promise<void> | null = null
  let tellEnd = (_written: Promise<void>) => {}
  const hasEnded = new Promise<void>(resolve => {
    tellEnd = resolve
  })
  dialogsEnd = dialogsEnd.then(() => hasEnded)

  function hold(key: HeldKey) {
    keys.push(key)
    // Escape has closed it before it was done.
    if (!isAnyModalOpen()) void end()
  }
  function press(event: KeyboardEvent) {
    // Others are held ones that a page gets now.
    if (!event.isTrusted || event.isComposing || KEPT_KEYS.test(event.key)) return
    event.stopImmediatePropagation()
    if (isPasteKey(event)) return
    event.preventDefault()
    // The one that closed the dialog may still be down.
    if (event.repeat) return
    hold({ kind: 'key', press: pressOf(event), text: writesText(event) ? event.key : '' })
  }
  function paste(event: ClipboardEvent) {
    if (event.isTrusted) holdPaste(event, hold)
  }
  function end(): Promise<void> {
    window.removeEventListener('keydown', press, true)
    window.removeEventListener('paste', paste, true)
    written ??= write(keys)
    tellEnd(written)
    return written
  }
  window.addEventListener('keydown', press, true)
  window.addEventListener('paste', paste, true)
  return end
}

// What was typed behind dialogs is written by then.
let dialogsEnd = Promise.resolve()

// Before the program ends.
export async function writeHeldKeys(): Promise<void> {
  await dialogsEnd
  for (const wish of wishes) await endWish(wish)
}

// Delete would ask a row for something else than a page.
const KEPT_KEYS = /^(Tab|Escape|Delete|ContextMenu|F\d+|Shift|Control|Alt|AltGraph|Meta|CapsLock)$/

async function endWish(wish: Wish): Promise<void> {
  // The page may be there and not drawn yet.
  flushSync(() => {})
  // Its page has taken the keys.
  if (!wishes.includes(wish)) return
  wishes = wishes.filter(each => each !== wish)
  const { itemId, keys, origin } = wish
  // What made the page may be done before it is loaded.
  const loading = wishes.find(each => each.itemId === itemId)
  if (loading) {
    loading.keys.unshift(...keys)
    return
  }
  const { sideTabs, tabs } = editor()
  const [shown, focus] = isAtSide(itemId) ? [sideTabs, focusSidePage] : [tabs, focusActivePage]
  const isThere = shown.some(tab => tab.itemId === itemId && !tab.loading)
  const place = isThere ? { itemId, focus } : origin
  if (keys.length > 0) await writeAt(place, keys)
  else if (isHolding() && !currentWish()) place.focus()
}

// A page that isn't in front comes there for as long as it takes to write into it. Nothing is
// drawn meanwhile.
async function writeAt(place: Place, keys: readonly HeldKey[]): Promise<void> {
  const { activeTabId, otherPaneActiveTabId, focusedPane, editorMinimized } = editor()
  const back = isHolding() ? null : currentPlace()
  const isBehind = place.itemId !== activeTabId || editorMinimized
  const isHidden = isBehind && editor().tabs.some(tab => tab.itemId === place.itemId)
  if (isHidden) flushSync(() => editor().activateNoteTab(place.itemId ?? ''))
  place.focus()
  await write(keys)
  if (isHidden) {
    flushLiveEditorToActiveTab()
    const before = { activeTabId, otherPaneActiveTabId, focusedPane, editorMinimized }
    flushSync(() => useEditorStore.setState(before))
  }
  back?.focus()
}

// Typed while the window was loading.
function firstKeys(): HeldKey[] {
  const letters = pageBridge()?.takeFirstLetters() ?? ''
  return [...letters].map(letter =>
    letter === '\n'
      ? { kind: 'key', press: { key: 'Enter', code: 'Enter', keyCode: 13 }, text: '' }
      : { kind: 'key', press: null, text: letter },
  )
}

async function write(keys: readonly HeldKey[]): Promise<void> {
  const known = wishes
  await settled()
  for (const [place, key] of keys.entries()) {
    pressHeldKey(key)
    await settled()
    // It was one that asks for a page: the others are for that.
    const next = wishes.at(-1)
    if (next && !known.includes(next)) {
      next.keys.push(...keys.slice(place + 1))
      return
    }
  }
  if (currentWish()) holdKeys()
}

// A page that has come to the front draws itself and sets its caret, and an editor reads what
// the browser has written. All of it happens before the next real key.
async function settled(): Promise<void> {
  for (let turn = 0; turn < 4; turn++) await null
}

// Escape: nobody waits for a page any more.
function giveUp(): void {
  const [first] = wishes
  if (!first) return
  const { itemId, focus } = first.origin
  if (itemId && hasTab(editor(), itemId)) flushSync(() => editor().setActiveTab(itemId))
  focus()
  if (!document.activeElement?.matches(TEXT)) {
    // On the board nobody takes letters: they stay with the page, which comes behind it.
    for (const wish of wishes) wish.isOvertaken = true
    return
  }
  const keys = wishes.flatMap(wish => wish.keys)
  wishes = []
  void write(keys)
}

function currentWish(): Wish | undefined {
  return wishes.find(wish => !isLeft(wish))
}

// The user has turned to something else: the page stays behind that.
function isLeft(wish: Wish): boolean {
  const { itemId, shownId, isOvertaken, isParked } = wish
  const { activeTabId, editorMinimized } = editor()
  if (isParked && editorMinimized) return true
  if (activeTabId === itemId) return false
  // Nobody chose what came to the front when the page before it closed.
  const hasMoved = activeTabId !== shownId && hasTab(editor(), shownId)
  return wishes.at(-1) !== wish || isOvertaken || hasMoved || isWritingElsewhere()
}

function currentPlace(): Place {
  const wish = wishes.at(-1)
  if (wish && isHolding()) return wish.origin
  const focused = document.activeElement
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = getSelection() ?? {}
  const { selectedItemId } = useAppStore.getState()
  const sideId = focused?.closest(SIDE_PANEL) ? selectedItemId : null
  // The page behind the board is nobody's aim.
  const isBoard = editor().editorMinimized
  const isButtonDone = isPressedButton(focused) && !isBoard
  return {
    itemId: isBoard ? sideId : editor().activeTabId,
    focus() {
      const isGone = !(focused instanceof HTMLElement && focused.isConnected)
      if (isGone || isButtonDone || focused === document.body || isPageText(focused)) {
        if (isAtSide(sideId)) focusSidePage()
        else if (isBoard) leaveKeyboard()
        else focusActivePage()
        return
      }
      focused.focus({ preventScroll: true })
      // A field keeps its caret, any other text has that of the window.
      if (anchorNode && focusNode && focused.contains(anchorNode) && focused.contains(focusNode)) {
        getSelection()?.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset)
      }
    },
  }
}

function holdKeys(): void {
  if (isAnyModalOpen()) return
  holder ??= createKeyHolder(key => wishes.at(-1)?.keys.push(key), giveUp)
  holder.begin()
}

function isHolding(): boolean {
  return holder?.hasFocus() === true
}

// Nobody needs it. A button that was pressed has had its use.
function isKeyboardFree(): boolean {
  const focused = document.activeElement
  if (!focused || focused === document.body || isHolding()) return true
  // Behind the page that has come in front, where the browser takes it away a moment later.
  if (focused.closest('[inert]')) return true
  return focused.matches(`button:not(:focus-visible, [${OWN_KEYS_ATTR}])`)
}

// It has had its use, and whoever types on means the text. In a drawing the keys are tools, which it
// hears of itself, and in a menu they may be meant for the next row.
function isPressedButton(focused: Element | null): boolean {
  if (isFocusByKey || !focused?.matches('button') || isInsideFloatingPopover(focused)) return false
  return tabOf(editor(), editor().activeTabId)?.viewMode !== 'diagram'
}

function isWritingElsewhere(): boolean {
  const isText = document.activeElement?.matches(TEXT)
  return isText === true && !isHolding() && !isAnyModalOpen()
}

const TEXT = 'input, textarea, [contenteditable]'

const SIDE_PANEL = '[data-item-panel]'

function isInPane(element: Element | null): boolean {
  return Boolean(element?.closest(`[data-workspace-pane], ${SIDE_PANEL}`))
}

// To nobody, or to the page that is awaited next: it gets what is typed until it is there.
export function leaveKeyboard(): void {
  const { activeElement } = document
  if (activeElement instanceof HTMLElement) activeElement.blur()
}

// Beside board and calendar, where no pane is in sight.
function isAtSide(itemId: string | null): boolean {
  return itemId !== null && itemId === useAppStore.getState().selectedItemId
}

// The text of a page, and not that of a block in it.
function isPageText(element: Element): boolean {
  return element.matches('.ProseMirror, .cm-content:not(.ProseMirror *)')
}
