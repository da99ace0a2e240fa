import { connectWorkspacePorts } from '../../shell'
import { prepareCreatedItemEditor } from '../open/created-item'
import { openDiagramEditor, openNoteEditor, prepareEditorOpen } from '../open/open-item'
import { installSessionTabsWriter } from '../session/session-writer'
import { startAutosave } from './autosave'
import { requestCloseTab } from './close-tabs'
import { flushAndSaveAll } from './save-all'
import { flushPanesOrRefuse, saveTab } from './tab-save'

// Puts the editor workspace to work: from now on items open in tabs, and tabs are saved.
// To be called once, before the first render of a window that shows the editor. Answers
// how to stop.
export function installEditorWorkspace(): () => void {
  connectWorkspacePorts({
    openNoteEditor,
    openDiagramEditor,
    prepareEditorOpen,
    prepareCreatedItemEditor,
    flushAllPanes: flushPanesOrRefuse,
    saveTab,
    flushAndSaveAll,
    requestCloseTab,
  })
  const stops = [startAutosave(), installSessionTabsWriter()]
  return () => {
    for (const stop of stops) stop()
  }
}
