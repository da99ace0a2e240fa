export { SyncStatusPill } from './sync-pill'
