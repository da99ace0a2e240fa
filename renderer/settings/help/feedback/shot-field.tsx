import { useRef } from 'react'
import type { MessageKey } from '../../../../shared/messages'
import {
  beginComposerShot,
  cancelComposerShot,
  settleComposerShot,
  useComposerShot,
} from '../../../shell'
import { useT } from '../../../ui'
import { EnvStatusLine, Hint } from '../../widgets'
import { ActionButton } from '../action-button'
import { FEEDBACK_DRAFTS } from './drafts'
import { FEEDBACK_SHOT_MIME, prepareShot, type ShotFailure } from './prepare-shot'

export async function attachShot(file: Blob): Promise<void> {
  const seq = beginComposerShot(FEEDBACK_DRAFTS.shot)
  settleComposerShot(FEEDBACK_DRAFTS.shot, seq, await prepareShot(file))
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
  const { shot, isPending, failure } = useComposerShot(FEEDBACK_DRAFTS.shot)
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
            const file = target.files?.[0]
            // The same file can be chosen again.
            target.value = ''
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
              cancelComposerShot(FEEDBACK_DRAFTS.shot)
            }}
          />
        )}
      </div>
      {failure && <EnvStatusLine tone="error">{t(FAILURES[failure as ShotFailure])}</EnvStatusLine>}
    </div>
  )
}
