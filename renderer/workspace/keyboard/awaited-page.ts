import { flushSync } from 'react-dom'
import { consumeEditorFocus } from '../../items'
import { type AwaitedPage, claimStartupLanding, isSessionRestorePending } from '../../shell'
import { giveFocusBack, isAnyModalOpen, pageBridge } from '../../ui'
import { flushLiveEditorToActiveTab, useEditorStore } from '../editor-store'
import { focusActivePage, focusSidePage } from '../save/pane-registry'
import { hasTab } from '../state'
import type { ItemEditorHandle } from '../ui/item-editors'
import {
  createKeyHolder,
  type HeldKey,
  isHoldingKeys,
  type KeyHolder,
  pressHeldKey,
} from './key-holder'
import {
  currentPlace,
  isAtSide,
  isInPane,
  isInText,
  isKeyboardFree,
  leaveKeyboard,
  type Place,
} from './place'

// Whoever asks for a page types on at once and means that page, however long it takes to come.
// Until its editor is there the keys are held, then it gets them in their order. Where no page
// comes, they go to where they would have gone.

interface Wish {
  itemId: string
  keys: HeldKey[]
  origin: Place
  // What was in front when the keys began to wait.
  shownId: string | null
  // Another page was opened since, or Escape pressed.
  isOvertaken: boolean
  // Board or calendar were chosen since.
  isParked: boolean
}

// In the order of asking. Keys belong to the last one.
let wishes: readonly Wish[] = []
let placeBefore: Place | null = null
let holder: KeyHolder | null = null

const editor = useEditorStore.getState

// `takesKeyboard`: also from a field outside the pages.
export function awaitPage(itemId: string, { takesKeyboard = false } = {}): AwaitedPage {
  const origin = placeBefore ?? placeOfKeys()
  const shownId = editor().activeTabId
  const wish: Wish = { itemId, keys: [], origin, shownId, isOvertaken: false, isParked: false }
  placeBefore = null
  wishes = [...wishes, wish]
  if (takesKeyboard || isKeyboardFree(itemId) || isInPane(document.activeElement)) holdKeys()
  return {
    itemId,
    isLeft: () => isLeft(wish),
    end: () => void endWish(wish),
  }
}

// To be called before a page that is on its way takes the place of the one in front. It is
// awaited at once.
export function notePlace(): void {
  placeBefore = placeOfKeys()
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
    const isNext = nextId === itemId && isKeyboardFree(itemId)
    if (!isInSight || !(isAsked || isNext)) return
    const focus = () => handle.focus(isAsked ? 'end' : undefined)
    // A drawing takes a while to come: the user may be writing in a dialog by then.
    if (isAnyModalOpen()) return void writeBehind(focus)
    goTo({ focus })
    const own = wishes.filter(each => each.itemId === itemId)
    wishes = wishes.filter(each => each.itemId !== itemId)
    void writeKeys([...firstKeys(), ...own.flatMap(each => each.keys)])
  }
  if (holder) holder.afterComposition(offer)
  else offer()
}

// The page in front has just come into sight. Its editor may have been there before, when it could
// not take the keyboard.
export function offerKeyboardInFront(): void {
  flushSync(() => {})
  if (wishes.length > 0) return
  const isFree = !isAnyModalOpen() && isKeyboardFree(editor().activeTabId)
  if (!isFree) return void writeBehind(focusActivePage)
  focusActivePage()
  if (isInText()) void writeKeys(firstKeys())
}

// Whoever has opened a dialog or gone to a button meanwhile stays there. What he typed before is for the page.
async function writeBehind(focus: () => void): Promise<void> {
  const keys = firstKeys()
  if (keys.length === 0) return
  const focused = document.activeElement
  focus()
  if (document.activeElement !== focused) await writeKeys(keys)
  giveFocusBack(focused)
}

// True: a page is awaited, and gets what is typed.
export function holdAwaitedKeys(): boolean {
  const isAwaited = currentWish() !== undefined
  if (isAwaited) holdKeys()
  return isAwaited
}

// Where keys go when no page comes.
export function placeOfKeys(): Place {
  const wish = wishes.at(-1)
  return wish && isHoldingKeys() ? wish.origin : currentPlace()
}

export async function writeAwaitedKeys(): Promise<void> {
  for (const wish of wishes) await endWish(wish)
}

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
  else if (isHoldingKeys() && !currentWish()) goTo(place)
}

// A page that isn't in front comes there for as long as it takes to write into it. Nothing is
// drawn meanwhile.
async function writeAt(place: Place, keys: readonly HeldKey[]): Promise<void> {
  const { activeTabId, otherPaneActiveTabId, focusedPane, editorMinimized } = editor()
  const back = isHoldingKeys() ? null : currentPlace()
  const isBehind = place.itemId !== activeTabId || editorMinimized
  const isHidden = isBehind && hasTab(editor(), place.itemId)
  if (isHidden) flushSync(() => editor().activateNoteTab(place.itemId ?? ''))
  goTo(place)
  await writeKeys(keys)
  if (isHidden) {
    flushLiveEditorToActiveTab()
    const before = { activeTabId, otherPaneActiveTabId, focusedPane, editorMinimized }
    flushSync(() => useEditorStore.setState(before))
  }
  back?.focus()
}

// A page without an editor in sight, such as a preview or one that its lock hides, takes no keyboard.
// The field would keep it then, and every key after that.
function goTo(place: Pick<Place, 'focus'>): void {
  place.focus()
  if (isHoldingKeys()) leaveKeyboard()
}

// Typed while the window was loading.
function firstKeys(): HeldKey[] {
  const letters = pageBridge()?.takeFirstLetters() ?? ''
  return [...letters].map(letter => {
    const press = FIRST_PRESSES[letter] ?? null
    return { kind: 'key', press, text: press ? '' : letter }
  })
}

const FIRST_PRESSES: Partial<Record<string, KeyboardEventInit>> = {
  '\n': { key: 'Enter', code: 'Enter', keyCode: 13 },
  '\f': { key: 'n', code: 'KeyN', keyCode: 78, ctrlKey: true },
}

// The keys are pressed where the focus is.
export async function writeKeys(keys: readonly HeldKey[]): Promise<void> {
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
  holdAwaitedKeys()
}

// A page that has come to the front draws itself and sets its caret, and an editor reads what
// the browser has written. All of it happens before the next real key, also where a step back goes
// on past a deleted page.
async function settled(): Promise<void> {
  for (let turn = 0; turn < 8; turn++) await null
}

// Escape: nobody waits for a page any more.
function giveUp(): void {
  const [first] = wishes
  if (!first) return
  const { itemId } = first.origin
  if (itemId && hasTab(editor(), itemId)) flushSync(() => editor().setActiveTab(itemId))
  goTo(first.origin)
  if (!isInText()) {
    // On the board nobody takes letters: they stay with the page, which comes behind it.
    for (const wish of wishes) wish.isOvertaken = true
    return
  }
  const keys = wishes.flatMap(wish => wish.keys)
  wishes = []
  void writeKeys(keys)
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

function holdKeys(): void {
  if (isAnyModalOpen()) return
  holder ??= createKeyHolder(key => wishes.at(-1)?.keys.push(key), giveUp)
  holder.begin()
}

function isWritingElsewhere(): boolean {
  return isInText() && !isHoldingKeys() && !isAnyModalOpen()
}
