import { useMemo, useRef, useState } from 'react'
import type { AppChannels } from '../../shared/channels'
import type { PayloadOf } from '../../shared/channels/channel'
import type { RemapPreview } from '../../shared/channels/kanban'
import type { Translate } from '../../shared/translate'
import { errorMessage } from '../shell'
import { invoke, translateCached, useToastStore } from '../ui'

// Changes of columns, or of a project's space, can send cards to another column or make
// them count as done. The user is asked first, but only when a card is concerned.

export type RemapInput = PayloadOf<AppChannels['kanban:remap-preflight']>

export interface PendingRemap extends RemapPreview {
  // The change itself.
  run(): void
}

export function useRemapConfirm() {
  const [pending, setPending] = useState<PendingRemap | null>(null)
  // Read by `confirm`: a second click may come before the dialog is gone.
  const latest = useRef<PendingRemap | null>(null)
  const actions = useMemo(() => {
    const show = (next: PendingRemap | null) => {
      latest.current = next
      setPending(next)
    }
    return {
      async request(input: RemapInput, run: () => void): Promise<void> {
        let preview: RemapPreview
        try {
          preview = await invoke('kanban:remap-preflight', input)
        } catch (error) {
          useToastStore
            .getState()
            .push(errorMessage(error, translateCached('item.boardUpdateFailed')), 'error')
          return
        }
        if (preview.count === 0 && !preview.doneShift) run()
        else show({ ...preview, run })
      },
      confirm() {
        const confirmed = latest.current
        show(null)
        confirmed?.run()
      },
      cancel: () => show(null),
    }
  }, [])
  return { pending, ...actions }
}

export function remapConfirmText(t: Translate, parts: RemapPreview): string {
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
