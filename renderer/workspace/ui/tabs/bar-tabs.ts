import { useRef } from 'react'
import { type EditorStore, useEditorStore } from '../../editor-store'
import type { WorkspaceTab } from '../../tab-record'

const FIELDS = [
  'itemId',
  'projectId',
  'title',
  'viewMode',
  'pinned',
] as const satisfies (keyof WorkspaceTab)[]

// As much of a tab as its bar shows.
export type BarTab = Pick<WorkspaceTab, (typeof FIELDS)[number]>

// The same list until a change shows in the bar: a tab's text changes with every key press.
export function useBarTabs(
  select: (state: EditorStore) => readonly WorkspaceTab[],
): readonly BarTab[] {
  const last = useRef<readonly BarTab[]>([])
  return useEditorStore(state => {
    const tabs = select(state)
    const isSame =
      tabs.length === last.current.length &&
      tabs.every((tab, place) => FIELDS.every(field => tab[field] === last.current[place]?.[field]))
    if (!isSame) last.current = tabs.map(barTab)
    return last.current
  })
}

function barTab(tab: WorkspaceTab): BarTab {
  const { itemId, projectId, title, viewMode, pinned } = tab
  return {
    itemId,
    title,
    viewMode,
    ...(projectId !== undefined && { projectId }),
    ...(pinned !== undefined && { pinned }),
  }
}
