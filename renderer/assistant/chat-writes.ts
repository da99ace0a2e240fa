import type { ChatMessage } from '../../shared/channels/chat'
import { request } from '../shell'
import { invoke, pageBridge } from '../ui'
import type { ChatWrite, KeptMessage } from './chat-replay'
import { markWriteSettled, useChatStore } from './chat-store'

// The conversation of a project, or the one over all projects.
export function projectChatKey(projectId: string | null | undefined): string {
  return projectId || '__all__'
}

// Each sends one write and resolves in any case: what is shown doesn't wait for it.

export function persistAppend(projectKey: string, message: ChatMessage): Promise<void> {
  return persist('chat:history-append', { projectKey, message }, 'Chat history append failed:')
}

// `after`: the last message that stays; absent when none does.
export function persistTruncate(
  projectKey: string,
  keep: number,
  after?: KeptMessage,
): Promise<void> {
  const payload = {
    projectKey,
    keep,
    ...(after && { after: { role: after.role, timestamp: after.timestamp } }),
  }
  return persist('chat:history-truncate', payload, 'Chat history truncate failed:')
}

export function persistPendingActionRemoval(projectKey: string, actionId: string): Promise<void> {
  const payload = { projectKey, actionId }
  return persist('chat:pending-action-remove', payload, 'Chat pending action removal failed:')
}

export function persistMode(projectKey: string, mode: string): Promise<void> {
  return persist('chat:mode-set', { projectKey, mode }, 'Chat mode save failed:')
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
  channel:
    | 'chat:history-append'
    | 'chat:history-truncate'
    | 'chat:pending-action-remove'
    | 'chat:mode-set',
  payload: object,
  failure: string,
): Promise<void> {
  if (!pageBridge()) return
  try {
    await request(invoke, channel, payload)
  } catch (error) {
    console.error(failure, error)
  }
}
