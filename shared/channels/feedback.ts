/*
 * Bounds the report that a page hands over, either to be sent with an optional picture or to go by
 * mail, where a separate length limit applies.
 */
import { z } from 'zod'
import { REPORT_LINK_MAX_CHARS } from '../feedback/mail-link'
import { request } from './channel'

export const FEEDBACK_REPORT_MAX = 32_000
/**
 * In bytes of the picture itself. The schema measures base64, four characters for every three
 * bytes begun: 819,200 bytes make 273,067 groups, so 1,092,268 characters pass.
 */
export const FEEDBACK_SHOT_MAX_BYTES = 800 * 1024

export type FeedbackSendResult =
  | { ok: true }
  // "unknown": nobody confirmed it, and it may have arrived all the same.
  | { ok: false; kind: 'busy' | 'rate-limited' | 'rejected' | 'unknown' | 'invalid' }

export const feedbackChannels = {
  'feedback:send': request(
    z.object({
      report: z.string().max(FEEDBACK_REPORT_MAX),
      // A WebP or JPEG picture.
      shot: z
        .base64()
        .max(Math.ceil(FEEDBACK_SHOT_MAX_BYTES / 3) * 4)
        .optional(),
    }),
  ).answers<FeedbackSendResult>(),
  'feedback:mail': request(
    z.object({ report: z.string().max(REPORT_LINK_MAX_CHARS) }),
  ).answers<void>(),
  'feedback:mail-status': request().answers<{ state: 'absent' | 'present' | 'unknown' }>(),
}
