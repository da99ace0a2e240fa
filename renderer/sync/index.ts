export { useSyncStatus } from './sync-status'
