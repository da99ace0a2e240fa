/*
 * Answers the page's feedback requests: send a report through the report sender, open it as a mail
 * in the user's mail program, or tell whether such a program exists. Refused sends come back as
 * results, while refused mails are thrown as UserError.
 */
import { sniffRasterFormat } from '../../shared/attachments/raster'
import type { feedbackChannels } from '../../shared/channels/feedback'
import { buildFeedbackMailto } from '../../shared/feedback/mail-link'
import type { Basis, HandlersOf } from '../basis'
import { UserError } from '../errors'
import type { ReportSender } from './report-sender'

export const feedbackHandlers: HandlersOf<
  typeof feedbackChannels,
  Basis & { reportSender: ReportSender }
> = {
  'feedback:send': ({ report, shot }, { reportSender }) => {
    // A report without a shot is fine; a shot of the wrong format stops the whole report before
    // anything is sent.
    if (shot !== undefined && !isShot(shot)) return { ok: false, kind: 'invalid' }
    return reportSender.send({ report, shot })
  },

  'feedback:mail': async ({ report }, { host }) => {
    const link = host.reports && buildFeedbackMailto(report, host.reports.email)
    if (!link) throw new UserError('refusal.reportNotMailable')
    if (!(await host.desktop.openUrl(link))) {
      throw new UserError('refusal.noMailProgram')
    }
  },

  // Pages ask often: without an address nobody needs to know.
  'feedback:mail-status': async (_, { host }) => ({
    state: host.reports ? await host.desktop.mailProgram() : 'unknown',
  }),
}

function isShot(base64: string): boolean {
  // 64 base64 characters are 16 groups of four and decode to 48 bytes, so a large shot isn't
  // decoded whole just to learn its format.
  const format = sniffRasterFormat(Buffer.from(base64.slice(0, 64), 'base64'))
  return format === 'webp' || format === 'jpeg'
}
