/*
 * Lays pending writes over a loaded history and returns the result, without touching the history
 * it was given. The writes run in the order of the list, since a cut or an append depends on what
 * the ones before have left. Appends are counted against equal messages, as the history may
 * already hold them; the other kinds are applied straight away.
 */
import { type KeptMessage, keptLength } from '../../shared/assistant/truncation'
import type { ChatHistory, ChatMessage } from '../../shared/channels/chat'

// The page shows a chat write at once and sends it in the background, so a history that
// is loaded meanwhile may lack it. Writes that could be missing are replayed over it.

export type ChatWrite =
  | { kind: 'append'; projectKey: string; message: ChatMessage }
  | { kind: 'truncate'; projectKey: string; keep: number; after?: KeptMessage | undefined }
  | { kind: 'remove-action'; projectKey: string; actionId: string }
  | { kind: 'mode'; projectKey: string; mode: string }

export function applyPendingChatWrites(
  snapshot: ChatHistory,
  writes: readonly ChatWrite[],
): ChatHistory {
  if (writes.length === 0) return snapshot
  // Copies of the outer records are enough, because the message arrays are replaced and not
  // changed.
  const messagesByProject = { ...snapshot.messagesByProject }
  const modeByProject = { ...snapshot.modeByProject }
  const talliesByProject: Record<string, Tally[]> = {}
  for (const write of writes) {
    const key = write.projectKey
    if (write.kind === 'mode') {
      modeByProject[key] = write.mode
      continue
    }
    const messages = messagesByProject[key] ?? []
    if (write.kind === 'append') {
      talliesByProject[key] ??= []
      const tally = tallyFor(talliesByProject[key], write.message)
      // With one copy in the history, the first append finds 0 < 1 and adds nothing; a second
      // equal one finds 1 < 1 false and is added.
      const isThere = tally.consumed < countIn(messages, write.message)
      tally.consumed += 1
      messagesByProject[key] = isThere ? messages : [...messages, write.message]
    } else if (write.kind === 'truncate') {
      messagesByProject[key] = messages.slice(0, keptLength(messages, write.keep, write.after))
    } else {
      messagesByProject[key] = withoutPendingAction(messages, write.actionId)
    }
  }
  return { messagesByProject, modeByProject }
}

// How many copies of one message were replayed so far.
export interface Tally {
  probe: ChatMessage
  consumed: number
}

/**
 * Answers the entry itself, so the caller's increment counts for later appends.
 */
export function tallyFor(tallies: Tally[], message: ChatMessage): Tally {
  const known = tallies.find(tally => sameMessage(tally.probe, message))
  if (known) return known
  const tally = { probe: message, consumed: 0 }
  tallies.push(tally)
  return tally
}

export function countIn(messages: readonly ChatMessage[], message: ChatMessage): number {
  return messages.filter(each => sameMessage(each, message)).length
}

/**
 * Role, time and text together decide; differing `pendingActions` don't make another message.
 */
export function sameMessage(a: ChatMessage, b: ChatMessage): boolean {
  return a.role === b.role && a.timestamp === b.timestamp && a.content === b.content
}

/**
 * A message whose last proposal goes keeps an empty array, so readers have to check the length.
 */
export function withoutPendingAction(
  messages: readonly ChatMessage[],
  actionId: string,
): ChatMessage[] {
  return messages.map(message =>
    message.pendingActions
      ? {
          ...message,
          pendingActions: message.pendingActions.filter(each => each.actionId !== actionId),
        }
      : message,
  )
}
