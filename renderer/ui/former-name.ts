import { useToastStore } from './overlays/toasts/toast-store'
import { translateCached as t } from './texts/translate'

// Two presses open a page and the field of its name as well: what was meant for the page may stand
// there now, instead of the name.
export function offerFormerName(name: string, putBack: () => void): void {
  if (!name.trim()) return
  useToastStore.getState().push(t('rename.done', { name }), 'info', {
    group: 'rename',
    durationMs: 8_000,
    actions: [{ label: t('item.undo'), onClick: putBack }],
  })
}
