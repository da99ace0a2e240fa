import { z } from 'zod'
import { type SessionTabsSnapshot, SessionTabsSnapshotSchema } from '../app/session-tabs'
import { request } from './channel'

export const sessionChannels = {
  'session:tabs-save': request(SessionTabsSnapshotSchema).answers<{
    outcome: 'stored' | 'stale' | 'failed'
  }>(),
  'session:tabs-take': request(z.object({ loadId: z.string().max(128) })).answers<
    { mode: 'restore'; snapshot: SessionTabsSnapshot } | { mode: 'cold'; snapshot: null }
  >(),
}
