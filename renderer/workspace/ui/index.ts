/*
 * Sets up the editor as soon as it is imported, and gives the rest of the program its parts:
 * editors, the home view, toolbar, tabs and version rules.
 */
import { registerArea } from '../../shell'
import { installEditorWorkspace } from '../save/install'

// Before the first frame: from here on pages open in tabs, and the rail leads to them.
installEditorWorkspace()
// Imports and re-exports are evaluated before the body of a module, so those below are loaded by
// the time both calls run.
registerArea({ id: 'editor' })

export { TextEditor } from '../../text-editor'
export { VersionCreateDialog } from '../../versions'
export * from '../../versions/version-checkout'
export * from '../../versions/version-rules'
export { EditorHome } from './editor-home'
export type { EditorStats } from './editor-stats'
export { EditorToolbar, ToolbarButton, ToolbarRule } from './editor-toolbar'
export {
  type ItemEditor,
  type ItemEditorHandle,
  type ItemEditorProps,
  registerItemEditor,
} from './item-editors'
export { NoteEditorWorkspace } from './note-editor-workspace'
export { PageHeaderBlock } from './page-header'
export { TitlebarTabStrip } from './tabs/titlebar-tab-strip'
export { useCompactMode } from './use-compact-mode'
export { useNoteSpellcheck } from './use-note-spellcheck'
export { WorkspaceSplitter } from './workspace-splitter'
