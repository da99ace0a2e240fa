export * from './batch-undo-store'
export * from './chat-hydration'
export * from './chat-modes'
export * from './chat-replay'
export * from './chat-store'
export * from './chat-writes'
export type { ContainerImport, ContainerSource, Invoke } from './coming-channels'
export {
  type CreateOptions,
  createOperations,
  type RequestOptions,
  useCreateItem,
} from './create-item'
export * from './create-target'
export * from './delete-texts'
export {
  type ReminderNavigation,
  showSnoozePresets,
  useEventNotifications,
} from './event-notifications'
export { ensureFallbackProject, reusableFallbackProject } from './fallback-project'
export * from './file-ingest'
export * from './labels'
export * from './remap-confirm'
export * from './space-selection'
export { itemOperations, useItems } from './use-items'
export { projectOperations, useProjects } from './use-projects'
