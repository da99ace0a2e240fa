import { z } from 'zod'
import { PAYLOAD_ID_MAX_CHARS } from '../limits'
import { countOverflow, withPayloadCap } from '../payload-caps'

// The layout of the editor's tabs over reloads and restarts: ids only, no
// titles and no texts.

export const SESSION_TABS_VERSION = 1
export const MAX_SESSION_TABS = 40

const TabIdSchema = z.string().min(1).max(PAYLOAD_ID_MAX_CHARS)

function tabIds(field: string) {
  return withPayloadCap(
    z.array(TabIdSchema),
    countOverflow(MAX_SESSION_TABS, `${field}: вкладок в снимке больше допустимого`),
  )
}

export const SessionTabsSnapshotSchema = z.strictObject({
  v: z.int(),
  savedAt: z.string().max(64),
  seq: z.int().min(0), // counts the writes of one page load
  tabIds: tabIds('tabIds'),
  activeTabId: TabIdSchema.nullable(),
  splitTabIds: tabIds('splitTabIds'),
  otherPaneActiveTabId: TabIdSchema.nullable(),
  focusedPane: z.enum(['primary', 'secondary']),
  pinnedIds: tabIds('pinnedIds'),
})
export type SessionTabsSnapshot = z.infer<typeof SessionTabsSnapshotSchema>
