import type { Invoke } from '../../shell'
import { type AnchorRect, localizeIpcError, translateCached, useToastStore } from '../../ui'
import { useExtractStore } from './extract-store'

const store = useExtractStore.getState

// Looks into an attached file beside what was pressed. `fallbackError` is told when the failure
// has no words of its own.
export async function openFindInFile(
  invoke: Invoke,
  fileId: string,
  fileName: string,
  anchor: AnchorRect,
  fallbackError: string,
): Promise<void> {
  const { phase, fileId: openId, fileName: openName } = store()
  if (phase !== 'closed') {
    if (openId === fileId) {
      store().setAnchor(anchor)
      return
    }
    if (phase === 'scanning' || phase === 'scanned') {
      store().openConflict(anchor, openName, { fileId, fileName })
      return
    }
  }
  await openSession(invoke, { fileId, fileName }, anchor, fallbackError)
}

// The user gives up the running search for the file that he asked for.
export async function replaceSession(invoke: Invoke): Promise<void> {
  const { conflict } = store()
  if (!conflict) return
  const fallbackError = translateCached('extract.openFailed')
  await openSession(invoke, conflict.pending, conflict.anchor, fallbackError)
}

async function openSession(
  invoke: Invoke,
  { fileId, fileName }: { fileId: string; fileName: string },
  anchor: AnchorRect,
  fallbackError: string,
): Promise<void> {
  try {
    const { sessionId: former } = store()
    if (former) {
      await invoke('extract:close', { sessionId: former })
      store().reset()
    }
    const { sessionId } = await invoke('extract:open', { fileId })
    store().open(sessionId, fileId, fileName, anchor)
  } catch (error) {
    useToastStore.getState().push(localizeIpcError(error, fallbackError), 'error')
  }
}

// A question over a running search closes alone.
export function closeFindInFile(invoke: Invoke): void {
  const { conflict, sessionId, reset, dismissConflict } = store()
  if (conflict) {
    dismissConflict()
    return
  }
  // A session that is gone needs no closing.
  if (sessionId) invoke('extract:close', { sessionId }).catch(() => {})
  reset()
}
