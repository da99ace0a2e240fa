import { Check } from 'lucide-react'
import { ICON_SM, useT } from '../../ui'
import { undoBatch } from './apply'
import { appliedBatchFor, useBatchUndoStore } from './batch-undo-store'

interface AppliedBatchLineProps {
  chatKey: string
  timestamp: string
}

// Stands below the answer whose changes were applied together.
export function AppliedBatchLine({ chatKey, timestamp }: AppliedBatchLineProps) {
  const t = useT()
  const batch = useBatchUndoStore(({ records }) => appliedBatchFor(records, chatKey, timestamp))
  if (!batch) return null
  return (
    <p className="flex items-center gap-1.5 text-chrome-xs text-subtle">
      <Check aria-hidden size={ICON_SM} className="text-success" />
      {t('action.appliedCount', { n: batch.appliedCount })}
      {batch.status === 'live' ? (
        <button
          type="button"
          className="ml-1.5 text-accent hover:underline"
          onClick={() => void undoBatch(batch, batch.undoToken)}
        >
          {t('action.undo')}
        </button>
      ) : (
        <span className="ml-1.5">{t('action.undoExpired')}</span>
      )}
    </p>
  )
}
