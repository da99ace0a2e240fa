import type { PendingAction } from '../assistant/schemas'
import { request } from './channel'

export interface ChatMessage {
  role: 'user' | 'assistant'
  content: string
  timestamp: string
  // Items that an answer may depend on. Without the list the answer is hidden.
  sources?: string[]
  // Proposals that wait for the user.
  pendingActions?: PendingAction[]
  agentSteps?: { name: string; summary: string }[]
  actionRefusal?: true
  // Only in answers of the backend: it hides the message.
  masked?: boolean
  maskedReason?: string
}

// By chat key: a project's id, or the key of a wider scope.
export interface ChatHistory {
  messagesByProject: Record<string, ChatMessage[]>
  modeByProject: Record<string, string>
}

export const chatChannels = {
  // `empty`: no message is stored under any key.
  'chat:history-load': request().answers<ChatHistory & { empty: boolean }>(),
}

export interface ChatEvents {
  // Other answers are hidden now: the page reads the history again.
  'chat:masking-changed': undefined
}
