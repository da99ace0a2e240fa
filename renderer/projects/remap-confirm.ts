import { create } from 'zustand'
import type { AppChannels } from '../../shared/channels'
import type { PayloadOf } from '../../shared/channels/channel'
import type { RemapPreview } from '../../shared/channels/kanban'
import { isSameValue } from '../../shared/lists/same-value'
import type { Translate } from '../../shared/translate'
import { invoke, localizeIpcError, translateCached, useToastStore } from '../ui'

// Changes of columns, or of a project's space, can send cards to another column or make
// them count as done. The user is asked first, but only when a card is concerned.

export type RemapInput = PayloadOf<AppChannels['kanban:remap-preflight']>

export interface PendingRemap extends RemapPreview {
  input: RemapInput
  // The change itself.
  run(): void
}

interface RemapConfirm {
  pending: PendingRemap | null
  request(input: RemapInput, run: () => void): Promise<void>
  confirm(): Promise<void>
  cancel(): void
}

export const useRemapConfirm = create<RemapConfirm>((set, get) => ({
  pending: null,
  async request(input, run) {
    const preview = await previewOf(input)
    if (!preview) return
    if (preview.count === 0 && !preview.doneShift) run()
    else set({ pending: { ...preview, input, run } })
  },
  async confirm() {
    // A second click may come before the dialog is gone.
    const { pending } = get()
    set({ pending: null })
    if (!pending) return
    const { input, run, ...shown } = pending
    const preview = await previewOf(input)
    if (!preview) return
    // Others went on while the user read: he agrees to what happens now.
    if (isSameValue(preview, shown)) run()
    else await get().request(input, run)
  },
  cancel: () => set({ pending: null }),
}))

// Null: it can't be told, and the user knows.
async function previewOf(input: RemapInput): Promise<RemapPreview | null> {
  try {
    return await invoke('kanban:remap-preflight', input)
  } catch (error) {
    const message = localizeIpcError(error, translateCached('item.boardUpdateFailed'))
    useToastStore.getState().push(message, 'error')
    return null
  }
}

// The change runs now, or when the user has agreed to what it does to the cards. Whoever
// asked hears of its failure as long as it is still waiting.
export async function afterRemap(input: RemapInput, change: () => Promise<void>): Promise<void> {
  let done = Promise.resolve()
  await useRemapConfirm.getState().request(input, () => {
    done = change()
    done.catch(() => {})
  })
  await done
}

function remapConfirmText(t: Translate, parts: RemapPreview): string {
  const { count, targetColumnLabel, doneShift } = parts
  const sentences = [
    count > 0 && t('board.remapConfirmMessage', { count, label: targetColumnLabel }),
    doneShift &&
      t('board.doneShiftConfirm', {
        from: doneShift.fromLabel,
        to: doneShift.toLabel,
        count: doneShift.affected,
      }),
  ]
  return sentences.filter(Boolean).join(' ')
}

export function remapConfirmPresentation(t: Translate, parts: RemapPreview) {
  const movesNothing = parts.count === 0 && parts.doneShift !== undefined
  return {
    title: t(movesNothing ? 'board.doneShiftTitle' : 'board.remapConfirmTitle'),
    message: remapConfirmText(t, parts),
    confirmLabel: t(movesNothing ? 'board.doneShiftAction' : 'board.remapConfirmAction'),
  }
}
