/*
 * Changes a conversation in the chat store and issues the matching write to the backend. An edit
 * that is stored puts a new array in place of the shown messages and then registers its write with
 * `trackWrite`, so that a history loaded meanwhile can have it replayed. Cutting from the end,
 * whether of one answer or of everything, goes through one shared path.
 */
import { requiresModel } from '../../shared/assistant/capture'
import type { ChatMessage } from '../../shared/channels/chat'
import { useBatchUndoStore } from './actions/batch-undo-store'
import { withoutPendingAction } from './chat-replay'
import { useChatStore } from './chat-store'
import {
  persistAppend,
  persistPendingActionRemoval,
  persistTruncate,
  trackWrite,
} from './chat-writes'
import { forgetOutcome } from './turn-store'

// What the user does to a conversation shows at once and is stored in the background.

export function messagesOf(chatKey: string): readonly ChatMessage[] {
  return useChatStore.getState().messagesByProject[chatKey] ?? []
}

export function showMessages(chatKey: string, messages: readonly ChatMessage[]): void {
  useChatStore.setState(({ messagesByProject }) => ({
    messagesByProject: { ...messagesByProject, [chatKey]: [...messages] },
  }))
}

export function addMessage(chatKey: string, message: ChatMessage): void {
  showMessages(chatKey, [...messagesOf(chatKey), message])
  trackWrite({ kind: 'append', projectKey: chatKey, message }, persistAppend(chatKey, message))
}

// Applied or cancelled.
export function removePendingAction(chatKey: string, actionId: string): void {
  const messages = useChatStore.getState().messagesByProject[chatKey]
  // A conversation that isn't in the store is left as it is, and no write is issued.
  if (!messages) return
  showMessages(chatKey, withoutPendingAction(messages, actionId))
  trackWrite(
    { kind: 'remove-action', projectKey: chatKey, actionId },
    persistPendingActionRemoval(chatKey, actionId),
  )
}

export function clearConversation(chatKey: string): void {
  forgetOutcome(chatKey)
  keepMessages(chatKey, 0)
}

export interface LastQuestion {
  text: string
  isAnswered: boolean
}

// What can be asked again. Null: there is nothing, or it has made a page, which would then be there
// twice.
export function lastQuestion(messages: readonly ChatMessage[]): LastQuestion | null {
  const text = messages.findLast(message => message.role === 'user')?.content
  const answer = messages.at(-1)
  if (text === undefined || !answer) return null
  const isAnswered = answer.role === 'assistant'
  // For example, a question that needs no model and an answer with one source give true, so
  // nothing is offered. Without sources the same pair can be asked again.
  const hasMadePage = isAnswered && !requiresModel(text) && Boolean(answer.sources?.length)
  return hasMadePage ? null : { text, isAnswered }
}

export function dropLastAnswer(chatKey: string): void {
  // Read before the cut, since the answer's timestamp is gone afterwards. With a single message
  // `answer` is undefined, and no undo line moves.
  const [question, answer] = messagesOf(chatKey).slice(-2)
  // What was applied of it can still be undone.
  if (question && answer) {
    useBatchUndoStore.getState().moveLines(chatKey, answer.timestamp, question.timestamp)
  }
  keepMessages(chatKey, messagesOf(chatKey).length - 1)
}

function keepMessages(chatKey: string, keep: number): void {
  const shown = messagesOf(chatKey)
  const kept = shown.slice(0, keep)
  // Of [a, b] with keep 1, `after` is a; with keep 0 it is undefined. It names the message to cut
  // behind, for a history in which the count alone doesn't fit.
  const after = kept.at(-1)
  showMessages(chatKey, kept)
  trackWrite(
    { kind: 'truncate', projectKey: chatKey, keep, after },
    persistTruncate(chatKey, keep, after, shown.at(-1)),
  )
}
