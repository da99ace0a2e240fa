import type { PayloadOf } from '../../shared/channels/channel'
import type { fileChannels } from '../../shared/channels/files'
import { flushPendingEditorSaves } from '../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'

type DragOutRequest = PayloadOf<(typeof fileChannels)['files:drag-out']>

// For a press with Ctrl on what stands for a page or a file: the mouse can take it out of
// the window now. The bridge adds the file to the browser's own drag, which it has to have
// before that begins. So the press already asks, and a refusal waits for a drag.
export function offerDragOut(element: HTMLElement, request: DragOutRequest): void {
  // What was typed last shall be in the file.
  flushPendingEditorSaves().catch(() => {})
  void runDragOut(request, nextDragOf(element))
}

async function runDragOut(request: DragOutRequest, hasBegun: Promise<boolean>): Promise<void> {
  const refusal = await refusalOf(request)
  if (refusal && (await hasBegun)) useToastStore.getState().push(refusal, 'error')
}

async function refusalOf(request: DragOutRequest): Promise<string | null> {
  try {
    const result = await invoke('files:drag-out', request)
    if (result.ok || result.reason === 'hidden') return null
    return result.reason === 'error' ? result.message : t('dragOut.badName')
  } catch (error) {
    return localizeIpcError(error, t('dragOut.failed'))
  }
}

// Makes the element draggable until the button goes up.
function nextDragOf(element: HTMLElement): Promise<boolean> {
  const watching = new AbortController()
  const { signal } = watching
  const end = () => {
    watching.abort()
    element.draggable = false
  }
  element.draggable = true
  return new Promise(resolve => {
    element.addEventListener(
      'dragstart',
      event => {
        // The file did not come in time, or not at all.
        if (!event.dataTransfer?.types.includes('Files')) event.preventDefault()
        resolve(true)
      },
      { signal },
    )
    element.addEventListener('dragend', end, { signal })
    const release = () => {
      end()
      resolve(false)
    }
    window.addEventListener('pointerup', release, { signal })
  })
}
