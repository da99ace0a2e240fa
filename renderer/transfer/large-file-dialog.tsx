import type { MessageKey } from '../../shared/messages'
import { formatFileSize } from '../items'
import { Button, DIALOG_BUTTON_CLASS, ModalShell, useT } from '../ui'
import { type LargeFileChoiceRequest, useLargeFileChoiceStore } from './large-files'

export function LargeFileChoiceDialog() {
  const t = useT()
  const { open, info, choose } = useLargeFileChoiceStore()
  return (
    <ModalShell
      open={open}
      title={t('fileTransfer.largeTitle')}
      closeOnBackdrop
      className="max-w-[32rem]"
      onClose={() => choose('cancel')}
    >
      {info && <Question info={info} />}
    </ModalShell>
  )
}

const groupTexts = [
  ['info', 'fileTransfer.largeInfo'],
  ['choice', 'fileTransfer.largeChoice'],
  ['linkOnly', 'fileTransfer.largeLinkOnly'],
] as const satisfies [keyof LargeFileChoiceRequest, MessageKey][]

function Question({ info }: { info: LargeFileChoiceRequest }) {
  const t = useT()
  const choose = useLargeFileChoiceStore(store => store.choose)
  const { single, choice } = info
  return (
    <>
      {single ? (
        <p className="wrap-anywhere">
          {t('fileTransfer.largeSingle', { ...single, size: formatFileSize(single.size) })}
        </p>
      ) : (
        groupTexts.map(([group, text]) => {
          const files = info[group]
          const size = formatFileSize(files?.totalSize ?? 0)
          return files && <p key={group}>{t(text, { count: files.count, size })}</p>
        })
      )}
      <p className="mt-2 text-pretty text-muted">
        {t(choice ? 'fileTransfer.largeExplainChoice' : 'fileTransfer.largeExplainLink')}
      </p>
      <div className="mt-5 flex flex-wrap justify-end gap-2">
        <Button className={DIALOG_BUTTON_CLASS} onClick={() => choose('cancel')}>
          {t('confirm.cancel')}
        </Button>
        {choice && (
          <Button className={DIALOG_BUTTON_CLASS} onClick={() => choose('link')}>
            {t('fileTransfer.attachAsLink')}
          </Button>
        )}
        <Button
          variant="primary"
          className={DIALOG_BUTTON_CLASS}
          onClick={() => choose(choice ? 'copy' : 'proceed')}
        >
          {t(
            choice
              ? 'fileTransfer.copy'
              : single
                ? 'fileTransfer.attachAsLink'
                : 'fileTransfer.proceed',
          )}
        </Button>
      </div>
    </>
  )
}
