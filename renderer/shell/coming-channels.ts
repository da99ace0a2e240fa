import type { PageBridge } from '../../bridge/page-bridge'
import type { ChatHistory } from '../../shared/channels/chat'

// Channels of domains that the backend doesn't serve yet: their requests reject, and
// every caller copes with that. Once a domain is built, its channels stand in
// shared/channels/ and leave this file; callers then use `invoke` alone.

export type Invoke = PageBridge['invoke']

interface ComingChannels {
  'chat:history-import': { payload: ChatHistory; answer: unknown }
  'chat:history-append': { payload: object; answer: unknown }
  'chat:history-truncate': { payload: object; answer: unknown }
  'chat:pending-action-remove': { payload: object; answer: unknown }
  'chat:mode-set': { payload: object; answer: unknown }
}

export function request<Name extends keyof ComingChannels>(
  invoke: Invoke,
  channel: Name,
  payload?: ComingChannels[Name]['payload'],
): Promise<ComingChannels[Name]['answer']> {
  const send = invoke as unknown as (channel: string, payload: unknown) => Promise<never>
  return send(channel, payload)
}
