/*
 * Holds the modes on offer and works out which one a chat has. The stored choice is checked
 * against the current list at every read, and a wanted one before it is written, so what is stored
 * may lag behind the list until the next choice.
 */
import { create } from 'zustand'
import { type AssistantMode, availableModes, normalizeAgainst } from '../../shared/assistant/modes'
import { invoke } from '../ui'
import { useChatStore } from './chat-store'
import { persistMode, trackWrite } from './chat-writes'

// What the user can pick from, in the order of the lists.
export const useModeStore = create<{ modes: readonly AssistantMode[] }>(() => ({
  modes: availableModes(null),
}))

export async function loadModes(): Promise<void> {
  try {
    const { modesState } = await invoke('assistant:get-config')
    // A state that isn't ok gives the list that the store starts with. If the call itself fails,
    // the list stays as it was.
    const stored = modesState.status === 'ok' ? modesState.value : null
    useModeStore.setState({ modes: availableModes(stored) })
  } catch (error) {
    console.error('Assistant config load failed:', error)
  }
}

export function modeOf(chatKey: string): string {
  const stored = useChatStore.getState().modeByProject[chatKey]
  return normalizeAgainst(stored, useModeStore.getState().modes)
}

export function useMode(chatKey: string): string {
  const stored = useChatStore(state => state.modeByProject[chatKey])
  return normalizeAgainst(
    stored,
    useModeStore(state => state.modes),
  )
}

export function setMode(chatKey: string, wanted: string): void {
  const mode = normalizeAgainst(wanted, useModeStore.getState().modes)
  // The choice shows at once, without waiting for the write.
  useChatStore.setState(({ modeByProject }) => ({
    modeByProject: { ...modeByProject, [chatKey]: mode },
  }))
  trackWrite({ kind: 'mode', projectKey: chatKey, mode }, persistMode(chatKey, mode))
}
