import type { PageBridge } from '../../bridge/page-bridge'
import type { Item, ItemType } from '../../shared/records'
import type { SnoozePreset } from '../stores'
import { on } from '../ui'
import type { ChatHistory } from './chat-replay'

// Channels of domains that the backend doesn't serve yet: their requests reject, and
// every caller copes with that. Once a domain is built, its channels stand in
// shared/channels/ and leave this file; callers then use `invoke` and `on` alone.

export type Invoke = PageBridge['invoke']

export interface ClaimedReminders {
  count: number
  // Absent: they can't be put off.
  snoozeTicket?: string
  // When it is exactly one.
  single?: {
    title: string
    projectName: string
    itemId: string
    projectId: string
    type: ItemType
  }
}

// A file as a page takes it in: read on disk by its token, or handed over.
export type ContainerSource =
  | { kind: 'token'; token: string; fileKind: 'copy' | 'link' }
  | { kind: 'bytes'; name: string; mime: string; bytes: Uint8Array }

export interface ContainerImport {
  item: Item
  file: { kind: 'copy' | 'link'; id: string; name: string; mime: string }
}

interface ComingChannels {
  'chat:history-load': { payload: undefined; answer: ChatHistory & { empty: boolean } }
  'chat:history-import': { payload: ChatHistory; answer: unknown }
  'chat:history-append': { payload: object; answer: unknown }
  'chat:history-truncate': { payload: object; answer: unknown }
  'chat:pending-action-remove': { payload: object; answer: unknown }
  'chat:mode-set': { payload: object; answer: unknown }
  'files:import-container': {
    payload: { projectId: string; folderId: string | null; source: ContainerSource }
    answer: ContainerImport
  }
  'files:takeMirrorRemovalNotice': { payload: undefined; answer: { unbound: number } | null }
  'notifications:claim-pending': { payload: undefined; answer: ClaimedReminders }
  'notifications:snooze': {
    payload: { ticket: string; preset: SnoozePreset }
    answer: { ok: true; until: string | number } | { ok: false; reason: string }
  }
}

export function request<Name extends keyof ComingChannels>(
  invoke: Invoke,
  channel: Name,
  payload?: ComingChannels[Name]['payload'],
): Promise<ComingChannels[Name]['answer']> {
  const send = invoke as unknown as (channel: string, payload: unknown) => Promise<never>
  return send(channel, payload)
}

export function onRemindersDue(callback: () => void): () => void {
  const listen = on as unknown as (event: string, callback: () => void) => () => void
  return listen('notifications:due', callback)
}
