import { z } from 'zod'
import { type SessionTabsSnapshot, SessionTabsSnapshotSchema } from '../app/session-tabs'
import { PAYLOAD_ID_MAX_CHARS } from '../limits'
import { request } from './channel'

const PLACE_MAX_CHARS = 4_000_000
// A draft names the project and the column that it was begun in.
const PLACE_KEY_MAX_CHARS = 4 * PAYLOAD_ID_MAX_CHARS

// Where the window keeps what was begun in a field, among it a report about the program.
export const DRAFT_PLACES = 'composer-draft:'
export const REPORT_PLACES = `${DRAFT_PLACES}feedback:`

export const sessionChannels = {
  'session:tabs-save': request(SessionTabsSnapshotSchema).answers<{
    outcome: 'stored' | 'stale' | 'failed'
  }>(),
  // What the window remembers over restarts, by its own keys.
  'session:places': request().answers<Record<string, string>>(),
  // `began`: what the page made this text from. What other windows have changed since stays.
  'session:keep-place': request(
    z.object({
      key: z.string().max(PLACE_KEY_MAX_CHARS),
      text: z.string().max(PLACE_MAX_CHARS),
      began: z.string().max(PLACE_MAX_CHARS).optional(),
    }),
  ).answers<void>(),
  'session:tabs-take': request(z.object({ loadId: z.string().max(128) })).answers<
    // `unanswered`: the window hung with these tabs the last time, and leaves them closed.
    | { mode: 'restore' | 'unanswered'; snapshot: SessionTabsSnapshot }
    | { mode: 'cold'; snapshot: null }
  >(),
  // The tabs come back now. `isDone`: the window still answers with them.
  'session:tabs-coming': request(z.object({ isDone: z.boolean() })).answers<void>(),
}
