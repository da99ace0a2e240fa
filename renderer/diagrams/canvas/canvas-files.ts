/*
 * Moves whole drawings out of the whiteboard, as SVG, PNG, a scene file or a picture on the
 * clipboard, and in from a scene file that takes the place of what is drawn. The files themselves
 * are handled behind `invoke`; here a scene is only turned into what is sent, or checked and put
 * on the canvas. Replacing a drawing and clearing it keep one order: ask, store the tab, then
 * change the scene as a step that can be undone. Errors pass through to the caller, and
 * `tellFailure` turns one into a message.
 */
import { CaptureUpdateAction, newElementWith, serializeAsJSON } from '@excalidraw/excalidraw'
import type { AppState, ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import {
  EXCALIDRAW_FILE_EXTENSION,
  excalidrawBodyFromSceneJson,
  parseDiagramItemBody,
} from '../../../shared/pages/diagram-body'
import { itemById, useItemsStore } from '../../items'
import { confirmAction, workspacePorts } from '../../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../../ui'
import { restoredShapes } from './scene'
import { drawPng, drawSvg } from './scene-images'

type Api = ExcalidrawImperativeAPI

const toast = useToastStore.getState().push

export async function exportSvg(api: Api, itemId: string): Promise<void> {
  const svg = await drawSvg(api.getSceneElements(), api.getFiles())
  const name = fileName(itemId, 'svg')
  tellPath(await invoke('diagram:export-svg', { svg, name }))
}

export async function exportPng(api: Api, itemId: string): Promise<void> {
  const png = await drawPng(api.getSceneElements(), api.getFiles())
  tellPath(await invoke('diagram:export-png', { png, name: fileName(itemId, 'png') }))
}

export async function copyPng(api: Api): Promise<void> {
  // The browser allows it for a moment after the click, so it gets the picture as a promise.
  const picture = drawPng(api.getSceneElements(), api.getFiles()).then(
    png => new Blob([png as BlobPart], { type: 'image/png' }),
  )
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
  toast(t('diagram.copiedToClipboard'), 'info')
}

export async function exportScene(api: Api, itemId: string): Promise<void> {
  const elements = api.getSceneElementsIncludingDeleted()
  const json = serializeAsJSON(elements, api.getAppState(), api.getFiles(), 'local')
  const name = fileName(itemId, EXCALIDRAW_FILE_EXTENSION)
  // The answer isn't used, so unlike the two picture exports this one tells no path.
  await invoke('diagram:export-excalidraw', { json, name })
}

export async function importScene(api: Api, itemId: string): Promise<void> {
  const file = await invoke('diagram:import-excalidraw')
  // Without a file nothing changes and nothing is said.
  if (file) await showScene(api, itemId, file.json)
}

// Puts the scene of a file in the place of the one that is there. Undoing brings that back, and
// it was stored before, for the time when there is no undoing any more.
export async function showScene(api: Api, itemId: string, json: string): Promise<void> {
  const body = excalidrawBodyFromSceneJson(json)
  // Text that gives no body and a body of another kind end in the same message, before the canvas
  // is touched.
  const scene = body === null ? null : parseDiagramItemBody(body)
  if (scene?.kind !== 'excalidraw') {
    toast(t('excalidrawCanvas.notExcalidrawFile'), 'error')
    return
  }
  // Deleted shapes don't count here: a canvas that holds nothing else is replaced without a
  // question.
  if (api.getSceneElements().length > 0) {
    const isWanted = await confirmAction({
      title: t('excalidrawCanvas.replaceTitle'),
      message: t('excalidrawCanvas.replaceMessage'),
      confirmLabel: t('excalidrawCanvas.replaceConfirm'),
    })
    if (isWanted !== true) return
    // Waited for, so that a failed save throws here and the old drawing stays on the canvas.
    await workspacePorts.saveTab(itemId)
  }
  const { elements, appState, files } = scene.payload
  const restored = restoredShapes(elements)
  // Pictures in the scene refer to these by id, so they are handed over before the shapes.
  api.addFiles(Object.values(files) as Parameters<Api['addFiles']>[0])
  api.updateScene({
    elements: restored,
    // Of the view only what is stored: see `stripExcalidrawAppStateForStorage`.
    appState: appState as Pick<AppState, 'viewBackgroundColor'>,
    captureUpdate: CaptureUpdateAction.IMMEDIATELY,
  })
  // A small scene is not enlarged beyond its real size.
  api.scrollToContent(restored, { fitToContent: true, maxZoom: 1, animate: false })
  toast(t('excalidrawCanvas.sceneLoaded'), 'info')
}

export async function clearCanvas(api: Api, itemId: string): Promise<void> {
  const isWanted = await confirmAction({
    title: t('docActions.clearCanvasTitle'),
    message: t('docActions.clearCanvasMessage'),
    confirmLabel: t('docActions.clearCanvasConfirm'),
    destructive: true,
  })
  if (isWanted !== true) return
  // The history keeps what was stored.
  await workspacePorts.saveTab(itemId)
  // Shapes are marked as deleted in copies, not dropped from the list, so that undoing can bring
  // them back. No `appState` is given, so the background stays.
  api.updateScene({
    elements: api
      .getSceneElementsIncludingDeleted()
      .map(element => newElementWith(element, { isDeleted: true })),
    captureUpdate: CaptureUpdateAction.IMMEDIATELY,
  })
}

// For commands that nobody waits for.
export function tellFailure(error: unknown): void {
  console.error('[diagram]', error)
  toast(localizeIpcError(error, t('excalidrawCanvas.commandFailed')), 'error')
}

function tellPath({ filePath }: { filePath?: string }): void {
  if (filePath) toast(t('diagram.exported', { path: filePath }), 'info')
}

function fileName(itemId: string, extension: string): string {
  const title = itemById(useItemsStore.getState().items, itemId)?.title
  // A missing or empty title gives the translated fallback. "Plan: A/B" with "svg" becomes "Plan-
  // A-B.svg". A title of blanks alone gets past the fallback and is empty only after trimming,
  // which is why the next line has a name of its own.
  const name = (title || t('workspacePane.diagramFallback')).replace(/[\\/:*?"<>|]/g, '-').trim()
  return `${name || 'diagram'}.${extension}`
}
