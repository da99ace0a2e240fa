import {
  type AssistantMode,
  type AssistantModesState,
  isBuiltinMode,
  type ModeOverride,
} from '../../../shared/assistant/modes'

// Of a built-in mode only what differs is kept, so that its other texts follow the program.

export type ModePatch = ModeOverride & { iconName?: string }

export function editMode(
  state: AssistantModesState,
  id: string,
  patch: ModePatch,
): AssistantModesState {
  if (isBuiltinMode(id)) {
    const { iconName: _, ...own } = patch
    const override = { ...state.overrides[id], ...own }
    return { ...state, overrides: { ...state.overrides, [id]: override } }
  }
  const custom = state.custom.map(mode => (mode.id === id ? { ...mode, ...patch } : mode))
  return { ...state, custom }
}

// Back to what it was at first; one that the user made goes.
export function dropMode(state: AssistantModesState, id: string): AssistantModesState {
  if (!isBuiltinMode(id)) return { ...state, custom: state.custom.filter(mode => mode.id !== id) }
  const { [id]: _, ...overrides } = state.overrides
  return { ...state, overrides }
}

export function addMode(
  state: AssistantModesState,
  mode: Pick<AssistantMode, 'id' | 'label' | 'order'>,
): AssistantModesState {
  const added: AssistantMode = {
    ...mode,
    iconName: 'Sparkles',
    placeholder: '',
    promptHint: '',
    behavioral: false,
    builtin: false,
    enabled: true,
  }
  return { ...state, custom: [...state.custom, added] }
}

export function canReset(state: AssistantModesState, id: string): boolean {
  return isBuiltinMode(id) && Object.keys(state.overrides[id] ?? {}).length > 0
}
