import { invoke } from './invoke'

const ipc = { invoke }

// What components reach the backend with. The function never changes, so that
// effects can depend on it.
export function useIPC() {
  return ipc
}
