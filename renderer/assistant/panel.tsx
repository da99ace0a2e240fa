import { lazy, Suspense } from 'react'
import { useAppStore } from '../shell'

const ChatPanel = lazy(async () => ({ default: (await import('./chat-panel')).ChatPanel }))

// Beside the work area, which makes room for it.
export function AssistantPanel() {
  const isOpen = useAppStore(state => state.chatOpen)
  return (
    isOpen && (
      <Suspense fallback={null}>
        <ChatPanel />
      </Suspense>
    )
  )
}
