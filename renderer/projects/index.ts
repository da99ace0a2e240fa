export { hasDemoCorpus } from './demo-projects'
export {
  CustomColorSwatch,
  type CustomColorSwatchProps,
  ProjectColorPicker,
  type ProjectColorPickerProps,
} from './dialogs/project-color-picker'
export { ProjectDialogs } from './dialogs/project-dialogs'
export { ProjectModal, type ProjectModalProps } from './dialogs/project-modal'
export { ensureFallbackProject } from './fallback-project'
export {
  isValidLastItem,
  pickDefaultProject,
  pickLastItem,
  pickStartupProject,
  resolveStartupDraftAction,
  useLastUsedStore,
} from './last-used-store'
export { usePickerStore } from './picker/picker-store'
export { ProjectPickerHost, ProjectPickerList, ProjectPickerPanel } from './picker/project-picker'
export { rememberActiveProject, useProjectsStore } from './projects-store'
export { type RemapInput, remapConfirmPresentation, useRemapConfirm } from './remap-confirm'
export { describeCreateButton, describeScope } from './scope-labels'
export { localizedDefaultSpaceName } from './spaces/default-space-name'
export { DeleteSpaceDialog, type DeleteSpaceDialogProps } from './spaces/delete-space-dialog'
export { applySpaceSelection } from './spaces/space-selection'
export { spaceOperations, useSpaces } from './spaces/use-spaces'
export { placeTodayItems, type SidebarOrder } from './tree/today-places'
export { patchTodayItemTitle } from './tree/today-titles'
export { folderOperations } from './use-folders'
export { projectOperations } from './use-projects'
