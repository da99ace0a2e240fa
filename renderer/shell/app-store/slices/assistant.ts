/*
 * Keeps the chat panel's state and what is handed to the chat: an attachment, a draft, a pinned
 * scope and pinned ids. Of these fields only the width is part of the stored layout.
 */
import { PANEL_WIDTH } from '../../../ui'
import type { Slice } from '../slice'
import { toggledPanel } from './sidebar'

export interface ChatScopePin {
  projectId: string | null
  workspaceFolderId: string | null
}

export interface AssistantSlice {
  chatOpen: boolean
  chatWidth: number
  chatAttach: string | null
  // A text for the composer, which takes it once.
  chatDraft: string | null
  chatScopePin: ChatScopePin | null
  chatPinned: readonly string[]

  toggleChat(): void
  setChatWidth(px: number): void
  setChatAttach(id: string | null): void
  setChatDraft(text: string | null): void
  setChatScopePin(pin: ChatScopePin | null): void
  addChatPinned(id: string): void
  removeChatPinned(id: string): void
}

export const assistantSlice: Slice<AssistantSlice> = (set, get) => ({
  chatOpen: false,
  chatWidth: PANEL_WIDTH.chat.default,
  chatAttach: null,
  chatDraft: null,
  chatScopePin: null,
  chatPinned: [],

  // While the editor is expanded, toggledPanel ends the expansion and returns true, so a chat that
  // was already open shows instead of closing.
  toggleChat: () => set({ chatOpen: toggledPanel(get().chatOpen) }),
  setChatWidth: chatWidth => set({ chatWidth }),
  setChatAttach: chatAttach => set({ chatAttach }),
  setChatDraft: chatDraft => set({ chatDraft }),
  setChatScopePin: chatScopePin => set({ chatScopePin }),
  // An id that is there already returns the same state: no duplicate arises, and subscribers
  // aren't notified.
  addChatPinned: id =>
    set(state =>
      state.chatPinned.includes(id) ? state : { chatPinned: [...state.chatPinned, id] },
    ),
  removeChatPinned: id =>
    set(state => ({ chatPinned: state.chatPinned.filter(pinned => pinned !== id) })),
})
