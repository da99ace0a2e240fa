/*
 * Lets the user pick, see and remove the picture for a report. The picture itself lives in the
 * shot draft store, so a paste handled by the form and a choice made here take the same path
 * through attachShot and show up in this field alike.
 */
import { useRef } from 'react'
import type { MessageKey } from '../../../../shared/messages'
import { useT } from '../../../ui'
import { EnvStatusLine, Hint } from '../../widgets'
import { ActionButton } from '../action-button'
import { FEEDBACK_SHOT_MIME, prepareShot, type ShotFailure } from './prepare-shot'
import { beginShot, cancelShot, settleShot, useShotDraft } from './shot-draft'

export async function attachShot(file: Blob): Promise<void> {
  // The number is taken before the wait. If a second picture is begun while the first is being
  // prepared, the store stands at 2, and the first, coming back with 1, is ignored by settleShot.
  const seq = beginShot()
  settleShot(seq, await prepareShot(file))
}

const FAILURES: Record<ShotFailure, MessageKey> = {
  type: 'help.feedbackShotBadType',
  input: 'help.feedbackShotBadInput',
  encode: 'help.feedbackShotFailed',
  'too-big': 'help.feedbackShotTooBig',
}

// The picture that goes with a report. `onChange` hears of the user's part in it.
export function ShotField({ onChange }: { onChange(): void }) {
  const t = useT()
  // While a new picture is prepared the old one can still be there, and it is then shown instead
  // of the pending hint.
  const { shot, isPending, failure } = useShotDraft()
  const picker = useRef<HTMLInputElement>(null)
  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex items-center gap-2">
        <ActionButton label="help.feedbackAttach" onClick={() => picker.current?.click()} />
        <input
          ref={picker}
          type="file"
          hidden
          accept={FEEDBACK_SHOT_MIME.join()}
          onChange={({ target }) => {
            // Must be read before the value is emptied, for that clears the list of files too.
            const file = target.files?.[0]
            // The same file can be chosen again.
            target.value = ''
            // Without a chosen file neither the notice nor the attached picture changes.
            if (!file) return
            onChange()
            void attachShot(file)
          }}
        />
        {shot ? (
          <img
            src={shot.url}
            alt={t('help.feedbackShotAlt')}
            className="max-h-24 max-w-60 rounded-md border border-surface-border"
          />
        ) : (
          <Hint>{t(isPending ? 'help.feedbackShotPending' : 'help.feedbackAttachHint')}</Hint>
        )}
        {(shot || isPending) && (
          <ActionButton
            variant="ghost"
            label="help.feedbackShotRemove"
            onClick={() => {
              onChange()
              // Works during preparation as well: it raises the number, so the result that comes
              // later is dropped.
              cancelShot()
            }}
          />
        )}
      </div>
      {failure && <EnvStatusLine tone="error">{t(FAILURES[failure])}</EnvStatusLine>}
    </div>
  )
}
