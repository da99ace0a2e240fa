import { useAppStore } from '../shell'
import { invoke } from '../ui'
import { chatScope } from './chat-scope'
import { useChatStore } from './chat-store'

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
    hydrate(epoch, chatKey, await invoke('chat:history-load', { projectKey: chatKey }))
  } catch (error) {
    console.error('Chat history hydration failed:', error)
  } finally {
    endHistoryRead()
  }
}
