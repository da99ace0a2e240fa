import { flushSync } from 'react-dom'
import type { Item } from '../../../shared/records'
import { type CreatedItemOptions, useAppStore } from '../../shell'
import { flushLiveEditorToActiveTab, useEditorStore } from '../editor-store'
import { noteSurfaceBeforeRaise } from './open-series'

// Throws when the live editor can't be read, before anything has changed. Unless the
// editor is expanded, the caller opens the item next, with `skipPrepare`.
export function prepareCreatedItemEditor(
  item: Item,
  projectId: string,
  { behind, silent, switchScope }: CreatedItemOptions = {},
): void {
  if (item.type === 'task') return
  if (behind) {
    const { addTabInBackground, editorMinimized, setActiveTab } = useEditorStore.getState()
    addTabInBackground(item)
    // The first page that shows when the user comes back from the board.
    if (editorMinimized) setActiveTab(item.id)
    return
  }
  flushLiveEditorToActiveTab()
  const editor = useEditorStore.getState()
  if (!editor.workspaceOpen) noteSurfaceBeforeRaise()
  flushSync(() => {
    if (item.type === 'diagram') editor.addDiagramTab(item)
    // Whole at once: each moment without an editor swallows what is already being typed.
    else editor.addNoteTab(item)
    const { setActiveScope, setCurrentProjectId } = useAppStore.getState()
    if (switchScope) setActiveScope({ kind: 'project', projectId })
    else if (!silent) setCurrentProjectId(projectId)
  })
}
