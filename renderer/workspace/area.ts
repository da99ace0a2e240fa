/*
 * Joins the workspace to the app as soon as it is imported: it installs the editor workspace,
 * begins to answer exit requests and registers the area. Nothing is exported, so the import alone
 * has to do it all. What is registered is mostly functions and components for the shell to use
 * later; listen starts the subscriptions and returns what ends them.
 */
import { FileText } from 'lucide-react'
import { useItemsStore, usePageActionsStore } from '../items'
import { registerArea } from '../shell'
import { on } from '../ui'
import { useEditorStore } from './editor-store'
import { useItemLockStore } from './item-lock-store'
import { writeHeldKeys } from './keyboard/dialog-keys'
import { captureLocation } from './nav-history'
import { followNavigation } from './open/open-from-outside'
import { followCompositions, syncOpenTabsSoon } from './open-tabs-sync'
import { pageCommands } from './page-commands'
import { answerExitRequests } from './save/exit-flush'
import { installEditorWorkspace } from './save/install'
import { useSidebarSurfaceMode } from './surface'
import { tabHotkeys } from './tab-hotkeys'
import { DeleteQuestion } from './ui/delete-question'
import { NoteEditorWorkspace } from './ui/note-editor-workspace'
import { TitlebarTabStrip } from './ui/tabs/titlebar-tab-strip'

installEditorWorkspace()
// Also when a fault has taken everything off the window: it is asked before it loads anew.
answerExitRequests()

registerArea({
  id: 'workspace',
  view: NoteEditorWorkspace,
  strip: TitlebarTabStrip,
  rail: {
    label: 'viewRail.documents',
    tip: 'viewRail.documentsTip',
    icon: FileText,
    // A hook, so it may be called only while a component renders.
    useIsActive: () => useSidebarSurfaceMode() === 'documents',
    open() {
      // The editor comes back first, so that the captured location is the one with it restored.
      useEditorStore.getState().restoreEditor()
      captureLocation()
    },
  },
  overlays: [DeleteQuestion],
  closeOverlays: () => usePageActionsStore.getState().clearDelete(),
  hotkeys: tabHotkeys,
  palette: pageCommands,
  beforeExit: writeHeldKeys,
  listen() {
    const stops = [
      followNavigation(),
      followCompositions(),
      useItemsStore.subscribe(({ listVersion }, before) => {
        // The store reports its other changes here too; only a new listVersion calls for a sync.
        if (listVersion !== before.listVersion) syncOpenTabsSoon()
      }),
      on('storage:locked', useItemLockStore.getState().resetAll),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  },
})
