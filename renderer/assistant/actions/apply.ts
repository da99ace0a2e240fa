import type { AppliedBatch as Applied } from '../../../shared/assistant/schemas'
import { flushPendingEditorSaves } from '../../shell'
import { withAcceptedStep } from '../../text-editor'
import { invoke, translateCached as t, undoBy, userError, useToastStore } from '../../ui'
import { giveText, noteAcceptedText } from '../../workspace'
import { removePendingAction } from '../chat-edits'
import { catchLostFocus } from '../composer/field-focus'
import { batchSupported, doneText } from './action-texts'
import type { Proposal } from './action-title'
import { type AppliedBatch, appliedBatchFor, useBatchUndoStore } from './batch-undo-store'

// What the cards do. Lists and editors learn of the changes from the backend.

const APPLIED_TOAST_MS = 8_000

type Card = Pick<AppliedBatch, 'projectKey' | 'messageTimestamp' | 'shownAt'>

export async function applyOne(card: Card, proposal: Proposal): Promise<void> {
  const { action, actionId } = proposal
  if (batchSupported([action])) {
    // Several of one answer have a line each.
    const own = { ...card, messageTimestamp: actionId, shownAt: card.messageTimestamp }
    const error = await applyBatch(own, [proposal])
    if (error) throw userError(error)
    return
  }
  // The page may be open and hold words that aren't stored. The backend refuses to replace what the
  // model hasn't seen.
  if (action.action === 'update_item' && !(await flushPendingEditorSaves())) {
    throw userError(t('editorOpen.unsavedFlushWarn'))
  }
  const readPage = async () => {
    if (action.action !== 'update_item' || action.fields.body === undefined) return null
    return invoke('items:get', { id: action.id }).catch(() => null)
  }
  const before = await readPage()
  await invoke('llm:apply-action', { actionId })
  // Asked for before the editor hears of the change.
  const after = await readPage()
  if (before && after) {
    giveText(after.id, after.body ?? '', 'accepted')
    await noteAcceptedText(before, after.body ?? '', withAcceptedStep)
  }
  removePendingAction(card.projectKey, actionId)
  catchLostFocus()
  toast(doneText([proposal], 1, t), 'info', { variant: 'subtle' })
}

export async function cancelOne(chatKey: string, actionId: string): Promise<void> {
  await invoke('llm:cancel-action', { actionId })
  removePendingAction(chatKey, actionId)
  catchLostFocus()
}

// Null: they are applied, all of them. Otherwise none is, and this says why.
export async function applyBatch(card: Card, actions: readonly Proposal[]): Promise<string | null> {
  const actionIds = actions.map(({ actionId }) => actionId)
  let applied: Applied
  try {
    if (!(await flushPendingEditorSaves())) return t('editorOpen.unsavedFlushWarn')
    applied = await invoke('llm:apply-actions', { actionIds })
  } catch (error) {
    return messageOf(error, t('action.batchFailed'))
  }
  for (const actionId of actionIds) removePendingAction(card.projectKey, actionId)
  catchLostFocus()
  const { appliedCount, gone, undoToken } = applied
  const text = doneText(actions, appliedCount, t)
  useBatchUndoStore.getState().register({ ...card, undoToken, text })
  if (gone.length > 0) {
    const titles = gone.map(title => `«${title}»`).join(', ')
    toast(t('action.gone', { titles }), 'warn')
  }
  const toastId = toast(text, 'info', {
    variant: 'subtle',
    durationMs: APPLIED_TOAST_MS,
    actions: [undoBy(() => void undoBatch(card, undoToken))],
  })
  useBatchUndoStore.getState().attachToast(card.projectKey, card.messageTimestamp, toastId)
  return null
}

// From the toast or from the line below the answer.
export async function undoBatch(card: Card, undoToken: string): Promise<void> {
  const { projectKey, messageTimestamp } = card
  const store = useBatchUndoStore.getState()
  const endToast = () => {
    const { records } = useBatchUndoStore.getState()
    const toastId = appliedBatchFor(records, projectKey, messageTimestamp)?.toastId
    if (toastId) useToastStore.getState().dismiss(toastId)
  }
  try {
    // What the user has written into a new page since then keeps it from being lost.
    if (!(await flushPendingEditorSaves())) throw userError(t('editorOpen.unsavedFlushWarn'))
    await invoke('llm:undo-actions', { undoToken })
  } catch (error) {
    const message = messageOf(error, t('action.undoFailed'))
    const isFinal = message.includes(t('refusal.undoOver'))
    if (isFinal) {
      store.markStale(projectKey, messageTimestamp)
      endToast()
    }
    const retry = { label: t('action.undoRetry'), onClick: () => void undoBatch(card, undoToken) }
    toast(message, 'error', isFinal ? {} : { actions: [retry] })
    return
  }
  endToast()
  store.remove(projectKey, messageTimestamp)
  catchLostFocus()
}

const toast = useToastStore.getState().push

export function messageOf(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}
