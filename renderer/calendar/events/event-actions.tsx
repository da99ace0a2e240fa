/*
 * Completes or deletes the item behind an event and reports failures in a toast. Both ways go
 * through withItem, which finds the item and runs the action on it. The question before a delete
 * is kept in a small store: requestEventDelete sets the target from anywhere, and the mounted
 * EventDeleteQuestion asks and carries it out.
 */
import { create } from 'zustand'
import type { CalendarEvent } from '../../../shared/items/lists'
import type { Item } from '../../../shared/records'
import { resolveItemId } from '../../../shared/schedule/occurrence-schedule'
import { bulkActions } from '../../item-panel'
import {
  calendarDeleteConfirmText,
  itemById,
  itemOperations,
  tellOfSeries,
  useItemsStore,
  useWhenItemGoes,
} from '../../items'
import {
  ConfirmDialog,
  invoke,
  localizeIpcError,
  translateCached as t,
  undoBy,
  useT,
  useToastStore,
} from '../../ui'

// An event stands for its item. What is done with one is done with the whole series.

export async function completeItem(itemId: string): Promise<void> {
  await withItem(itemId, async item => {
    // Noted before the item is completed, since the undo leads back to these values.
    const { status, board_rank } = item
    const done = await itemOperations.completeItem(itemId)
    // For a series that has been told of there, no second message and no undo follow.
    if (tellOfSeries([item])) return
    const before = { status, ...(board_rank != null && { board_rank }) }
    const message = [t('calendar.completed'), done.title.trim()].filter(Boolean).join(' · ')
    const undo = () => void orTell(() => itemOperations.takeBack(before, done))
    useToastStore.getState().push(message, 'info', { actions: [undoBy(undo)] })
  })
}

// With the item behind an event, as it is now.
export async function withItem(itemId: string, run: (item: Item) => unknown): Promise<void> {
  await orTell(async () => {
    const known = itemById(useItemsStore.getState().items, itemId)
    // An item that the store doesn't hold is asked for over IPC.
    const item = known ?? (await invoke('items:get', { id: itemId }))
    // The task is gone meanwhile: the page's own words are the best for it.
    if (!item) throw new Error()
    // Awaited, so a failure of the action itself ends in the toast too and callers needn't catch
    // it.
    await run(item)
  })
}

async function orTell(run: () => Promise<unknown>): Promise<void> {
  try {
    await run()
  } catch (error) {
    const message = localizeIpcError(error, t('calendar.actionFailed'))
    useToastStore.getState().push(message, 'error')
  }
}

type Target = Pick<CalendarEvent, 'id' | 'title' | 'type' | 'on_board' | 'recurrence'>

const useDeleteQuestion = create<{ target: Target | null; isBusy: boolean }>(() => ({
  target: null,
  isBusy: false,
}))

export function requestEventDelete(target: Target): void {
  useDeleteQuestion.setState({ target })
}

export function EventDeleteQuestion() {
  const t = useT()
  const { target, isBusy } = useDeleteQuestion()
  const recurring = Boolean(target?.recurrence)
  const close = () => useDeleteQuestion.setState({ target: null, isBusy: false })

  // The question goes away with its item, but not during the delete: there the item's going is
  // expected, and confirm closes the dialog itself.
  useWhenItemGoes(target && resolveItemId(target.id), () => !isBusy && close())

  async function confirm() {
    if (!target || isBusy) return
    useDeleteQuestion.setState({ isBusy: true })
    // withItem reports errors instead of throwing them, so the dialog closes after a failed delete
    // as well.
    await withItem(resolveItemId(target.id), item => bulkActions.delete([item]))
    close()
  }

  return (
    <ConfirmDialog
      open={target !== null}
      destructive
      {...calendarDeleteConfirmText(target, { recurring }, t)}
      confirmLabel={t('calendar.delete')}
      confirmDisabled={isBusy}
      onConfirm={() => void confirm()}
      onCancel={() => !isBusy && close()}
    />
  )
}
