import type { ChannelName } from '../channels/index'

// Requests that add something. When the connection breaks off before the answer, the page sends
// them again under the same number, and they are carried out once.
export const CREATIONS: ReadonlySet<string> = new Set<ChannelName>([
  ...(['items:create', 'items:duplicate', 'templates:save', 'capture:save'] as const),
  ...(['projects:create', 'folders:create', 'item-folders:create'] as const),
  ...(['versions:create', 'versions:restore-as-copy', 'extract:to-page'] as const),
  ...(['files:attach', 'files:attach-path', 'files:link'] as const),
  ...(['files:import-container', 'files:import-copy', 'attachments:save'] as const),
  ...(['llm:apply-action', 'llm:apply-actions'] as const),
])
