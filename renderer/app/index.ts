// What areas need of the root. The root itself isn't here: it imports the areas.
export { type ActiveSpace, useSpaceItems } from './active-space'
export { useBuildInfoStore } from './build-info-store'
export { useConvertBusyStore } from './convert-busy-store'
export { formatBuildDiagnostics } from './error-report'
export type { RootHandlers } from './root-handlers'
export { type Shell, useShell } from './shell'
export { useShellStore } from './shell-store'
export { recordRendererEvent } from './telemetry'
