import { useState } from 'react'
import { createOperations } from '../../../items'
import { useEditorStore } from '../../editor-store'
import { getActiveTabViewMode, resolveWorkspaceNewTabKind } from './new-tab-kind'

// After this time a creation that never ended no longer holds up the next one.
const GUARD_MS = 15_000

// What a double-click beside the tabs does: a new item of the active tab's kind. `flush`
// writes the live editors into their tabs; when it throws, nothing is created.
export function useWorkspaceDoubleClickNewEditorTab(flush?: () => void): () => Promise<void> {
  const [guard] = useState(() => ({ isCreating: false }))
  return async () => {
    if (guard.isCreating) return
    guard.isCreating = true
    const timer = setTimeout(() => {
      guard.isCreating = false
    }, GUARD_MS)
    try {
      flush?.()
      await createLikeActiveTab()
    } finally {
      clearTimeout(timer)
      guard.isCreating = false
    }
  }
}

function createLikeActiveTab(): Promise<unknown> {
  const { activeTabId, tabs } = useEditorStore.getState()
  const kind = resolveWorkspaceNewTabKind(getActiveTabViewMode(tabs, activeTabId))
  const options = { skipFlush: true, silent: true }
  if (kind === 'diagram') return createOperations.requestCreate('diagram', options)
  return createOperations.requestCreate('note', {
    ...options,
    ...(kind === 'code' && { bodyFormat: 'text' }),
  })
}
