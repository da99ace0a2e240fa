import { z } from 'zod'
import { cappedText } from '../payload-caps'
import { type MessageKey, type Translate, t } from '../translate'

// A way in which the assistant works: what the composer shows, and what the model is told.

const modeId = cappedText(128, 'режим чата длиннее допустимого').min(1)
const shortText = cappedText(1_000, 'название режима длиннее допустимого')
const hint = cappedText(1_000_000, 'инструкция режима длиннее допустимого')

export const AssistantModeSchema = z.object({
  id: modeId,
  label: shortText,
  // A name of the icon set.
  iconName: shortText,
  placeholder: shortText,
  promptHint: hint,
  // Works in several steps and proposes a batch of changes. Only a built-in mode does.
  behavioral: z.boolean(),
  builtin: z.boolean(),
  enabled: z.boolean(),
  order: z.number(),
})
export type AssistantMode = z.infer<typeof AssistantModeSchema>

const BUILTIN_IDS = ['ask', 'capture', 'agent'] as const
type BuiltinId = (typeof BUILTIN_IDS)[number]

const ModeOverrideSchema = AssistantModeSchema.pick({
  label: true,
  placeholder: true,
  promptHint: true,
  enabled: true,
  order: true,
}).partial()
export type ModeOverride = z.infer<typeof ModeOverrideSchema>

export const AssistantModesStateSchema = z.object({
  // What the user changed of the built-in modes.
  overrides: z.partialRecord(z.enum(BUILTIN_IDS), ModeOverrideSchema),
  custom: z.array(
    AssistantModeSchema.transform(mode => ({ ...mode, builtin: false, behavioral: false })),
  ),
})
export type AssistantModesState = z.infer<typeof AssistantModesStateSchema>

export const EMPTY_MODES: AssistantModesState = { overrides: {}, custom: [] }

// The Russian texts are the stored ones. Those that the user left alone are shown in the
// language of the interface.
export const BUILTIN_ASSISTANT_MODES: readonly AssistantMode[] = [
  builtinMode('ask', 'MessageCircle', 0),
  builtinMode('capture', 'FilePlus', 1),
  // Waits until the user switches it on.
  { ...builtinMode('agent', 'Bot', 2), behavioral: true, enabled: false },
]

export function isBuiltinMode(id: string): id is BuiltinId {
  return (BUILTIN_IDS as readonly string[]).includes(id)
}

// Every mode, in the order in which lists show them.
export function resolveModes(state: Partial<AssistantModesState> | null): AssistantMode[] {
  const { overrides = {}, custom = [] } = state ?? {}
  const builtin = BUILTIN_ASSISTANT_MODES.map(mode => ({
    ...mode,
    ...overrides[mode.id as BuiltinId],
  }))
  const own = custom.map(mode => ({ ...mode, builtin: false, behavioral: false }))
  return [...builtin, ...own].sort((a, b) => a.order - b.order)
}

// What the user can pick. There is always something.
export function availableModes(state: Partial<AssistantModesState> | null): AssistantMode[] {
  const enabled = resolveModes(state).filter(mode => mode.enabled)
  return enabled.length > 0 ? enabled : BUILTIN_ASSISTANT_MODES.filter(mode => mode.enabled)
}

export function localizeChatMode(mode: AssistantMode, translate: Translate): AssistantMode {
  const original = BUILTIN_ASSISTANT_MODES.find(each => each.id === mode.id)
  if (!original) return mode
  const { id } = mode
  const shown = (text: string, stored: string, key: string) =>
    text === stored ? translate(key as MessageKey) : text
  return {
    ...mode,
    label: shown(mode.label, original.label, `chatMode.${id}.label`),
    placeholder: shown(mode.placeholder, original.placeholder, `chatMode.${id}.placeholder`),
    promptHint: shown(mode.promptHint, original.promptHint, `chatMode.${id}.hint`),
  }
}

export function normalizeAgainst(
  mode: string | null | undefined,
  modes: readonly Pick<AssistantMode, 'id'>[],
): string {
  if (mode && modes.some(each => each.id === mode)) return mode
  return modes[0]?.id ?? 'ask'
}

// Only then is there anything to pick.
export function hasBehavioralMode(
  modes: readonly Pick<AssistantMode, 'enabled' | 'behavioral'>[],
): boolean {
  return modes.some(mode => mode.enabled && mode.behavioral)
}

function builtinMode(id: BuiltinId, iconName: string, order: number): AssistantMode {
  const text = (part: 'label' | 'placeholder' | 'hint') =>
    t('ru', `chatMode.${id}.${part}` satisfies MessageKey)
  return {
    id,
    label: text('label'),
    iconName,
    placeholder: text('placeholder'),
    promptHint: text('hint'),
    behavioral: false,
    builtin: true,
    enabled: true,
    order,
  }
}
