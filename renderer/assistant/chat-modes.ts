import type { MessageKey } from '../../shared/messages'
import { t } from '../../shared/translate'

// A way in which the assistant works: what the composer shows, and what the model is told.
export interface ChatMode {
  id: string
  label: string
  // A name of the icon set.
  iconName: string
  placeholder: string
  promptHint: string
  // Works in several steps and proposes a batch of changes.
  behavioral?: boolean
}

export interface AssistantMode extends ChatMode {
  behavioral: boolean
  builtin: boolean
  enabled: boolean
  order: number
}

// The Russian texts are the stored ones. Those that the user left alone are shown in the
// language of the interface.
export const CHAT_MODES: readonly ChatMode[] = [
  builtinMode('ask', 'MessageCircle'),
  builtinMode('capture', 'FilePlus'),
  { ...builtinMode('agent', 'Bot'), behavioral: true },
]

export const MODE_BY_ID: ReadonlyMap<string, ChatMode> = new Map(
  CHAT_MODES.map(mode => [mode.id, mode]),
)

// The agent waits until the user switches it on.
export const BUILTIN_ASSISTANT_MODES: readonly AssistantMode[] = CHAT_MODES.map((mode, order) => ({
  ...mode,
  behavioral: mode.behavioral ?? false,
  builtin: true,
  enabled: mode.id !== 'agent',
  order,
}))

// Only then is there anything to pick.
export function hasBehavioralMode(
  modes: readonly Pick<AssistantMode, 'enabled' | 'behavioral'>[],
): boolean {
  return modes.some(mode => mode.enabled && mode.behavioral)
}

function builtinMode(id: 'ask' | 'capture' | 'agent', iconName: string): ChatMode {
  const text = (part: 'label' | 'placeholder' | 'hint') =>
    t('ru', `chatMode.${id}.${part}` satisfies MessageKey)
  return {
    id,
    label: text('label'),
    iconName,
    placeholder: text('placeholder'),
    promptHint: text('hint'),
  }
}
