import { z } from 'zod'
import { EXTRACT_DELIMITER_MAX_CHARS, EXTRACT_QUERY_MAX_CHARS } from '../limits'
import type { MessageKey } from '../messages'
import { request } from './channel'

// Looking inside one attached text file, and making a page of what was found.

export interface ExtractProfile {
  totalBytes: number
  // As much of it as was read for the rest of this; `totalBytes` when that was all.
  sampledBytes: number
  encoding: 'utf-8' | 'windows-1251'
  singleLine: boolean
  newlineCount: number
  // Texts that begin a record, best first.
  recordCandidates: { token: string; count: number }[]
}

const ExtractQuerySchema = z.object({
  // Empty: the beginning of the file.
  query: z.string().max(EXTRACT_QUERY_MAX_CHARS),
  caseSensitive: z.boolean(),
  // Of records: each word of the query stands somewhere in it.
  allWords: z.boolean(),
  // The text around each match, or whole records from one delimiter to the next.
  mode: z.enum(['windows', 'records']),
  delimiter: z.string().min(1).max(EXTRACT_DELIMITER_MAX_CHARS).optional(),
  encoding: z.enum(['auto', 'utf-8', 'windows-1251']),
  // False: the page also tells the file, the query and where each fragment stands.
  plain: z.boolean(),
})
export type ExtractQuery = z.infer<typeof ExtractQuerySchema>

export interface ExtractStats {
  // Matches, or matching records.
  matches: number
  // Fragments or records that the page takes.
  written: number
  // The page's limit cut them.
  truncated: boolean
  // Characters in what is written that the encoding could not read.
  replacedChars: number
  fileChangedDuringScan: boolean
  // Of records.
  totalRecords?: number
  firstMatchedRecordBytes?: number
}

export interface ExtractFragment {
  // In the file, in bytes.
  offset: number
  text: string
  // The fragment goes on.
  clipped: boolean
}

export interface ExtractResult {
  runId: string
  stats: ExtractStats
  preview: ExtractFragment[]
}

export interface ExtractFailure {
  // "stale-session": the session or its result is no more.
  failed:
    | 'cancelled'
    | 'record-too-long'
    | 'stale-session'
    | 'source-changed'
    | 'locked'
    | 'vault-locked'
    | 'unreadable'
  message: string
}

const sessionId = z.string().max(64)
const onSession = request(z.object({ sessionId }))

export const extractChannels = {
  // A page has one session at a time. Its first event comes after this answer.
  'extract:open': request(z.object({ fileId: z.string().max(64) })).answers<{
    sessionId: string
  }>(),
  // Ends a run that is under way.
  'extract:run': request(
    z.object({
      sessionId,
      query: ExtractQuerySchema.refine(
        ({ mode, delimiter }) => mode === 'windows' || delimiter !== undefined,
        'refusal.delimiterMissing' satisfies MessageKey,
      ),
    }),
  ).answers<ExtractResult | ExtractFailure>(),
  'extract:cancel': onSession.answers<void>(),
  // Ends the session when the page is made.
  'extract:to-page': request(z.object({ sessionId, runId: z.string().max(64) })).answers<
    { itemId: string; stats: ExtractStats } | ExtractFailure
  >(),
  'extract:close': onSession.answers<void>(),
}

export type ExtractEvents = {
  'extract:profile-progress': { sessionId: string; scannedBytes: number; totalBytes: number }
  'extract:profile': { sessionId: string; profile: ExtractProfile }
  'extract:run-progress': {
    sessionId: string
    runId: string
    scannedBytes: number
    totalBytes: number
    matches: number
    written: number
  }
  // The session ended by itself.
  'extract:closed': { sessionId: string; reason: string; message?: string }
}
