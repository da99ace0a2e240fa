import { translateCached as t } from '../../texts/translate'
import { type ToastAction, useToastStore } from './toast-store'

// What the newest message offers to take back: a page that was moved or deleted, dates that were
// changed, tasks that were taken off, done or deleted.
export function newestUndo(): { toastId: string; run(): void } | null {
  const { toasts, dismiss } = useToastStore.getState()
  const labels = [t('item.undo'), t('calendar.undoReschedule')]
  const undoOf = ({ actions }: { actions?: readonly ToastAction[] }) =>
    actions?.find(({ label }) => labels.includes(label))
  const newest = toasts.findLast(undoOf)
  if (!newest) return null
  const toastId = newest.id
  return {
    toastId,
    run() {
      undoOf(newest)?.onClick()
      dismiss(toastId)
    },
  }
}

export function isUndoKey({ code, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean {
  return code === 'KeyZ' && (ctrlKey || metaKey) && !shiftKey && !altKey
}
