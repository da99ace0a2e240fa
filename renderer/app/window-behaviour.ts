import { useEffect, useLayoutEffect } from 'react'
import { BOARD_ITEM_ID_ATTR } from '../items'
import { useAppStore } from '../shell'
import {
  FLOATING_POPOVER_ATTR,
  isAnyModalOpen,
  isFocusByKey,
  isLedAwayFrom,
  reachedIn,
  SECOND_KEY_MS,
  TOAST_BAND_ATTR,
} from '../ui'
import { isHoldingKeys } from '../workspace'

const DEFAULT_REVEAL_MS = 800

// A scroll bar shows for a moment after its area moved, however it was moved.
export function useGlobalOverlayScrollbar(revealMs = DEFAULT_REVEAL_MS): void {
  useEffect(() => {
    const timers = new WeakMap<Element, ReturnType<typeof setTimeout>>()
    const reveal = ({ target }: Event) => {
      // The board draws its own.
      if (!(target instanceof Element) || target.classList.contains('board-scroll')) return
      target.classList.add('is-scrolling')
      clearTimeout(timers.get(target))
      timers.set(
        target,
        setTimeout(() => target.classList.remove('is-scrolling'), revealMs),
      )
    }
    // Scroll events don't bubble, but they can be caught on their way down.
    const options = { capture: true, passive: true }
    document.addEventListener('scroll', reveal, options)
    return () => document.removeEventListener('scroll', reveal, options)
  }, [revealMs])
}

// The sidebar folds in a narrow window and comes back in a wide one.
export function useSidebarAutoCollapse(): void {
  useLayoutEffect(() => {
    const root = document.documentElement
    const sync = () => useAppStore.getState().syncSidebarToWindowWidth(root.clientWidth)
    sync()
    const observer = new ResizeObserver(sync)
    observer.observe(root)
    return () => observer.disconnect()
  }, [])
}

// Looks through the whole page: not to be asked at every key. One that is fading is closed already.
const isPopoverOpen = () =>
  document.querySelector(`[${FLOATING_POPOVER_ATTR}]:not(.zelkora-menu-out)`) !== null

// In a page Tab belongs to the text. Right after an Escape that closed nothing, it leads out
// of it: without a mouse there is no other way. Who comes to a text by Tab passes it so too, and
// writes nothing into it.
export function useTabOutOfText(): void {
  useEffect(() => {
    let way: 'out of the text' | 'past it' | null = null
    const onKey = (event: KeyboardEvent) => {
      if (event.key === 'Shift') return
      const { target } = event
      const text = target instanceof HTMLElement && target.isContentEditable ? target : null
      const isTab = event.key === 'Tab' && !event.ctrlKey
      if (way && text && isTab) {
        // Not seen by the editor, the key does what it does everywhere else.
        event.stopImmediatePropagation()
        const next = way === 'past it' || event.shiftKey ? undefined : controlBehindCaret(text)
        if (next) {
          event.preventDefault()
          next.focus()
        }
      }
      if (isTab && (way || !text)) way = 'past it'
      else {
        const isEnd = text && event.key === 'Escape' && !event.isComposing && !isPopoverOpen()
        way = isEnd ? 'out of the text' : null
      }
    }
    const onPress = () => {
      way = null
    }
    window.addEventListener('keydown', onKey, true)
    window.addEventListener('pointerdown', onPress, true)
    return () => {
      window.removeEventListener('keydown', onKey, true)
      window.removeEventListener('pointerdown', onPress, true)
    }
  }, [])
}

// The browser would begin with the first one of the page, however far that is. The tools of a
// selected picture stand behind all of it.
function controlBehindCaret(text: HTMLElement): HTMLElement | undefined {
  const tools = text.closest('[data-note-editor-surface]')?.querySelector(':scope > [role=toolbar]')
  const selection = getSelection()
  if (tools) return reachedIn(tools)[0]
  if (!selection?.rangeCount) return
  const place = selection.getRangeAt(0)
  return reachedIn(document.body).find(
    control => place.comparePoint(control, 0) > 0 && !control.closest('[inert]'),
  )
}

// The browser has one history of typing for the whole window. Where the focus has nothing to undo,
// it would take words from a page behind the board, a dialog or another field, and not give them
// back.
export function useUndoInSight(): void {
  useEffect(() => {
    const onInput = (event: InputEvent) => {
      if (event.inputType !== 'historyUndo' && event.inputType !== 'historyRedo') return
      const focused = document.activeElement
      const target = event.target as Element
      if (target.contains(focused)) return
      const isInSight = !target.closest('[inert]') && !isAnyModalOpen() && !isLedAwayFrom(target)
      if (isInSight && !focused?.matches('input, textarea, [contenteditable]')) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    window.addEventListener('beforeinput', onInput, true)
    return () => window.removeEventListener('beforeinput', onInput, true)
  }, [])
}

// Outside a field the browser would select whatever the window says. What is left of it is the
// text that one reads just now.
export function useSelectAllInText(): void {
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const { ctrlKey, metaKey, altKey, shiftKey, code, target } = event
      const isOurs = (ctrlKey || metaKey) && !altKey && !shiftKey && code === 'KeyA'
      const isInField =
        target instanceof HTMLElement &&
        (target.isContentEditable || target.matches('input, textarea'))
      if (!isOurs || isInField || event.defaultPrevented) return
      event.preventDefault()
      const selection = getSelection()
      const text = selection?.anchorNode?.parentElement?.closest('.select-text, .note-doc')
      if (text && !isLedAwayFrom(text)) selection?.selectAllChildren(text)
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])
}

const OVERLAY = `[role=dialog], [role=menu], [${FLOATING_POPOVER_ATTR}], [${TOAST_BAND_ATTR}]`
const PAGE = [
  '[data-note-editor-surface]',
  '[data-text-page-surface]',
  '[data-canvas-surface=page]',
  '[data-note-workspace]',
  '[data-workspace-empty-zone]',
].join()
const TAB = '[data-workspace-tab]'
const TAB_CLOSE = '[data-tab-close]'
const CARD = `[${BOARD_ITEM_ID_ATTR}]`

// Many people press twice. What closed a dialog or menu, or opened a page, gets the second press
// too: in the text that came under the pointer it would tick a box, or select a word that the next
// letter overwrites. Beside the tabs, the last of which it has closed, it would begin a new page.
export function useDoublePressInPlace(): void {
  useEffect(() => {
    let pressed: Element | null = null
    let around: readonly EventTarget[] = []
    let hasBegun = false
    const isInPlace = (target: Element) => {
      const overlay = around.find(each => each instanceof Element && each.matches(OVERLAY))
      if (overlay instanceof Element) return overlay.contains(target)
      // A dialog that the first press has opened would be closed, or lose the keyboard.
      const dialog = target.closest('.backdrop')
      if (dialog && !around.includes(dialog)) return false
      // The tab of a new page stands where the button was, or the next one where one was closed, and would
      // ask for another name. Whoever closes them one by one goes on.
      const tab = target.closest(TAB)
      const isClosing = pressed?.closest(TAB_CLOSE) && target.closest(TAB_CLOSE)
      if (tab && !around.includes(tab) && !isClosing) return false
      // A card that was finished has left its place to the next one, which would open.
      const card = pressed?.closest(CARD)
      if (card && !card.contains(target)) return false
      const page = target.closest(OVERLAY) ? null : target.closest(PAGE)
      return !page || around.includes(page)
    }
    const onPress = (event: MouseEvent) => {
      const target = event.target as Element
      if (event.detail > 1 && pressed && !isInPlace(target)) {
        event.preventDefault()
        event.stopImmediatePropagation()
        if (event.type === 'dblclick') pressed.dispatchEvent(new MouseEvent('dblclick', event))
      } else if (event.type === 'mousedown' || (event.type === 'click' && !hasBegun)) {
        pressed = target
        around = event.composedPath()
      }
      // Where the pointer itself is followed, as on a whiteboard, the click alone is told.
      if (event.type === 'mousedown') hasBegun = true
      else if (event.type === 'click') hasBegun = false
    }
    // Comes before the press, and doesn't count. A name that one has chosen to change would be left.
    let last: PointerEvent | null = null
    const onPointer = (event: PointerEvent) => {
      const isSecond = last && isPressedAgain(last, event)
      last = event
      if (isSecond && pressed && !isInPlace(event.target as Element)) {
        event.stopImmediatePropagation()
      }
    }
    // Where something was dragged away from, the next press is for what stands there now.
    const onRelease = (event: PointerEvent) => {
      if (last && !isNear(last, event)) pressed = null
    }
    const types = ['mousedown', 'mouseup', 'click', 'dblclick'] as const
    for (const type of types) window.addEventListener(type, onPress, true)
    window.addEventListener('pointerdown', onPointer, true)
    window.addEventListener('pointerup', onRelease, true)
    return () => {
      for (const type of types) window.removeEventListener(type, onPress, true)
      window.removeEventListener('pointerdown', onPointer, true)
      window.removeEventListener('pointerup', onRelease, true)
    }
  }, [])
}

// What is pressed often ends the typing in a field, and moves by what goes or comes with that. The browser
// tells the press then only to what lies around both places.
export function usePressOnWhatMoves(): void {
  useEffect(() => {
    let press: PointerEvent | null = null
    let path: readonly EventTarget[] = []
    const onDown = (event: PointerEvent) => {
      press = event
      path = event.composedPath()
    }
    const onClick = (event: PointerEvent) => {
      // What a finger presses is chosen anew when it leaves.
      const hasStayed = press?.pointerType === 'mouse' && isNear(press, event)
      press = null
      const pressed = path.find(each => each instanceof Element && each.isConnected)
      const around = event.target as Element
      if (!hasStayed || pressed === around || !around.contains(pressed as Element)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      pressed?.dispatchEvent(new PointerEvent('click', event))
    }
    window.addEventListener('pointerdown', onDown, true)
    window.addEventListener('click', onClick, true)
    return () => {
      window.removeEventListener('pointerdown', onDown, true)
      window.removeEventListener('click', onClick, true)
    }
  }, [])
}

function isPressedAgain(first: PointerEvent, second: PointerEvent): boolean {
  const isSameButton = first.button === 0 && second.button === 0
  return isSameButton && isNear(first, second) && second.timeStamp - first.timeStamp < 500
}

function isNear(first: PointerEvent, second: PointerEvent): boolean {
  return Math.hypot(second.clientX - first.clientX, second.clientY - first.clientY) < 5
}

// The same by keys. Whoever opens a page by two presses writes no line or blank into it: it would part the
// word where its caret stands. Nor does the second one, for a row of a menu, open the card that it was about. A
// key that is still down presses nothing that has the keyboard since.
export function useSecondKeyInPlace(): void {
  useEffect(() => {
    let opened: { key: string; at: number; isInMenu: boolean } | null = null
    let pressed: EventTarget | null = null
    const onKey = (event: KeyboardEvent) => {
      const { key, repeat, timeStamp, target, isTrusted } = event
      // A key that has waited for its page comes again.
      if (!isTrusted || !(target instanceof HTMLElement)) return
      const isForText = target.isContentEditable || target === document.body || isHoldingKeys()
      const isMeantElsewhere = isForText || (opened?.isInMenu && target.closest(CARD))
      const isSoon = opened?.key === key && timeStamp - opened.at < SECOND_KEY_MS
      const isSecond = isSoon && isMeantElsewhere
      const isPressing = /^(Enter| )$/.test(key)
      if (isSecond || (isPressing && repeat && target !== pressed)) {
        event.preventDefault()
        event.stopImmediatePropagation()
        return
      }
      pressed = target
      // Of all fields that of the search alone opens pages. What the mouse has pressed leaves its keys to the text.
      const isInField = target.isContentEditable || target.matches('input, textarea')
      const isInMenu = target.closest('[role=menu]') !== null
      const opens = isInMenu || useAppStore.getState().searchOpen || (isFocusByKey && !isInField)
      opened = opens && isPressing ? { key, at: timeStamp, isInMenu } : null
    }
    window.addEventListener('keydown', onKey, true)
    return () => window.removeEventListener('keydown', onKey, true)
  }, [])
}

// A finger comes and presses at once. Tools that only show under a pointer would take the press that was
// meant for what one saw there: the task would be finished, the entry of a list deleted.
export function useFingerPressesWhatItSaw(): void {
  useEffect(() => {
    let press: { x: number; y: number; seen: Element[] } | null = null
    const onDown = ({ pointerType, clientX: x, clientY: y }: PointerEvent) => {
      const isFinger = pointerType === 'touch'
      press = isFinger ? { x, y, seen: document.elementsFromPoint(x, y).filter(isSeen) } : null
    }
    // The first that a tap tells of as if it were a mouse. Behind it the browser looks once more for what
    // is pressed.
    const onMove = () => {
      if (!press) return
      const { x, y, seen } = press
      press = null
      // Drawn anew by the press.
      if (!seen[0]?.isConnected) return
      for (const element of document.elementsFromPoint(x, y)) {
        if (!(element instanceof HTMLElement || element instanceof SVGElement)) continue
        if (seen.includes(element)) continue
        const { style } = element
        const own = style.pointerEvents
        style.pointerEvents = 'none'
        setTimeout(() => {
          style.pointerEvents = own
        })
      }
    }
    window.addEventListener('pointerdown', onDown, true)
    window.addEventListener('mousemove', onMove, true)
    return () => {
      window.removeEventListener('pointerdown', onDown, true)
      window.removeEventListener('mousemove', onMove, true)
    }
  }, [])
}

// The system's own choice of a colour lies unseen over a sample of it.
function isSeen(element: Element): boolean {
  return element.matches('[type=color]') || element.checkVisibility({ opacityProperty: true })
}
