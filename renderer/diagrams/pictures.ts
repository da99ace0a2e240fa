import { type ExcalidrawScenePayload, parseDiagramItemBody } from '../../shared/pages/diagram-body'
import { translateCached, userError } from '../ui'

// A stored diagram as a picture for others. The whiteboard weighs megabytes: it comes with the
// first one.

export async function renderDiagramExportSvg(body: string): Promise<string> {
  const scene = sceneOf(body)
  const { drawStoredSvg } = await import('./canvas/stored-picture')
  return drawStoredSvg(scene)
}

export async function renderDiagramExportPng(body: string): Promise<Uint8Array> {
  const scene = sceneOf(body)
  const { drawStoredPng } = await import('./canvas/stored-picture')
  return drawStoredPng(scene)
}

function sceneOf(body: string): ExcalidrawScenePayload {
  const diagram = parseDiagramItemBody(body)
  if (diagram.kind === 'excalidraw') return diagram.payload
  throw userError(translateCached('diagram.legacyScene'))
}
