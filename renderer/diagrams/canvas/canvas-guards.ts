import type { ExcalidrawProps } from '@excalidraw/excalidraw/types'
import type { DragEvent, KeyboardEvent } from 'react'
import { fileExtensionOf } from '../../../shared/code/languages'
import { translateCached, useToastStore } from '../../ui'

// What the whiteboard brings along and the program has its own of, or doesn't want.

// Files go through the page's own menu.
export const CANVAS_OPTIONS: ExcalidrawProps['UIOptions'] = {
  canvasActions: {
    loadScene: false,
    export: false,
    saveToActiveFile: false,
    saveAsImage: false,
    toggleTheme: false,
  },
  // From here on the palette can stay open beside the drawing.
  dockedSidebarBreakpoint: 860,
}

// It would open the whiteboard's own help, with keys that don't hold here.
export function stopHelpKey(event: KeyboardEvent): void {
  const isWriting = event.target instanceof Element && event.target.matches('input, textarea')
  if (event.key === '?' && !isWriting) event.stopPropagation()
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
