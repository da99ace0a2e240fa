/*
 * Offers the ways to send, copy or mail the report, and tells below them how it went. The outcome
 * lives in the sending object made by the form, and the picture in the shared shot draft, so both
 * are only read and reported on here. Mail is shown from the start where direct sending isn't
 * possible, and otherwise only after certain failures.
 */
import type { AppAbout } from '../../../../shared/channels/app'
import { FEEDBACK_REPORT_MAX } from '../../../../shared/channels/feedback'
import { buildFeedbackMailto } from '../../../../shared/feedback/mail-link'
import type { MessageKey } from '../../../../shared/messages'
import { useT } from '../../../ui'
import { EnvStatusLine } from '../../widgets'
import { ActionButton } from '../action-button'
import { CopyButton } from '../copy-button'
import { MailRoute, useHasMailProgram } from './mail-route'
import type { SendFailure, Sending } from './sending'
import { useShotDraft } from './shot-draft'

const DONE_TEXTS = {
  sent: 'help.feedbackSent',
  'sent-before-changes': 'help.feedbackSentStale',
  'copied-without-shot': 'help.feedbackCopiedNoShot',
} as const

/**
 * The Record type makes the compiler ask for a text for each kind of failure. A call that was
 * itself rejected arrives as "invalid", see useSending.
 */
const FAILURE_TEXTS: Record<SendFailure, MessageKey> = {
  busy: 'help.feedbackSendFailedBusy',
  'rate-limited': 'help.feedbackSendFailedRateLimited',
  rejected: 'help.feedbackSendFailedRejected',
  unknown: 'help.feedbackSendFailedUnknown',
  invalid: 'help.feedbackSendFailed',
}
/**
 * After "busy" or "invalid" the mail route isn't offered.
 */
const FAILURES_REVEALING_MAIL: readonly SendFailure[] = ['rate-limited', 'rejected', 'unknown']

interface ReportActionsProps {
  report: string
  // The user has written nothing yet.
  isBlank: boolean
  address: AppAbout['reports']
  sending: Sending
}

// The ways a report can take, and what became of it.
export function ReportActions({ report, isBlank, address, sending }: ReportActionsProps) {
  const t = useT()
  const picture = useShotDraft()
  // Asked here and not in MailRoute, which is mounted anew for each changed report and would ask
  // again every time.
  const hasMailProgram = useHasMailProgram()
  const { isSending, failure, done, setDone, send } = sending

  const email = address?.email ?? ''
  const canSend = address?.canSend ?? false
  // Counts the whole report, with the lines the program adds, not just the user's words. It blocks
  // only sending: copying stays possible at any length.
  const isTooLong = canSend && !isBlank && report.length > FEEDBACK_REPORT_MAX
  // Where sending works, mail waits for a failure from the list above. Elsewhere it needs an
  // address and some text. It is still left out below when no mail link can be built from the
  // report.
  const wantsMail = canSend
    ? failure !== null && FAILURES_REVEALING_MAIL.includes(failure)
    : email !== '' && !isBlank

  return (
    <>
      <div className="flex gap-2">
        {canSend && (
          <ActionButton
            variant="primary"
            label={
              isSending
                ? 'help.feedbackSendPending'
                : picture.isPending
                  ? 'help.feedbackShotPending'
                  : 'help.feedbackSend'
            }
            otherLabels={['help.feedbackSend', 'help.feedbackSendPending']}
            disabled={isBlank || isTooLong || isSending || picture.isPending}
            onClick={() => void send()}
          />
        )}
        <CopyButton
          text={report}
          label="help.feedbackCopy"
          variant={canSend ? 'outline' : 'primary'}
          disabled={isBlank}
          onCopied={() => {
            // The clipboard gets the text alone, so the user is told that the picture, ready or
            // still being prepared, didn't come along.
            if (picture.isPending || picture.shot) setDone('copied-without-shot')
          }}
        />
      </div>
      {isTooLong && (
        <EnvStatusLine tone="neutral">
          {t('help.feedbackTooLong', { email, max: FEEDBACK_REPORT_MAX })}
        </EnvStatusLine>
      )}
      <div
        key={`${done} ${failure}`}
        ref={done || failure ? reveal : undefined}
        role="status"
        className="flex scroll-mb-5 flex-col gap-1.5 empty:hidden"
      >
        {done && <EnvStatusLine tone="neutral">{t(DONE_TEXTS[done])}</EnvStatusLine>}
        {failure && (
          <EnvStatusLine tone="error">{t(FAILURE_TEXTS[failure], { email })}</EnvStatusLine>
        )}
        {failure && picture.shot && (
          <EnvStatusLine tone="neutral">{t('help.feedbackShotNotInFallback')}</EnvStatusLine>
        )}
        {wantsMail && buildFeedbackMailto(report, email) && (
          <MailRoute key={report} report={report} email={email} hasMailProgram={hasMailProgram} />
        )}
      </div>
    </>
  )
}

// The answer stands at the end of a long form. Who writes on isn't taken away from his words.
function reveal(element: Element | null): void {
  // Used as a ref, so it runs when the status area is mounted, and the key there mounts it anew on
  // each change of outcome. Being the same function each time, it isn't called again by other
  // renders. React also calls it with null on removal, hence the optional call.
  if (!document.activeElement?.matches('input, textarea')) {
    element?.scrollIntoView({ block: 'end' })
  }
}
