import { parseDiagramItemBody } from '../../../shared/pages/diagram-body'
import { useEditorStore } from '../editor-store'
import { tabOf } from '../state'
import type { WorkspaceTab } from '../tab-record'
import type { ItemEditorHandle } from './item-editors'

// What comes out of a live editor, on its way into the tab.

export interface LiveEditor {
  handle: ItemEditorHandle
  take(body: string): void
}

// Throws when the editor can't be read.
export function flushEditor({ handle, take }: LiveEditor): void {
  const tab = tabOf(useEditorStore.getState(), handle.itemId)
  // Writing out a text that nobody has touched takes time for nothing.
  if (!tab?.dirty) return
  const body = handle.readBody()
  if (body !== tab.body && !isFailedRead(body, tab)) take(body)
}

// A page with code blocks that suddenly reads as empty was not emptied by the user.
function isFailedRead(body: string, tab: WorkspaceTab): boolean {
  return tab.viewMode === 'rich' && body.trim() === '' && tab.body.includes('note-code-block')
}

// A canvas that still showed the scene from before, or one over a body that is no scene, must
// not overwrite what is there. What the canvas itself wrote last is known to be one: reading a
// large drawing after every stroke would be felt.
export function acceptsDiagramEmission(
  tab: WorkspaceTab | undefined,
  epochAtMount: number,
  knownScene: string | null = null,
): boolean {
  if (tab?.diagramBodyEpoch !== epochAtMount) return false
  return tab.body === knownScene || parseDiagramItemBody(tab.body).kind === 'excalidraw'
}
