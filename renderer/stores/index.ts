export * from './app-state'
export {
  type AppState,
  type ChatScopePin,
  type KanbanScope,
  type MainView,
  type SyncWizardRole,
  useAppStore,
} from './app-store'
export * from './body-cap'
export * from './confirm-store'
export * from './create-target'
export * from './default-space-name'
export * from './demo-projects'
export * from './drag-support'
export * from './drop-styles'
export * from './hotkey-groups'
export * from './item-body-cache'
export * from './item-files'
export { type ItemList, itemById } from './item-list'
export * from './item-signs'
export * from './items-refresh'
export { isOutdatedItem, useItemsStore } from './items-store'
export * from './labels'
export * from './last-used-store'
export * from './move-dialog-store'
export * from './open-links'
export * from './page-actions-store'
export * from './pending-reveal-store'
export * from './pending-saves'
export * from './picker-store'
export { rememberActiveProject, useProjectsStore } from './projects-store'
export * from './reminders'
export * from './scope-store'
export * from './session-restore'
export * from './settings-writer'
export * from './sidebar-ui-state'
export * from './single-flight'
export * from './today-places'
export * from './today-titles'
export * from './trash'
export {
  connectWorkspace,
  type OpenItemOptions,
  parkWorkspaces,
  type WorkspaceLink,
} from './workspace-link'
