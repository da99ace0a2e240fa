import { matchesChatHotkey, registerArea, useAppStore } from '../shell'
import { invoke, on } from '../ui'
import { AssistantButton } from './assistant-button'
import { hydrateChatHistory } from './chat-hydration'
import { useChatStore } from './chat-store'
import { explainSelection } from './explain-selection'

registerArea({
  id: 'assistant',
  topbarButton: AssistantButton,
  palette: [
    {
      id: 'view-toggle-chat',
      group: 'view',
      title: 'palette.toggleChat',
      hotkey: { action: 'hotkeys.global.assistant', matches: matchesChatHotkey },
      run: () => useAppStore.getState().toggleChat(),
    },
    {
      id: 'explain-selection',
      group: 'tools',
      title: 'palette.explainSelection',
      isApplicable: ({ activeTabType }) => activeTabType === 'code',
      run: explainSelection,
    },
  ],
  whenOpen: () => void hydrateChatHistory(invoke),
  listen: withdrawShownHistory,
})

// What must not be shown any longer once the store is locked or replaced, or once other
// answers are hidden.
function withdrawShownHistory(): () => void {
  const withdraw = () => useChatStore.getState().revokeShownHistory()
  const readAgain = () => {
    withdraw()
    void hydrateChatHistory(invoke)
  }
  const stops = [
    on('chat:masking-changed', readAgain),
    on('storage:locked', withdraw),
    on('data:cleared', withdraw),
    on('data:restored', readAgain),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
