import type { DragEvent } from 'react'
import { fileExtensionOf } from '../../../shared/code/languages'
import { translateCached, useToastStore } from '../../ui'
import { isWriting } from './canvas-keys'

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
