import { z } from 'zod'
import {
  type AppliedBatch,
  ChatRequestSchema,
  type ChatResponse,
  type PendingAction,
} from '../assistant/schemas'
import { cappedId } from '../payload-caps'
import { request } from './channel'
import type { AgentStep } from './chat'

const actionId = cappedId('предложения')
const requestId = cappedId('запроса')

// Tells the turns apart: the page makes one for each, and the events of the turn repeat it.
const RequestIdSchema = z.object({ requestId: requestId.optional() })

export type SetEndpointAnswer =
  { ok: true } | { ok: false; reason: 'invalid' | 'declined' | 'busy' | 'dialog-failed' | 'error' }

export const llmChannels = {
  'llm:chat': request(ChatRequestSchema.extend(RequestIdSchema.shape)).answers<ChatResponse>(),
  // Without an id: every running answer of this page.
  'llm:stop': request(RequestIdSchema.optional()).answers<void>(),
  'llm:apply-action': request(z.object({ actionId })).answers<void>(),
  // At once; they must come from one answer.
  'llm:apply-actions': request(
    z.object({
      actionIds: z
        .array(actionId)
        .min(1)
        .max(1_000)
        .refine(ids => new Set(ids).size === ids.length, 'повтор предложения'),
    }),
  ).answers<AppliedBatch>(),
  'llm:cancel-action': request(z.object({ actionId })).answers<void>(),
  'llm:undo-actions': request(z.object({ undoToken: cappedId('отмены') })).answers<void>(),
  // The only writer of the addresses that the key is sent to. Null: the built-in one again.
  'llm:set-endpoint': request(
    z.object({ field: z.enum(['endpoint', 'proxyEndpoint']), value: z.string().nullable() }),
  ).answers<SetEndpointAnswer>(),
}

interface OfTurn {
  requestId?: string
}

// While an answer is being made, to the page that asked for it.
export interface LlmEvents {
  // A preview: the text of the answer itself holds.
  'llm:stream:token': OfTurn & { token: string }
  // What the answer rests on so far, for a page that never gets the whole of it.
  'llm:stream:sources': OfTurn & { sources: string[] }
  'llm:stream:tool-call': OfTurn & AgentStep
  'llm:stream:action': OfTurn & Omit<PendingAction, 'credentialId' | 'sourceRevisions'>
}
