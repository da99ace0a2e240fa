import { translateCached as t } from '../../texts/translate'
import { type Toast, type ToastAction, useToastStore } from './toast-store'

// For the message that tells of a step, what takes that back.
export function undoBy(takeBack: () => void, byKey = takeBack): ToastAction {
  return { label: t('item.undo'), onClick: takeBack, byUndoKey: byKey }
}

const passed = new WeakSet<Toast>()

// For what is done without a message, as when a card is dragged or a text is written: whoever wants that back
// by the key would take back something older.
export function passUndo(): void {
  for (const toast of useToastStore.getState().toasts) passed.add(toast)
}

// What the newest message offers to take back: a page that was moved or deleted, dates that were
// changed, tasks that were taken off, done or deleted.
export function newestUndo(): (() => void) | null {
  const { toasts, dismiss } = useToastStore.getState()
  const undoOf = ({ actions }: Toast) => actions?.find(({ byUndoKey }) => byUndoKey)
  const newest = toasts.findLast(toast => undoOf(toast) && !passed.has(toast))
  if (!newest) return null
  return () => {
    undoOf(newest)?.byUndoKey?.()
    dismiss(newest.id)
  }
}

export function isUndoKey({ code, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean {
  return code === 'KeyZ' && (ctrlKey || metaKey) && !shiftKey && !altKey
}

export function isEditableTarget(target: EventTarget | null): boolean {
  if (!(target instanceof Node)) return false
  const element = target instanceof Element ? target : target.parentElement
  return Boolean(
    element?.closest('input, textarea, select, [contenteditable=""], [contenteditable="true"]'),
  )
}
