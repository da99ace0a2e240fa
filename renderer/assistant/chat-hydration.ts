import type { ChatHistory } from '../../shared/channels/chat'
import { invoke } from '../ui'
import { useChatStore } from './chat-store'

// Early versions kept the conversations in the page.
const LEGACY_KEY = 'zelkora-chat'

// Null: there is nothing worth taking over.
export function readLegacyLocalStorage(): ChatHistory | null {
  try {
    const { state } = JSON.parse(localStorage.getItem(LEGACY_KEY) || 'null') ?? {}
    const { messagesByProject = {}, modeByProject = {} } = (state ?? {}) as Partial<ChatHistory>
    const hasMessages = Object.values(messagesByProject).some(messages => messages.length > 0)
    return hasMessages ? { messagesByProject, modeByProject } : null
  } catch {
    return null
  }
}

// Loads the history once the store can be read. A failure leaves the chat empty until
// the next try.
export async function hydrateChatHistory(): Promise<void> {
  const { beginHistoryRead, endHistoryRead, hydrate, hydrated } = useChatStore.getState()
  if (hydrated) return
  const epoch = beginHistoryRead()
  try {
    let history = await invoke('chat:history-load')
    const legacy = history.empty ? readLegacyLocalStorage() : null
    if (legacy) {
      await invoke('chat:history-import', legacy)
      history = await invoke('chat:history-load')
    }
    // Only now: after a failed import the old copy is the only one.
    removeLegacyLocalStorage()
    hydrate(epoch, history)
  } catch (error) {
    console.error('Chat history hydration failed:', error)
  } finally {
    endHistoryRead()
  }
}

// Replaces what is shown. When it fails, that stays.
export async function reloadHistory(): Promise<void> {
  const { beginHistoryRead, endHistoryRead, hydrate } = useChatStore.getState()
  const epoch = beginHistoryRead()
  try {
    hydrate(epoch, await invoke('chat:history-load'))
  } catch (error) {
    console.error('Chat history reload failed:', error)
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
