import { useAppStore } from '../shell'
import { ChatPanel } from './chat-panel'

// Beside the work area, which makes room for it. It isn't loaded when it is opened: what is typed
// right after its key would go to the page.
export function AssistantPanel() {
  const isOpen = useAppStore(state => state.chatOpen)
  return isOpen && <ChatPanel />
}
