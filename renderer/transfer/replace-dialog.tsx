import { create } from 'zustand'
import type { Events } from '../../shared/channels'
import type { PayloadOf } from '../../shared/channels/channel'
import type { fileChannels } from '../../shared/channels/files'
import { Button, DIALOG_BUTTON_CLASS, invoke, ModalShell, on, useT } from '../ui'

type Question = Events['files:replacing']

const useReplaceQuestion = create<{ question: Question | null }>(() => ({ question: null }))

export function listenToReplacing(): () => void {
  return on('files:replacing', question => {
    // A newer question takes the place of the older one.
    chooseReplacing(null)
    useReplaceQuestion.setState({ question })
  })
}

export function chooseReplacing(
  choice: PayloadOf<(typeof fileChannels)['files:replace']>['choice'],
): void {
  const { question } = useReplaceQuestion.getState()
  if (!question) return
  useReplaceQuestion.setState({ question: null })
  void invoke('files:replace', { id: question.id, choice })
}

// Before a file that the user writes takes the place of other content.
export function ReplaceDialog() {
  const t = useT()
  const question = useReplaceQuestion(state => state.question)
  const isOne = question?.kind === 'file'
  return (
    <ModalShell
      open={question !== null}
      title={t(isOne ? 'fileTransfer.takenTitle' : 'fileTransfer.takenManyTitle')}
      closeOnBackdrop
      onClose={() => chooseReplacing(null)}
    >
      <p className="text-pretty text-muted wrap-anywhere">
        {question?.kind === 'file' && t('fileTransfer.taken', { name: question.name })}
        {question?.kind === 'files' &&
          t('fileTransfer.takenMany', { folder: question.folder, count: question.count })}
      </p>
      <div className="mt-5 flex flex-wrap justify-end gap-2">
        <Button className={DIALOG_BUTTON_CLASS} onClick={() => chooseReplacing(null)}>
          {t('confirm.cancel')}
        </Button>
        {question?.kind === 'files' && question.hasBeside && (
          <Button className={DIALOG_BUTTON_CLASS} onClick={() => chooseReplacing('beside')}>
            {t('fileTransfer.intoNewFolder')}
          </Button>
        )}
        <Button
          variant="destructive"
          className={DIALOG_BUTTON_CLASS}
          onClick={() => chooseReplacing('replace')}
        >
          {t('fileTransfer.replace')}
        </Button>
      </div>
    </ModalShell>
  )
}
