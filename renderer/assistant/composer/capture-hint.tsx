import { CornerDownLeft } from 'lucide-react'
import { capturePreview, detectCapture } from '../../../shared/assistant/capture'
import { ICON_SM, useT } from '../../ui'

interface CaptureHintProps {
  // As it goes out.
  message: string
  // Null: there is no project to put it in.
  target: string | null
}

// Says that the message becomes a page, and where.
export function CaptureHint({ message, target }: CaptureHintProps) {
  const t = useT()
  const capture = detectCapture(message)
  if (!capture) return null
  return (
    <p className="flex gap-1.5 px-1.5 pb-1 text-chrome-xs text-subtle wrap-anywhere">
      <CornerDownLeft aria-hidden size={ICON_SM} className="mt-px" />
      {target === null ? (
        <span>
          {t('chat.willRecordPrefix')}
          <span className="text-warning">{t('chat.pickProject')}</span>
          {t('chat.willRecordSuffix')}
        </span>
      ) : (
        <span>
          {t('chat.willCreatePrefix', { preview: capturePreview(capture.body) })}
          <span className="text-muted">{target}</span>
          {t('chat.willCreateSuffix')}
        </span>
      )}
    </p>
  )
}
