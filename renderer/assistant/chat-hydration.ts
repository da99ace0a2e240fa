import type { ChatHistory } from '../../shared/channels/chat'
import { useAppStore } from '../shell'
import { invoke } from '../ui'
import { chatScope } from './chat-scope'
import { useChatStore } from './chat-store'

// Early versions kept the conversations in the page.
const LEGACY_KEY = 'zelkora-chat'

// Null: there is nothing worth taking over.
function readLegacyLocalStorage(): ChatHistory | null {
  try {
    const { state } = JSON.parse(localStorage.getItem(LEGACY_KEY) || 'null') ?? {}
    const { messagesByProject = {}, modeByProject = {} } = (state ?? {}) as Partial<ChatHistory>
    const hasMessages = Object.values(messagesByProject).some(messages => messages.length > 0)
    return hasMessages ? { messagesByProject, modeByProject } : null
  } catch {
    return null
  }
}

// What a window with an open store needs of the conversations: the one on the screen, and whether
// others have something to decide.
export async function readChats(): Promise<void> {
  const { historyEpoch } = useChatStore.getState()
  const shown = useAppStore.getState().chatOpen && loadConversation(chatScope().chatKey)
  try {
    const waitingKeys = await invoke('chat:waiting-proposals')
    if (useChatStore.getState().historyEpoch === historyEpoch)
      useChatStore.setState({ waitingKeys })
  } catch (error) {
    console.error('Waiting proposals could not be read:', error)
  }
  await shown
}

// A failure leaves it empty until the next try.
export async function loadConversation(chatKey: string): Promise<void> {
  if (!useChatStore.getState().loadedKeys.has(chatKey)) await reloadConversation(chatKey)
}

// Replaces what is shown. When it fails, that stays.
export async function reloadConversation(chatKey: string): Promise<void> {
  const { beginHistoryRead, endHistoryRead, hydrate } = useChatStore.getState()
  const epoch = beginHistoryRead()
  try {
    let history = await invoke('chat:history-load', { projectKey: chatKey })
    const legacy = history.empty ? readLegacyLocalStorage() : null
    if (legacy) {
      await invoke('chat:history-import', legacy)
      history = await invoke('chat:history-load', { projectKey: chatKey })
    }
    // Only now: after a failed import the old copy is the only one.
    removeLegacyLocalStorage()
    hydrate(epoch, chatKey, history)
  } catch (error) {
    console.error('Chat history hydration failed:', error)
  } finally {
    endHistoryRead()
  }
}

function removeLegacyLocalStorage(): void {
  try {
    localStorage.removeItem(LEGACY_KEY)
  } catch {
    // Tried again at the next start.
  }
}
