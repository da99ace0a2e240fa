/*
 * Turns a stored payload into SVG text or PNG bytes: restored as for the canvas, then without its
 * deleted elements.
 */
import { getNonDeletedElements } from '@excalidraw/excalidraw'
import type { ExcalidrawScenePayload } from '../../../shared/pages/diagram-body'
import { canvasScene } from './scene'
import { drawPng, drawSvg } from './scene-images'

export function drawStoredSvg(payload: ExcalidrawScenePayload): Promise<string> {
  // The view can be empty, since only elements and files are used.
  const { elements, files } = canvasScene(payload, {})
  return drawSvg(getNonDeletedElements(elements), files)
}

export function drawStoredPng(payload: ExcalidrawScenePayload): Promise<Uint8Array> {
  const { elements, files } = canvasScene(payload, {})
  return drawPng(getNonDeletedElements(elements), files)
}
