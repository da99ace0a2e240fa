/*
 * Turns the progress and the outcome of encrypting the attachments into one line of text. An
 * outcome wins over any progress, and while there is neither, nothing is drawn. The check for a
 * complete outcome picks colour, icon and words alike, so these can't contradict each other.
 */
import { ShieldCheck, TriangleAlert } from 'lucide-react'
import type {
  AttachmentsEncryptionOutcome,
  AttachmentsEncryptionProgress,
} from '../../shared/channels/storage'
import type { Translate } from '../../shared/translate'
import { ICON_MD, useT } from '../ui'

interface AttachmentsStatusProps {
  progress: AttachmentsEncryptionProgress | null
  outcome: AttachmentsEncryptionOutcome | null
}

// How far the files of the store are encrypted, on one line.
export function AttachmentsStatus({ progress, outcome }: AttachmentsStatusProps) {
  const t = useT()
  if (!outcome) {
    return (
      progress && (
        <p className="text-chrome-sm text-muted tabular-nums">
          {progress.failed > 0
            ? t('attachmentsEncryption.runningFailed', { ...progress })
            : t('attachmentsEncryption.running', { ...progress })}
        </p>
      )
    )
  }
  const isWhole = isAttachmentsFullyEncrypted(outcome)
  const Icon = isWhole ? ShieldCheck : TriangleAlert
  return (
    <p
      className={`flex items-start gap-1.5 text-pretty text-chrome-sm ${isWhole ? 'text-success' : 'text-danger'}`}
    >
      <Icon aria-hidden size={ICON_MD} className="mt-px shrink-0" />
      {isWhole ? t('attachmentsEncryption.done') : attachmentsProblem(outcome, t)}
    </p>
  )
}

/**
 * A pass that ran to its end can still have left files behind: 'done' with 2 failed gives false,
 * 'done' with 0 gives true.
 */
export function isAttachmentsFullyEncrypted({
  status,
  failed,
}: AttachmentsEncryptionOutcome): boolean {
  return status === 'done' && failed === 0
}

// Of an outcome that leaves something in the clear.
export function attachmentsProblem(
  { status, failed }: AttachmentsEncryptionOutcome,
  t: Translate,
): string {
  switch (status) {
    // Expects that the caller has ruled out a complete outcome, else this would tell of 0 failed
    // files.
    case 'done':
      return t('attachmentsEncryption.failed', { failed })
    case 'scan-failed':
      return t('attachmentsEncryption.scanFailed')
    case 'busy':
      return t('attachmentsEncryption.busy')
    // Every other status is told as a missing key, so a new one needs its own case above.
    default:
      return t('attachmentsEncryption.noKey')
  }
}
