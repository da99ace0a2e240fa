import { undoBy } from './overlays/toasts/newest-undo'
import { UNTIL_READ_MS, useToastStore } from './overlays/toasts/toast-store'
import { translateCached as t } from './texts/translate'

// Two presses open a page and the field of its name as well: what was meant for the page may stand
// there now, instead of the name.
export function offerFormerName(name: string, putBack: () => void): void {
  if (!name.trim()) return
  useToastStore.getState().push(t('rename.done', { name }), 'info', {
    group: 'rename',
    durationMs: 8_000,
    actions: [undoBy(putBack)],
  })
}

// What was too long for a name goes with its field.
export function offerCopy(text: string): void {
  const { push, dismiss } = useToastStore.getState()
  async function copy() {
    try {
      await navigator.clipboard.writeText(text)
    } catch {
      return push(t('errorBoundary.copyFailed'), 'error')
    }
    dismiss(id)
    push(t('noteCode.copied'), 'info', { variant: 'subtle' })
  }
  const id = push(t('rename.notStored', { text: text.trim() }), 'info', {
    durationMs: UNTIL_READ_MS,
    actions: [{ label: t('editorMenu.copy'), onClick: copy, keepOpen: true }],
  })
}
