/*
 * Registers the assistant with the shell: its panel, its topbar button, its palette commands, and
 * what runs on opening, while listening and before exit. Opening starts the reads of chats, modes
 * and model settings. Listening then reacts to events that withdraw what is shown: it empties the
 * chat store, and hides or forgets the answers in progress.
 */
import { localizeChatMode } from '../../shared/assistant/modes'
import { matchesChatHotkey, type PaletteEntry, registerArea, useAppStore } from '../shell'
import { on } from '../ui'
import { AssistantButton } from './assistant-button'
import { readChats } from './chat-hydration'
import { chatScope } from './chat-scope'
import { useChatStore } from './chat-store'
import { keepAnswers } from './chat-turn'
import { explainSelection } from './explain-selection'
import { loadLlmConfig } from './llm-config-store'
import { loadModes, setMode, useModeStore } from './mode-store'
import { AssistantPanel } from './panel'
import { forgetTurns, hideLiveAnswers } from './turn-store'

registerArea({
  id: 'assistant',
  view: AssistantPanel,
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
  changingPalette: modeCommands,
  beforeExit: keepAnswers,
  whenOpen() {
    // The three reads run side by side; none waits for another.
    void readChats()
    void loadModes()
    void loadLlmConfig()
  },
  listen() {
    const stops = [...followHistory(), on('settings:llm-changed', loadLlmConfig)]
    return () => {
      for (const stop of stops) stop()
    }
  },
})

function modeCommands(): readonly PaletteEntry[] {
  return useModeStore.getState().modes.map(mode => ({
    id: `assistant-mode-${mode.id}`,
    group: 'view',
    title: t => t('palette.assistantMode', { mode: localizeChatMode(mode, t).label }),
    run() {
      setMode(chatScope().chatKey, mode.id)
      // Toggling would close a panel that is open already, hence the check.
      const { chatOpen, toggleChat } = useAppStore.getState()
      if (!chatOpen) toggleChat()
    },
  }))
}

// What must not be shown any longer once the store is locked, or once other answers are hidden.
function followHistory() {
  const { revokeShownHistory } = useChatStore.getState()
  const forget = () => {
    revokeShownHistory()
    forgetTurns()
  }
  return [
    on('chat:masking-changed', () => {
      // The withdrawal has to come first: it raises the epoch, and `readChats` notes the epoch at
      // its start. The other way round, its result would be dropped as outdated.
      revokeShownHistory()
      hideLiveAnswers()
      void readChats()
    }),
    on('storage:locked', lock => {
      // A lock without a payload counts as one that ends everything.
      if (!lock?.goesOn) return forget()
      revokeShownHistory()
      hideLiveAnswers()
    }),
  ]
}
