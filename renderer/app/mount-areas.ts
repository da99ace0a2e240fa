/*
 * Works by being imported: it fills the shared areas object, whose readers check for an entry
 * before using it, and registers the page editor and a wait before exit.
 */
import { DragOverlay } from '../dnd'
import { picturesArrived, RichPage, toggleOutline } from '../page-editor'
import { ProjectDialogs } from '../projects'
import { Sidebar, SidebarOverlays } from '../sidebar'
import {
  awaitBeforeExit,
  EditorHome,
  NoteEditorWorkspace,
  registerItemEditor,
  TitlebarTabStrip,
  useEditorStore,
} from '../workspace'
import { areas } from './areas'

// Puts the areas into their places in the window. Loaded once, before the first frame.

registerItemEditor({ kind: 'rich', component: RichPage })
awaitBeforeExit(picturesArrived)

areas.Sidebar = Sidebar
areas.ProjectDialogs = ProjectDialogs
areas.overlays = [SidebarOverlays, DragOverlay]
areas.Editor = NoteEditorWorkspace
areas.EditorHome = EditorHome
areas.TabStrip = TitlebarTabStrip
// The focused pane is read at each call, so the outline follows the focus.
areas.toggleOutline = () => toggleOutline(useEditorStore.getState().focusedPane)
