import { CaptureUpdateAction } from '@excalidraw/excalidraw'
import type { ExcalidrawImperativeAPI, ExcalidrawProps } from '@excalidraw/excalidraw/types'
import type { DragEvent, KeyboardEvent, MouseEvent, FocusEvent as ReactFocusEvent } from 'react'
import { fileExtensionOf } from '../../../shared/code/languages'
import { isPrintHotkey, matchFocusPaneHotkey } from '../../shell'
import { isFocusByKey, isFocusLost, translateCached, uiPlatform, useToastStore } from '../../ui'
import { writesText } from '../../workspace'

// What the whiteboard brings along and the program has its own of, or doesn't want.

// In a wider canvas the palette can stay open beside the drawing.
export const DOCKED_ABOVE_PX = 860

// Files go through the page's own menu.
export const CANVAS_OPTIONS: ExcalidrawProps['UIOptions'] = {
  canvasActions: {
    loadScene: false,
    export: false,
    saveToActiveFile: false,
    saveAsImage: false,
    toggleTheme: false,
  },
  dockedSidebarBreakpoint: DOCKED_ABOVE_PX,
}

// The end of a text gives the whiteboard the keyboard, also when it ends because one goes on writing
// somewhere else. Answers how to stop.
export function leaveFocusElsewhere(host: HTMLElement): () => void {
  const leave = (event: FocusEvent) => {
    const { target, relatedTarget } = event
    if (!(target instanceof Element && target.matches('textarea'))) return
    // Whoever looks into another program comes back to it.
    if (target === document.activeElement) event.stopPropagation()
    if (!(relatedTarget instanceof Node) || host.contains(relatedTarget)) return
    // The whiteboard asks for the focus before this event is over, and gets none without the
    // attribute.
    const canvas = host.querySelector('.excalidraw-container')
    canvas?.removeAttribute('tabindex')
    setTimeout(() => canvas?.setAttribute('tabindex', '0'))
  }
  host.addEventListener('blur', leave, true)
  return () => host.removeEventListener('blur', leave, true)
}

// The whiteboard knows its keys by their letters. On a Russian keyboard it is told those that stand in
// the same places.
export function readInLatin({ key, code, shiftKey, nativeEvent, target }: KeyboardEvent): void {
  const letter = /^Key([A-Z])$/.exec(code)?.[1]
  if (!letter || /^[a-z]$/i.test(key) || isWriting({ target })) return
  const value = shiftKey ? letter : letter.toLowerCase()
  Object.defineProperty(nativeEvent, 'key', { value })
}

const WRITTEN_TEXT = '.excalidraw-wysiwyg'

// Colours are chosen by letters, too. Who has pressed them while he writes a text means that. True: it
// gets the key.
export function goOnWriting(event: KeyboardEvent, api: ExcalidrawImperativeAPI): boolean {
  const { currentTarget, key, nativeEvent, target } = event
  const text = currentTarget.querySelector<HTMLElement>(WRITTEN_TEXT)
  const isAtColours = target instanceof Element && target.closest('.color-picker-content button')
  const isForText = writesText(nativeEvent) || key === 'Backspace'
  if (!text || !isAtColours || !isForText || isFocusByKey) return false
  event.stopPropagation()
  // The browser writes where the focus is by then.
  text.focus()
  api.updateScene({ appState: { openPopup: null }, captureUpdate: CaptureUpdateAction.NEVER })
  return true
}

// The whiteboard takes the focus when its colours close, and would take the next letters for tools.
export function leaveFocusToText({ currentTarget, target }: ReactFocusEvent): void {
  if (!target.matches('.excalidraw-container')) return
  // One that has just ended is gone by then.
  setTimeout(() => {
    if (target === document.activeElement) {
      currentTarget.querySelector<HTMLElement>(WRITTEN_TEXT)?.focus()
    }
  })
}

// The whiteboard does again by it on Windows alone.
export function redoByY(event: KeyboardEvent): void {
  const { code, ctrlKey, shiftKey, altKey, metaKey, nativeEvent } = event
  if (code !== 'KeyY' || !ctrlKey || shiftKey || altKey || metaKey) return
  if (isWriting(event) || uiPlatform() === 'darwin') return
  Object.defineProperties(nativeEvent, { key: { value: 'z' }, shiftKey: { value: true } })
}

// The whiteboard would hint at a palette of commands that isn't there when one prints, and would draw
// another shape beside the chosen one when one goes to the other pane. The window knows these keys by
// their places.
export function hideWindowKeys({ nativeEvent }: KeyboardEvent): void {
  if (!isPrintHotkey(nativeEvent) && !matchFocusPaneHotkey(nativeEvent)) return
  // An arrow that is "Unidentified" would be told by its code.
  Object.defineProperty(nativeEvent, 'key', { value: 'None' })
}

// The key would open the whiteboard's own help, with keys that don't hold here.
export function stopHelpKey(event: KeyboardEvent): void {
  if (event.key === '?' && !isWriting(event)) event.stopPropagation()
}

// The whiteboard would ask in a dialog of its own, and take the background along.
export function isClearKey(event: KeyboardEvent): boolean {
  const isDelete = event.key === 'Delete' || event.key === 'Backspace'
  return isDelete && (event.ctrlKey || event.metaKey) && !isWriting(event)
}

// The whiteboard's own Escape ends what is being drawn or written, and leaves a selection as it is.
export function leaveSelection(event: KeyboardEvent, api: ExcalidrawImperativeAPI): void {
  if (event.key !== 'Escape' || isWriting(event)) return
  const now = api.getAppState()
  const isBusy =
    now.activeTool.type !== 'selection' ||
    [now.newElement, now.multiElement, now.editingTextElement, now.editingLinearElement].some(
      Boolean,
    ) ||
    [now.editingGroupId, now.croppingElementId, now.contextMenu].some(Boolean) ||
    [now.openMenu, now.openPopup, now.openDialog].some(Boolean)
  if (isBusy) return
  api.updateScene({
    appState: { selectedElementIds: {}, selectedGroupIds: {}, selectedLinearElement: null },
    captureUpdate: CaptureUpdateAction.NEVER,
  })
}

// The panel goes with the shape it is about, and the field for a link when it is set. Who deletes a shape
// there, or right after he has coloured it, would have the keyboard nowhere, and no key to take that back.
// It may come in the same moment.
export function keepKeyboard(focus: () => void): void {
  const focused = document.activeElement
  if (!focused?.closest('.App-menu__left, .excalidraw-hyperlinkContainer')) return
  const leave = () => {
    queueMicrotask(() => {
      if (!focused.isConnected && isFocusLost()) focus()
    })
  }
  focused.addEventListener('focusout', leave, { once: true })
}

function isWriting({ target }: { target: EventTarget | null }): boolean {
  return target instanceof Element && target.matches('input, textarea')
}

// The whiteboard knows libraries of shapes in files, which have no place here. True for one.
export function refuseShapeLibrary(event: DragEvent): boolean {
  const [file] = event.dataTransfer.files
  if (!file || fileExtensionOf(file.name) !== 'excalidrawlib') return false
  event.preventDefault()
  event.stopPropagation()
  useToastStore.getState().push(translateCached('excalidrawCanvas.libraryRemoved'), 'warn')
  return true
}

// Of several files it takes the first. Pictures come one by one, each a little beside the last.
export function dropEachPicture(event: DragEvent): void {
  const { clientX, clientY, dataTransfer, target } = event
  const pictures = [...dataTransfer.files]
  if (pictures.length < 2 || !pictures.every(({ type }) => type.startsWith('image/'))) return
  event.preventDefault()
  event.stopPropagation()
  for (const [index, picture] of pictures.entries()) {
    const one = new DataTransfer()
    one.items.add(picture)
    const [x, y] = [clientX + index * PICTURE_STEP_PX, clientY + index * PICTURE_STEP_PX]
    const init = { bubbles: true, cancelable: true, dataTransfer: one, clientX: x, clientY: y }
    target.dispatchEvent(new globalThis.DragEvent('drop', init))
  }
}

const PICTURE_STEP_PX = 40

// So it does with pasted ones, which then come as if they were dropped in the middle.
export function pasteEachPicture(event: ClipboardEvent, place: Element): void {
  const canvas = place.querySelector('canvas.interactive')
  const pictures = [...(event.clipboardData?.files ?? [])]
  if (!canvas || pictures.length < 2 || isWriting(event)) return
  if (!pictures.every(({ type }) => type.startsWith('image/'))) return
  event.preventDefault()
  event.stopPropagation()
  const dataTransfer = new DataTransfer()
  for (const picture of pictures) dataTransfer.items.add(picture)
  const init = { bubbles: true, cancelable: true, dataTransfer, ...middleOf(canvas) }
  canvas.dispatchEvent(new globalThis.DragEvent('drop', init))
}

// The whiteboard takes what is pasted only where it has last seen the pointer over its canvas. Whoever has
// come by the tree or a key may not have moved it since. Answers how to stop.
export function pasteWithoutPointer(place: Element): () => void {
  let isOver = false
  const follow = ({ target }: Event) => {
    isOver = target instanceof HTMLCanvasElement && place.contains(target)
  }
  const prepare = () => {
    if (isOver || !place.contains(document.activeElement)) return
    document.dispatchEvent(new PointerEvent('pointermove', middleOf(place)))
  }
  document.addEventListener('pointermove', follow, true)
  document.addEventListener('paste', prepare, true)
  return () => {
    document.removeEventListener('pointermove', follow, true)
    document.removeEventListener('paste', prepare, true)
  }
}

function middleOf(place: Element): { clientX: number; clientY: number } {
  const { x, y, width, height } = place.getBoundingClientRect()
  return { clientX: x + width / 2, clientY: y + height / 2 }
}

// Of a part of a web page the whiteboard would take the pictures alone, and those may not be
// loaded from here. So it gets the text.
export function pasteTextOfWebPage(event: ClipboardEvent): void {
  const { clipboardData: data, target } = event
  const text = data?.getData('text/plain') ?? ''
  if (!data || !target || !text.trim() || data.files.length > 0 || isWriting(event)) return
  if (!/<img\b[^>]*\ssrc=["']?http/i.test(data.getData('text/html'))) return
  event.preventDefault()
  event.stopPropagation()
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  target.dispatchEvent(
    new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData }),
  )
}

// The whiteboard places its menu as if the canvas began at the window's corner: beside the tree
// a part of it would be cut off.
export function keepMenuInside({ currentTarget: host }: MouseEvent<HTMLElement>): void {
  requestAnimationFrame(() => {
    const menu = host.querySelector('.context-menu')?.parentElement
    if (!menu) return
    const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = menu
    const fitted = (start: number, length: number, room: number) =>
      `${Math.max(0, Math.min(start, room - length - MENU_MARGIN_PX))}px`
    menu.style.left = fitted(offsetLeft, offsetWidth, host.clientWidth)
    menu.style.top = fitted(offsetTop, offsetHeight, host.clientHeight)
  })
}

const MENU_MARGIN_PX = 8

// So it does with what covers its canvas: a text that was found stayed under the list of the search,
// and a drawing was fitted into a part of the free place. It asks its container for them.
export function keepClearOfPanels(host: HTMLElement): void {
  const container = host.querySelector('.excalidraw-container')
  if (!container) return
  const find = (selector: string) => Element.prototype.querySelector.call(container, selector)
  container.querySelector = (selector: string) => {
    const found = find(selector)
    if (!found || !PANELS.has(selector)) return found
    const { x, y, width, height } = found.getBoundingClientRect()
    const corner = container.getBoundingClientRect()
    const place = new DOMRect(x - corner.x, y - corner.y, width, height)
    return Object.create(found, { getBoundingClientRect: { value: () => place } })
  }
}

const PANELS = new Set(['.sidebar', '.App-menu__left'])

// A hand that lies on the screen while a pen writes is no second finger: the stroke would end there.
export function keepPenAlone(host: HTMLElement): () => void {
  const fingers = new Map<number, EventTarget | null>()
  const hand = new Set<number>()
  let isPenDown = false
  const listen = (event: PointerEvent) => {
    const { pointerId, pointerType, target, type } = event
    const isOver = type === 'pointerup' || type === 'pointercancel'
    const isBegun = type === 'pointerdown'
    if (pointerType === 'pen' && (isBegun || isOver)) {
      isPenDown = isBegun && target instanceof Node && host.contains(target)
      if (!isPenDown) return
      for (const [id, place] of fingers) {
        hand.add(id)
        const end = { pointerId: id, pointerType: 'touch', bubbles: true }
        place?.dispatchEvent(new PointerEvent('pointercancel', end))
      }
    }
    if (pointerType !== 'touch' || !event.isTrusted) return
    if (isBegun && isPenDown) hand.add(pointerId)
    if (isBegun) fingers.set(pointerId, target)
    if (hand.has(pointerId)) event.stopImmediatePropagation()
    if (!isOver) return
    fingers.delete(pointerId)
    hand.delete(pointerId)
  }
  const names = ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const
  for (const name of names) window.addEventListener(name, listen, true)
  return () => {
    for (const name of names) window.removeEventListener(name, listen, true)
  }
}
