export { useMixedFleetGate } from './mixed-fleet'
export { useSyncStatus } from './sync-status'
