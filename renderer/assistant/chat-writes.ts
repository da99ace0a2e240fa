import type { KeptMessage } from '../../shared/assistant/truncation'
import type { ChatMessage } from '../../shared/channels/chat'
import { invoke, pageBridge, translateCached as t, useToastStore } from '../ui'
import type { ChatWrite } from './chat-replay'
import { markWriteSettled, useChatStore } from './chat-store'

// Each sends one write and resolves in any case: what is shown doesn't wait for it.

export function persistAppend(projectKey: string, message: ChatMessage): Promise<void> {
  const { historyEpoch } = useChatStore.getState()
  return persist(
    () => invoke('chat:history-append', { projectKey, message }),
    'Chat history append failed:',
    // A message isn't sent again: it may be stored, and only its answer was lost.
    () => {
      // An answer that the lock of the store broke off is no longer there to be copied.
      const isGone = useChatStore.getState().historyEpoch !== historyEpoch
      if (message.role === 'user' || !isGone) {
        useToastStore.getState().push(t('chat.notStored'), 'error')
      }
    },
  )
}

// `after`: the last message that stays; absent when none does.
export function persistTruncate(
  projectKey: string,
  keep: number,
  after?: KeptMessage,
  // As far as the window knows.
  last?: KeptMessage,
): Promise<void> {
  const payload = {
    projectKey,
    keep,
    ...(after && { after: { role: after.role, timestamp: after.timestamp } }),
    ...(last && { last: { role: last.role, timestamp: last.timestamp } }),
  }
  return persist(() => invoke('chat:history-truncate', payload), 'Chat history truncate failed:')
}

export function persistPendingActionRemoval(projectKey: string, actionId: string): Promise<void> {
  return persist(
    () => invoke('chat:pending-action-remove', { projectKey, actionId }),
    'Chat pending action removal failed:',
  )
}

export function persistMode(projectKey: string, mode: string): Promise<void> {
  return persist(() => invoke('chat:mode-set', { projectKey, mode }), 'Chat mode save failed:')
}

// Remembers a write for as long as a loaded history may lack it. `done` is its request.
export function trackWrite(write: ChatWrite, done: Promise<unknown>): void {
  lastWriteKey += 1
  const key = lastWriteKey
  useChatStore.setState(({ pendingWrites }) => ({
    pendingWrites: [...pendingWrites, { key, settled: false, write }],
  }))
  const settle = () => markWriteSettled(key)
  done.then(settle, settle)
}

let lastWriteKey = 0

async function persist(
  send: () => Promise<void>,
  failure: string,
  tell?: () => void,
): Promise<void> {
  if (!pageBridge()) return
  try {
    await send()
  } catch (error) {
    console.error(failure, error)
    tell?.()
  }
}
