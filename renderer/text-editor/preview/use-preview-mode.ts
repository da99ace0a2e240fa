import { useEffect, useLayoutEffect } from 'react'
import { useEditorStore } from '../../workspace'
import {
  type CodePreviewMode,
  resolveCodePreviewMode,
  useCodePreviewStore,
} from '../chrome/preview-mode'
import type { CodePreviewKind } from '../editor/capabilities'
import { isModFindKeyDown } from '../editor/search-panel'
import { getCodeViewState, saveCodeViewState } from '../page/code-view-state'

// Each text page keeps its own way of being shown. The store holds that of the focused one.
useCodePreviewStore.subscribe(({ owner, mode }) => {
  if (!owner?.kind) return
  saveCodeViewState(owner.itemId, { previewMode: mode, previewModeKind: owner.kind })
})

export function usePreviewMode(
  itemId: string,
  kind: CodePreviewKind | null,
  overCap: boolean,
): CodePreviewMode {
  const isFocused = useEditorStore(({ activeTabId }) => activeTabId === itemId)
  const owner = useCodePreviewStore(state => state.owner)
  const mode = useCodePreviewStore(state => state.mode)
  const isOwner = owner?.itemId === itemId && owner.kind === kind
  // Before the page is painted: it would show in the way of the last one for a moment.
  useLayoutEffect(() => {
    if (!isFocused || isOwner) return
    const { consumePendingMode, handOver } = useCodePreviewStore.getState()
    const pending = consumePendingMode()
    const next = resolveCodePreviewMode({ kind, overCap, pending, saved: savedMode(itemId, kind) })
    handOver({ itemId, kind }, next)
  }, [itemId, kind, overCap, isFocused, isOwner])
  useEffect(() => {
    if (isFocused && isOwner && overCap) useCodePreviewStore.getState().setMode('source')
  }, [isFocused, isOwner, overCap])

  if (!kind) return 'source'
  return isFocused && isOwner ? mode : (savedMode(itemId, kind) ?? 'source')
}

// A page that became another kind of text begins anew.
function savedMode(itemId: string, kind: CodePreviewKind | null): CodePreviewMode | undefined {
  const saved = getCodeViewState(itemId)
  return saved?.previewModeKind === kind ? saved?.previewMode : undefined
}

// While no editor is in view that would take the key.
export function useCodePreviewFindHotkey(isActive: boolean, onFind: () => void): void {
  useEffect(() => {
    if (!isActive) return
    const onKey = (event: KeyboardEvent) => {
      if (!isModFindKeyDown(event) || event.defaultPrevented || isEditable(event.target)) return
      event.preventDefault()
      onFind()
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [isActive, onFind])
}

function isEditable(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.isContentEditable || target.matches('input, textarea, select'))
  )
}
