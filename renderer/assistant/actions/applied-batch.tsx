/*
 * Draws a line for each applied batch that belongs below one answer, taken from the undo store.
 * While a batch is live its line offers the undo, and once it is stale a note takes the button's
 * place.
 */
import { Check } from 'lucide-react'
import { useShallow } from 'zustand/react/shallow'
import { ICON_SM, useT } from '../../ui'
import { undoBatch } from './apply'
import { isShownAt, useBatchUndoStore } from './batch-undo-store'

interface AppliedBatchLinesProps {
  chatKey: string
  timestamp: string
}

// Stand below the answer whose changes were applied together.
export function AppliedBatchLines({ chatKey, timestamp }: AppliedBatchLinesProps) {
  const t = useT()
  // The filter returns a new array on every run. The shallow comparison keeps the old one while
  // its records are the same, or each run would count as a change.
  const batches = useBatchUndoStore(
    useShallow(({ records }) => records.filter(record => isShownAt(record, chatKey, timestamp))),
  )
  return batches.map(batch => (
    <p
      key={batch.messageTimestamp}
      className="flex items-center gap-1.5 text-chrome-xs text-subtle"
    >
      <Check aria-hidden size={ICON_SM} className="text-success" />
      {batch.text}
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
  ))
}
