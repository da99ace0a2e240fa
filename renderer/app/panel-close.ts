import { useEffect } from 'react'
import { useAppStore } from '../shell'
import { useEditorStore } from '../workspace'
import { useShellStore } from './shell-store'
import { refreshRecent, refreshSoon } from './workspace-refresh'

// What was changed in a panel or a dialog shows everywhere once it is closed.

export interface PanelSnapshot {
  itemPanelOpen: boolean
  itemPanelFullscreen: boolean
  tabCount: number
  workspaceOpen: boolean
  searchOpen: boolean
  settingsOpen: boolean
  isCreatingProject: boolean
  isEditingProject: boolean
}

export function shouldRefreshAfterPanelClose(prev: PanelSnapshot, next: PanelSnapshot): boolean {
  const { tabCount: tabsBefore, ...before } = prev
  const flags = Object.keys(before) as (keyof typeof before)[]
  return next.tabCount < tabsBefore || flags.some(flag => prev[flag] && !next[flag])
}

export function useRefreshAfterPanelClose(): void {
  useEffect(() => {
    let shown = panelSnapshot()
    let { recentSettings } = useAppStore.getState()
    const compare = () => {
      const next = panelSnapshot()
      const isClosed = shouldRefreshAfterPanelClose(shown, next)
      shown = next
      if (isClosed) refreshSoon()

      const before = recentSettings
      recentSettings = useAppStore.getState().recentSettings
      if (recentSettings !== before) void refreshRecent()
    }
    const stops = [useAppStore, useEditorStore, useShellStore].map(store =>
      store.subscribe(compare),
    )
    return () => {
      for (const stop of stops) stop()
    }
  }, [])
}

function panelSnapshot(): PanelSnapshot {
  const { itemPanelOpen, itemPanelFullscreen, searchOpen, settingsOpen } = useAppStore.getState()
  const { tabs, workspaceOpen } = useEditorStore.getState()
  const { isCreatingProject, editedProject } = useShellStore.getState()
  return {
    itemPanelOpen,
    itemPanelFullscreen,
    tabCount: tabs.length,
    workspaceOpen,
    searchOpen,
    settingsOpen,
    isCreatingProject,
    isEditingProject: editedProject !== null,
  }
}
