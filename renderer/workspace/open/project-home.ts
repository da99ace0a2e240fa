import { isValidLastItem, pickLastItem, useLastUsedStore } from '../../projects'
import { useAppStore } from '../../shell'
import { invoke } from '../../ui'
import { useEditorStore } from '../editor-store'
import { awaitPage } from '../keyboard/awaited-page'
import { runWithoutCapture } from '../nav-history'
import { openLoadedItemEditor } from './open-item'

let navSeq = 0

// Makes the project the current one. In the editor, the item that the project last showed
// opens again. Of two that follow each other quickly, the later one holds.
export async function navigateToProjectHome(projectId: string): Promise<void> {
  navSeq += 1
  const own = navSeq
  const { setCurrentProjectId, setCurrentView } = useAppStore.getState()
  if (useEditorStore.getState().editorMinimized) {
    setCurrentProjectId(projectId)
    return
  }
  // One entry in the history, made by what opens below.
  runWithoutCapture(() => setCurrentProjectId(projectId))
  const lastId = pickLastItem(useLastUsedStore.getState(), projectId)
  const page = lastId ? awaitPage(lastId) : null
  // The project's space waits for the page: the tab that it would show first isn't what was asked
  // for.
  useEditorStore.getState().setEditorOpening(true)
  try {
    const item = lastId ? await invoke('items:get', { id: lastId }) : null
    if (own !== navSeq || page?.isLeft()) return
    if (item && isValidLastItem(item, projectId)) openLoadedItemEditor(item)
    else setCurrentView('board')
  } finally {
    if (own === navSeq) useEditorStore.getState().setEditorOpening(false)
    page?.end()
  }
}
