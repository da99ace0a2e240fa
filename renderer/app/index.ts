export type { RootHandlers } from './root-handlers'
export { type Shell, useShell } from './shell'
export { useShellStore } from './shell-store'
