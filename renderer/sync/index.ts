export { ConflictComparison } from './conflicts/comparison'
export { useSyncConflictStore } from './conflicts/conflict-store'
export { useComparison } from './conflicts/use-comparison'
export { type SyncHealth, syncHealth, useSyncStatus } from './sync-status'
