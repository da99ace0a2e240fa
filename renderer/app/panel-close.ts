/*
 * Watches three stores and asks for a refresh when something open has shut. Each store change
 * takes a new snapshot, compares it with the last one and replaces it.
 */
import { useEffect } from 'react'
import { useProjectDialogs } from '../projects'
import { refreshSoon, useAppStore } from '../shell'
import { useEditorStore } from '../workspace'

// What was changed in a panel or a dialog shows everywhere once it is closed.

export interface PanelSnapshot {
  isItemAtSide: boolean
  itemPanelFullscreen: boolean
  tabCount: number
  workspaceOpen: boolean
  searchOpen: boolean
  settingsOpen: boolean
  isCreatingProject: boolean
  isEditingProject: boolean
}

function shouldRefreshAfterPanelClose(prev: PanelSnapshot, next: PanelSnapshot): boolean {
  const { tabCount: tabsBefore, ...before } = prev
  // The flags come from the snapshot's own keys, so a boolean field added there is checked too.
  // The tab count is a number and is compared apart: 3 to 2 counts as closing, 2 to 3 doesn't.
  const flags = Object.keys(before) as (keyof typeof before)[]
  return next.tabCount < tabsBefore || flags.some(flag => prev[flag] && !next[flag])
}

export function useRefreshAfterPanelClose(): void {
  useEffect(() => {
    let shown = panelSnapshot()
    const compare = () => {
      const next = panelSnapshot()
      const isClosed = shouldRefreshAfterPanelClose(shown, next)
      // Replaced before refreshSoon, so that one closing isn't counted twice.
      shown = next
      if (isClosed) refreshSoon()
    }
    const stops = [useAppStore, useEditorStore, useProjectDialogs].map(store =>
      store.subscribe(compare),
    )
    return () => {
      for (const stop of stops) stop()
    }
  }, [])
}

/**
 * Going from one selected item straight to another leaves isItemAtSide true and causes no refresh.
 */
function panelSnapshot(): PanelSnapshot {
  const { selectedItemId, itemPanelFullscreen, searchOpen, settingsOpen } = useAppStore.getState()
  const { tabs, workspaceOpen } = useEditorStore.getState()
  const { isCreating, edited } = useProjectDialogs.getState()
  return {
    isItemAtSide: selectedItemId !== null,
    itemPanelFullscreen,
    tabCount: tabs.length,
    workspaceOpen,
    searchOpen,
    settingsOpen,
    isCreatingProject: isCreating,
    isEditingProject: edited !== null,
  }
}
