export {
  DEFAULT_SPELLCHECK_LANGUAGES,
  normalizeSpellcheckLanguages,
  resolveEditorSpellcheckSettings,
  SPELLCHECK_LANGUAGES,
  spellcheckLanguageLabel,
} from '../../../shared/channels/spellcheck'
export type { PasteAdapter } from './clipboard'
export { EditorContextMenuHost } from './host'
export type { ContextMenuPoint, ContextMenuTarget } from './model'
export {
  type ArmedContextSnapshot,
  armContextSnapshot,
  type ContextMenuSnapshot,
  type ContextMenuSurface,
  isSecondaryPointerGesture,
  type PlainCaretTools,
  type PlainSelectionTools,
  type RichContextHit,
  registerContextMenuSurface,
  type SnapshotSelection,
  type SurfaceLiveState,
  surfaceLockedState,
} from './surfaces'
