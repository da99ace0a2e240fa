import { useEffect } from 'react'
import { useAppStore } from '../shell'
import { hydrateChatHistory } from './chat-hydration'
import { ChatPanel } from './chat-panel'

// Beside the work area, which makes room for it. It isn't loaded when it is opened: what is typed
// right after its key would go to the page.
export function AssistantPanel() {
  const isOpen = useAppStore(state => state.chatOpen)
  // Once more, when it failed before.
  useEffect(() => {
    if (isOpen) void hydrateChatHistory()
  }, [isOpen])
  return isOpen && <ChatPanel />
}
