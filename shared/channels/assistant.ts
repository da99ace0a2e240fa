import { request } from './channel'

export interface AssistantMode {
  id: string
  label: string
  placeholder: string
  promptHint: string
  iconName: string
  enabled: boolean
  order: number
  builtin: boolean
  behavioral: boolean
}

export interface AssistantModesState {
  // What the user changed of a built-in mode, by its id.
  overrides: Record<
    string,
    Partial<Pick<AssistantMode, 'label' | 'placeholder' | 'promptHint' | 'enabled' | 'order'>>
  >
  custom: AssistantMode[]
}

// What can't be read is never taken for an empty value: it would be written over.
interface ConfigPart<Value> {
  status: 'ok' | 'unreadable'
  value: Value
}

export interface AssistantConfig {
  persona: ConfigPart<string>
  modesState: ConfigPart<AssistantModesState>
}

export const assistantChannels = {
  'assistant:get-config': request().answers<AssistantConfig>(),
}
