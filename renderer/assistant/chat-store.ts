import { create } from 'zustand'
import type { ChatHistory } from '../../shared/channels/chat'
import { applyPendingChatWrites, type ChatWrite } from './chat-replay'

// The conversations as they are shown; the backend owns them. Only their history lives
// here so far: streams, modes on offer and sending come with the assistant.

export interface PendingChatWrite {
  key: number
  settled: boolean
  write: ChatWrite
}

interface ChatStore extends ChatHistory {
  // The conversations that were read since the start or since the last withdrawal. One is read when
  // it is shown: years of them are megabytes.
  loadedKeys: ReadonlySet<string>
  // The chats in which a proposal waited at that time.
  waitingKeys: readonly string[]
  // Grows with each withdrawal: histories asked for before it are ignored.
  historyEpoch: number
  // In the order in which they were issued.
  pendingWrites: readonly PendingChatWrite[]
  historyReadsInFlight: number
  // Answers the epoch that `hydrate` wants back.
  beginHistoryRead(): number
  endHistoryRead(): void
  hydrate(epoch: number, chatKey: string, history: ChatHistory): void
  // The store was locked or replaced, or other answers are hidden now.
  revokeShownHistory(): void
}

export const useChatStore = create<ChatStore>((set, get) => ({
  messagesByProject: {},
  modeByProject: {},
  loadedKeys: new Set(),
  waitingKeys: [],
  historyEpoch: 0,
  pendingWrites: [],
  historyReadsInFlight: 0,

  beginHistoryRead() {
    set(state => ({ historyReadsInFlight: state.historyReadsInFlight + 1 }))
    return get().historyEpoch
  },
  endHistoryRead() {
    set(state => ({ historyReadsInFlight: state.historyReadsInFlight - 1 }))
    sweepSettledWrites()
  },
  hydrate(epoch, chatKey, { messagesByProject, modeByProject }) {
    const { historyEpoch, loadedKeys, pendingWrites, ...shown } = get()
    if (epoch !== historyEpoch) return
    const writes = pendingWrites.map(pending => pending.write)
    const history = applyPendingChatWrites({ messagesByProject, modeByProject }, writes)
    const messages = history.messagesByProject[chatKey] ?? []
    set({
      messagesByProject: { ...shown.messagesByProject, [chatKey]: messages },
      modeByProject: history.modeByProject,
      loadedKeys: new Set([...loadedKeys, chatKey]),
    })
  },
  revokeShownHistory: () =>
    set(state => ({
      historyEpoch: state.historyEpoch + 1,
      messagesByProject: {},
      loadedKeys: new Set(),
      waitingKeys: [],
      // Replayed, they would bring back what was withdrawn. The backend has them.
      pendingWrites: [],
    })),
}))

export function markWriteSettled(key: number): void {
  const { pendingWrites } = useChatStore.getState()
  if (!pendingWrites.some(pending => pending.key === key)) return
  useChatStore.setState({
    pendingWrites: pendingWrites.map(pending =>
      pending.key === key ? { ...pending, settled: true } : pending,
    ),
  })
  sweepSettledWrites()
}

// A history that is being read may be older than a settled write, and a later write of a
// chat is never replayed without the earlier ones: both keep their entry.
function sweepSettledWrites(): void {
  const { historyReadsInFlight, pendingWrites } = useChatStore.getState()
  if (historyReadsInFlight > 0) return
  const unsettledChats = new Set<string>()
  const kept = pendingWrites.filter(({ settled, write }) => {
    if (!settled) unsettledChats.add(write.projectKey)
    return unsettledChats.has(write.projectKey)
  })
  if (kept.length < pendingWrites.length) useChatStore.setState({ pendingWrites: kept })
}
