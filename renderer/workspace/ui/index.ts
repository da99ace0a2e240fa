import { registerArea } from '../../chrome'
import { installEditorWorkspace } from '../save/install'

// Before the first frame: from here on pages open in tabs, and the rail leads to them.
installEditorWorkspace()
registerArea({ id: 'editor' })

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
export { TitlebarTabStrip } from './tabs'
export { TextEditor } from './text-editor'
export { useCompactMode } from './use-compact-mode'
export { useNoteSpellcheck } from './use-note-spellcheck'
export * from './version-checkout'
export * from './version-rules'
export { VersionCreateDialog } from './version-save-dialog'
export { WorkspaceSplitter } from './workspace-splitter'
