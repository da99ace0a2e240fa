import { z } from 'zod'
import { PendingActionSchema } from '../assistant/schemas'
import { CHAT_MESSAGE_MAX_CHARS } from '../limits'
import { CappedItemId, cappedId, cappedText } from '../payload-caps'
import { request } from './channel'

const timestamp = cappedText(64, 'время сообщения длиннее допустимого')

const AgentStepSchema = z.object({ name: z.string(), summary: z.string() })
export type AgentStep = z.infer<typeof AgentStepSchema>

const ChatMessageSchema = z.object({
  role: z.enum(['user', 'assistant']),
  content: cappedText(CHAT_MESSAGE_MAX_CHARS, 'сообщение чата длиннее допустимого'),
  timestamp,
  // Items that an answer may depend on. Without the list the answer is hidden.
  sources: z.array(CappedItemId).optional(),
  // Those of them that the question was about: it is hidden without them. Absent: all.
  subjects: z.array(CappedItemId).optional(),
  // Proposals that wait for the user.
  pendingActions: z
    .array(PendingActionSchema.omit({ credentialId: true, sourceRevisions: true }))
    .optional(),
  agentSteps: z.array(AgentStepSchema).optional(),
  actionRefusal: z.literal(true).optional(),
  // What the program itself said, at the end of `content`: the model never hears of it.
  notice: z.string().optional(),
})

export type ChatMessage = z.infer<typeof ChatMessageSchema> & {
  // Only in answers of the backend: it hides the message.
  masked?: boolean
  maskedReason?: 'locked' | 'missing' | 'unknown'
}

// By chat key: a project's id, or the key of a wider scope.
export interface ChatHistory {
  messagesByProject: Record<string, ChatMessage[]>
  modeByProject: Record<string, string>
}

const projectKey = cappedText(200, 'ключ разговора длиннее допустимого').min(1)
const mode = cappedText(128, 'режим чата длиннее допустимого')

// An early version kept its conversations in the page. What can't be read of a message
// there must not hold up the rest.
const ImportedMessageSchema = z.object({
  ...ChatMessageSchema.shape,
  sources: ChatMessageSchema.shape.sources.catch(undefined),
  pendingActions: ChatMessageSchema.shape.pendingActions.catch(undefined),
  agentSteps: ChatMessageSchema.shape.agentSteps.catch(undefined),
  actionRefusal: ChatMessageSchema.shape.actionRefusal.catch(undefined),
})

const KeptMessageSchema = ChatMessageSchema.pick({ role: true, timestamp: true })

// The pages don't wait for their writes: these are applied in their order of arrival.
export const chatChannels = {
  // Of one conversation, or of all. `empty`: no message is stored under any key.
  'chat:history-load': request(z.object({ projectKey }).optional()).answers<
    ChatHistory & { empty: boolean }
  >(),
  // The conversations in which a proposal waits for the user.
  'chat:waiting-proposals': request().answers<string[]>(),
  'chat:history-append': request(
    z.object({ projectKey, message: ChatMessageSchema }),
  ).answers<void>(),
  'chat:history-truncate': request(
    z.object({
      projectKey,
      keep: z.int().min(0),
      // The last message that stays. A count alone cuts at the wrong place when page and
      // backend don't hold the same list.
      after: KeptMessageSchema.optional(),
      // The last one that the page knows. What was said in another window since stays.
      last: KeptMessageSchema.optional(),
    }),
  ).answers<void>(),
  'chat:pending-action-remove': request(
    z.object({ projectKey, actionId: cappedId('предложения') }),
  ).answers<void>(),
  'chat:mode-set': request(z.object({ projectKey, mode })).answers<void>(),
  // Changes nothing once a message is stored.
  'chat:history-import': request(
    z.object({
      messagesByProject: z.record(projectKey, z.array(ImportedMessageSchema)),
      modeByProject: z.record(projectKey, mode),
    }),
  ).answers<void>(),
}

export interface ChatEvents {
  // Other answers are hidden now: the page reads the history again.
  'chat:masking-changed': undefined
}
