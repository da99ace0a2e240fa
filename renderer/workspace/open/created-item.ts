import { flushSync } from 'react-dom'
import { type Item, isTextPage } from '../../../shared/records'
import { useAppStore } from '../../stores'
import { flushLiveEditorToActiveTab, useEditorStore } from '../editor-store'
import type { CreatedItemOptions } from '../ports'
import { noteSurfaceBeforeRaise } from './open-series'

// Throws when the live editor can't be read, before anything has changed. Unless the
// editor is expanded, the caller opens the item next, with `skipPrepare`.
export function prepareCreatedItemEditor(
  item: Item,
  projectId: string,
  { silent, switchScope }: CreatedItemOptions = {},
): void {
  const { id, title, type } = item
  if (type === 'task') return
  flushLiveEditorToActiveTab()
  const editor = useEditorStore.getState()
  if (!editor.workspaceOpen) noteSurfaceBeforeRaise()
  flushSync(() => {
    if (type === 'diagram') editor.addDiagramTab(item)
    else if (editor.workspaceOpen) editor.addNoteTab(item)
    else {
      const bodyFormat = isTextPage(item) ? 'text' : undefined
      editor.openPlaceholderTab({ id, title, type, ...(bodyFormat && { bodyFormat }) })
    }
    const { setActiveScope, setCurrentProjectId } = useAppStore.getState()
    if (switchScope) setActiveScope({ kind: 'project', projectId })
    else if (!silent) setCurrentProjectId(projectId)
  })
}
