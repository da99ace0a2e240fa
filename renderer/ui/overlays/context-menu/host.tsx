/*
 * Opens the context menu when the backend asks for it, and carries out what is chosen. Listeners
 * on the document remember the last gesture, from which a request gets its source: a surface with
 * a snapshot. The model turns both into rows, the panel shows them, and a chosen row goes to the
 * backend, to the browser's own commands or to the surface. Leaving through `closeMenu` dismisses
 * the token; branches that call `show(null)` answer it themselves.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type {
  EditorContextAction,
  EditorContextMenuRequest,
} from '../../../../shared/channels/editor'
import { uiPlatform } from '../../hotkey-labels'
import { on } from '../../texts/invoke'
import { useT } from '../../texts/translate'
import { useIPC } from '../../texts/use-ipc'
import { useToastStore } from '../toasts/toast-store'
import {
  clipboardSnapshotHash,
  dispatchPasteToSurface,
  dispatchPlainTextPaste,
  readClipboardSnapshot,
  readClipboardText,
} from './clipboard'
import { isTextField, makeFieldSurface } from './field-surface'
import {
  buildContextPoint,
  buildEditorContextMenuItems,
  type ContextMenuPoint,
  type EditorMenuEntry,
  resolvePreClickTarget,
} from './model'
import { EditorContextMenu, type MenuAction } from './panel'
import {
  type ContextMenuSnapshot,
  type ContextMenuSurface,
  clearContextSnapshot,
  findKeyboardSurface,
  isSecondaryPointerGesture,
  takeContextSnapshot,
} from './surfaces'

/**
 * Kept as one value, so that the rows, the surface and the token belong to the same request.
 */
interface OpenMenu {
  point: ContextMenuPoint
  items: EditorMenuEntry[]
  surface: ContextMenuSurface
  layer: number
}

// The context menu of editors and text fields. The backend sees the gesture and
// asks for a menu with a token, which is answered once: by an action or a
// dismissal.
export function EditorContextMenuHost() {
  const { invoke } = useIPC()
  const t = useT()
  const [menu, setMenu] = useState<OpenMenu | null>(null)
  // Callbacks made before a render must see the menu of now.
  const current = useRef<OpenMenu | null>(null)
  const takeGesture = useGestureWatch()

  // The ref changes at once, the state with the next render. An event that comes between the two
  // already finds the menu closed.
  function show(next: OpenMenu | null) {
    current.current = next
    setMenu(next)
  }

  function dismiss(token: string) {
    invoke('editor:context-dismiss', { token }).catch(() => {})
  }

  // Does nothing when no menu is open. The deadline, a lost focus and the panel may therefore all
  // call it, and the token is dismissed by the first.
  function closeMenu() {
    const open = current.current
    if (!open) return
    show(null)
    dismiss(open.point.token)
  }

  const openMenu = useEffectEvent((request: EditorContextMenuRequest) => {
    // May give nothing, as during composition; the token is answered nonetheless.
    const source = takeGesture(request)
    if (!source) {
      dismiss(request.token)
      return
    }
    const { surface, snapshot, client } = source
    const preClick = resolvePreClickTarget(snapshot)
    // The place that the surface noted at the press overrides the `x` and `y` of the request;
    // without one, the spread changes nothing. The versions read here are what a later replacement
    // is checked against.
    const point = buildContextPoint(preClick, { ...request, ...client }, surface.live())
    const items = buildEditorContextMenuItems(point, uiPlatform())
    show({ point, items, surface, layer: layerAbove(surface.surfaceEl()) })
  })
  // Subscribes once for the life of the component. The effect event sees the latest render, and
  // what `on` returns serves as the cleanup.
  useEffect(() => on('editor:context-menu', openMenu), [])

  useOpenMenuEffects(menu, closeMenu)

  function run({ id, suggestionIndex = 0 }: MenuAction) {
    const open = current.current
    if (!open) return
    const { point, surface } = open
    const { token } = point
    if (id.startsWith('spelling.replace.')) {
      show(null)
      // Read again at the moment of choosing: opened at versions 4 and 7, one edit in an editor
      // makes them 5 and 8, and the suggestion is dropped. When nothing changed, the same numbers
      // go along to the backend.
      const live = surface.live()
      // The word may have moved, or another may stand in its place.
      const isStale =
        live.docVersion !== point.live.docVersion ||
        live.selectionVersion !== point.live.selectionVersion
      if (isStale) dismiss(token)
      else send({ token, action: 'replaceMisspelling', suggestionIndex, ...live })
      return
    }
    // These rows need the token after the menu is gone. Closing by `closeMenu` would dismiss it
    // before the action could use it.
    switch (id) {
      case 'spelling.addToDictionary':
        show(null)
        send({ token, action: 'addToDictionary' })
        return
      case 'clipboard.paste':
        show(null)
        paste(token, surface)
        return
      case 'clipboard.pasteAsText':
        show(null)
        pasteAsText(token, surface)
        return
    }
    // Selected table cells are left to the surface, even for cut and copy, which otherwise go to
    // the browser.
    const hasCells = point.selection.hasCellSelection
    try {
      if (id === 'clipboard.cut' && !hasCells) document.execCommand('cut')
      else if (id === 'clipboard.copy' && !hasCells) document.execCommand('copy')
      else surface.execute(id, point)
    } finally {
      // In `finally`, so that a surface that throws does not leave the menu open and its token
      // unanswered.
      closeMenu()
    }
  }

  function send(action: EditorContextAction) {
    invoke('editor:context-action', action).catch(() => {})
  }

  // The order matters: the clipboard is read, its hash is sent with the token, and the content
  // reaches the surface after the backend has agreed. A failed read leaves the token unused, so it
  // is dismissed; a refusal means that the action has already answered it.
  async function paste(token: string, surface: ContextMenuSurface) {
    const snapshot = await readClipboardSnapshot().catch(() => null)
    if (!snapshot) {
      tellError('editorMenu.clipboardReadFailed')
      dismiss(token)
      return
    }
    try {
      const snapshotHash = await clipboardSnapshotHash(snapshot.reps)
      const answer = await invoke('editor:context-action', { token, action: 'paste', snapshotHash })
      // No answer at all counts as a refusal, told by the general message.
      if (!answer?.ok) {
        const isTooLarge = answer?.reason === 'too-large'
        tellError(isTooLarge ? 'editorMenu.pasteTooLarge' : 'editorMenu.pasteFailed')
        return
      }
    } catch {
      tellError('editorMenu.pasteFailed')
      return
    }
    if (dispatchPasteToSurface(surface.paste, snapshot)) return
    tellError('editorMenu.pasteFailed')
    dismiss(token)
  }

  async function pasteAsText(token: string, surface: ContextMenuSurface) {
    const text = await readClipboardText().catch(() => null)
    // Null alone means that reading failed; an empty text is still handed to the surface. Whatever
    // comes of it, the token is dismissed below, since this way sends no paste action to the
    // backend.
    if (text === null) tellError('editorMenu.clipboardReadFailed')
    else if (!dispatchPlainTextPaste(surface.paste, text)) tellError('editorMenu.pasteFailed')
    dismiss(token)
  }

  function tellError(
    key: 'editorMenu.clipboardReadFailed' | 'editorMenu.pasteFailed' | 'editorMenu.pasteTooLarge',
  ) {
    useToastStore.getState().push(t(key), 'error')
  }

  if (!menu) return null
  const { point, items, surface, layer } = menu
  // The token as key gives each request a fresh panel, so that no state of the last menu, such as
  // an active row, is carried over.
  return (
    <EditorContextMenu
      key={point.token}
      point={point}
      items={items}
      menuId={EDITOR_MENU_ID}
      layer={layer}
      onAction={run}
      onClose={closeMenu}
      renderSlot={(slot, close) => surface.renderSlot?.(slot, point, close)}
      onActiveDescendant={id => setOrRemove(surface.surfaceEl(), 'aria-activedescendant', id)}
    />
  )
}

export const EDITOR_MENU_ID = 'zelkora-editor-context-menu'
/**
 * The least layer a menu gets; `layerAbove` raises it where the surface lies higher.
 */
const MENU_LAYER = 90

interface MenuSource {
  surface: ContextMenuSurface
  snapshot: ContextMenuSnapshot
  // Where the press happened, when the surface told it.
  client?: { x: number; y: number }
}

// Watches the gestures that lead to a menu, and answers which surface a request
// is for: none while a word is being composed, or away from any text. What the
// mouse has pressed is never taken for the place of the caret.
function useGestureWatch(): (request: EditorContextMenuRequest) => MenuSource | null {
  // Refs, because the listeners are set up once and a change here calls for no render.
  const isComposing = useRef(false)
  // A mouse press sends `pointerdown` before `mousedown`: the first clears this, the second sets
  // it for a secondary press. After a touch or a primary press it is thus false.
  const isMousePress = useRef(false)

  useEffect(() => {
    // One abort removes all the listeners below.
    const listeners = new AbortController()
    const options = { capture: true, signal: listeners.signal }
    document.addEventListener('compositionstart', () => (isComposing.current = true), options)
    document.addEventListener('compositionend', () => (isComposing.current = false), options)
    // A finger that rests on a word moves the caret there, and presses no button.
    document.addEventListener('pointerdown', () => (isMousePress.current = false), options)
    // Runs before the surface under the pointer, which then arms its own snapshot.
    document.addEventListener(
      'mousedown',
      event => {
        if (!isSecondaryPointerGesture(event, uiPlatform())) return
        clearContextSnapshot()
        isMousePress.current = true
      },
      options,
    )
    // A new key press makes an armed snapshot outdated; the repeats of a key held down leave it
    // alone.
    document.addEventListener('keydown', event => event.repeat || clearContextSnapshot(), options)
    return () => listeners.abort()
  }, [])

  return request => {
    // The menu would come between the user and the unfinished word.
    if (isComposing.current) return null
    if (request.keyboardGesture) clearContextSnapshot()
    const byMouse = !request.keyboardGesture && isMousePress.current
    // An armed snapshot goes first. After a mouse press without one, no editor is asked for its
    // caret, since the press was somewhere else; a focused field may still take the request below,
    // if the press lies within it.
    const source = takeContextSnapshot() ?? (byMouse ? null : findKeyboardSurface())
    if (source) return source

    const field = document.activeElement
    if (!isTextField(field)) return null
    if (byMouse && !isInside(field, request)) return null
    return makeFieldSurface(field, byMouse)
  }
}

// What holds only while a menu is open: its deadline, the ways to leave it, and
// what assistive technology is told at the surface.
function useOpenMenuEffects(menu: OpenMenu | null, onLeave: () => void) {
  const closeMenu = useEffectEvent(onLeave)
  useEffect(() => {
    if (!menu) return
    const element = menu.surface.surfaceEl()
    // A deadline that has passed gives 0, not a negative time: the menu then closes at the next
    // turn.
    const timer = setTimeout(closeMenu, Math.max(0, menu.point.expiresAt - Date.now()))
    const leave = (event: FocusEvent) => {
      // The focus may move about within the surface. Where the surface has no element, any move
      // closes the menu.
      if (!element?.contains(event.target as Node)) closeMenu()
    }
    document.addEventListener('focusin', leave)
    window.addEventListener('blur', closeMenu)
    element?.setAttribute('aria-haspopup', 'menu')
    element?.setAttribute('aria-expanded', 'true')
    element?.setAttribute('aria-controls', EDITOR_MENU_ID)
    // Runs also when another menu takes the place of this one, before the attributes are set for
    // the new surface. `aria-haspopup` remains, as it holds for a closed menu too.
    return () => {
      clearTimeout(timer)
      document.removeEventListener('focusin', leave)
      window.removeEventListener('blur', closeMenu)
      element?.setAttribute('aria-expanded', 'false')
      element?.removeAttribute('aria-controls')
      element?.removeAttribute('aria-activedescendant')
    }
  }, [menu])
}

function isInside(field: Element, { x, y }: { x: number; y: number }): boolean {
  const { left, top, right, bottom, width, height } = field.getBoundingClientRect()
  // A box without a size tells nothing about the press, so the focused field keeps the menu.
  // Otherwise the edges count as inside: from 0 to 100, x = 100 is a hit and 101 is not.
  if (width === 0 || height === 0) return true
  return x >= left && x <= right && y >= top && y <= bottom
}

// Dialogs, popovers and the lock screen hold text fields too: their menu must
// not open behind them.
function layerAbove(element: Element | null): number {
  let layer = MENU_LAYER
  // The ancestors count, as a field mostly has no z-index of its own. From 90, an ancestor with
  // 200 leads to 201, and one with 50 changes nothing; `auto` parses to NaN, which fails the
  // comparison.
  for (let part = element; part; part = part.parentElement) {
    const own = Number.parseInt(getComputedStyle(part).zIndex, 10)
    if (own >= layer) layer = own + 1
  }
  return layer
}

/**
 * Null means that no row is active: the attribute goes away instead of naming an element that is
 * not there.
 */
function setOrRemove(element: Element | null, name: string, value: string | null) {
  if (value === null) element?.removeAttribute(name)
  else element?.setAttribute(name, value)
}
