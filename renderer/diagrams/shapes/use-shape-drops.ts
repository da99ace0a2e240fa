import { useEffect, useRef } from 'react'
import { SHAPE_LIBRARY_MIME } from './place-shape'

// Tells which shape dragged out of this palette has come to lie on a canvas. Answers what is to be
// told of the start of a drag.
export function useShapeDrops(onPlaced: (shapeId: string) => void): (shapeId: string) => void {
  const dragged = useRef<string>(null)
  const latest = useRef(onPlaced)
  useEffect(() => {
    latest.current = onPlaced
  })

  useEffect(() => {
    const refuse = (event: DragEvent) => {
      if (!isShape(event) || !isOnControls(event.target)) return
      event.preventDefault()
      event.stopPropagation()
      dragged.current = null
    }
    const count = (event: DragEvent) => {
      const shapeId = dragged.current
      dragged.current = null
      const canvas = canvasAround(event.target)
      if (!shapeId || !isShape(event) || !canvas) return
      // The next key is for the shape, not for its button.
      canvas.focus()
      latest.current(shapeId)
    }
    const forget = () => {
      dragged.current = null
    }
    document.addEventListener('drop', refuse, true)
    document.addEventListener('drop', count)
    document.addEventListener('dragend', forget)
    return () => {
      document.removeEventListener('drop', refuse, true)
      document.removeEventListener('drop', count)
      document.removeEventListener('dragend', forget)
    }
  }, [])

  return shapeId => {
    dragged.current = shapeId
  }
}

// The whiteboard's tools lie over the canvas, which would place the shape below them.
const CONTROLS = '.layer-ui__wrapper, .App-top-bar, .App-bottom-bar, .sidebar'

function isOnControls(target: EventTarget | null): boolean {
  const canvas = canvasAround(target)
  const controls = target instanceof Element ? target.closest(CONTROLS) : null
  return canvas !== null && controls !== null && canvas.contains(controls)
}

function canvasAround(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('.excalidraw') : null
}

function isShape({ dataTransfer }: DragEvent): boolean {
  return dataTransfer?.types.includes(SHAPE_LIBRARY_MIME) ?? false
}
