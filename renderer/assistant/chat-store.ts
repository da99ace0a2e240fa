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
  // A history was applied since the start or since the last withdrawal.
  hydrated: boolean
  // Grows with each withdrawal: histories asked for before it are ignored.
  historyEpoch: number
  // In the order in which they were issued.
  pendingWrites: readonly PendingChatWrite[]
  historyReadsInFlight: number
  // Answers the epoch that `hydrate` wants back.
  beginHistoryRead(): number
  endHistoryRead(): void
  hydrate(epoch: number, history: ChatHistory): void
  // The store was locked or replaced, or other answers are hidden now.
  revokeShownHistory(): void
}

export const useChatStore = create<ChatStore>((set, get) => ({
  messagesByProject: {},
  modeByProject: {},
  hydrated: false,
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
  hydrate(epoch, { messagesByProject, modeByProject }) {
    const { historyEpoch, pendingWrites } = get()
    if (epoch !== historyEpoch) return
    const writes = pendingWrites.map(pending => pending.write)
    const history = applyPendingChatWrites({ messagesByProject, modeByProject }, writes)
    set({ ...history, hydrated: true })
  },
  revokeShownHistory: () =>
    set(state => ({
      historyEpoch: state.historyEpoch + 1,
      messagesByProject: {},
      hydrated: false,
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
