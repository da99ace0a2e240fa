import { create } from 'zustand'
import {
  resolveKanbanDoneDisplay,
  resolveKanbanDoneHideDays,
} from '../../shared/board/done-display'
import {
  hasEmptyPriorityLabels,
  normalizePrioritySettings,
  sanitizePrioritySettingsForSave,
} from '../../shared/board/priorities'
import { type SettingsSave, settingsChannels } from '../../shared/channels/settings'
import type { AppSettings } from '../../shared/settings/record'
import {
  changeUnsaved,
  createDebouncedSettingsWriter,
  onlyFields,
  registerPendingSettingsFlush,
  settleUnsaved,
  showSettings,
  withUnsaved,
} from '../shell'
import { invoke } from '../ui'
import { type DraftFields, isCalendarRangeValid, patchOf } from './stored-fields'

// The settings as the dialog shows them: what is stored, with what the user changed and isn't
// stored yet laid over it. Only the latter is ever written, so a value that others have written
// meanwhile stands, and no answer that comes late undoes a change.

export type SettingsSaveStatus = 'saved' | 'invalid' | 'error'

interface DraftState {
  stored: AppSettings | null
  changed: Partial<DraftFields>
  // What that was changed from: others may write the same setting.
  began: Partial<DraftFields>
  // The assistant's key belongs to the server that it was typed for. Sent along with another
  // change, that of the former server would reach the next one.
  isKeyTyped: boolean
  status: SettingsSaveStatus | null
}

export const useDraft = create<DraftState>(() => ({
  stored: null,
  changed: {},
  began: {},
  isKeyTyped: false,
  status: null,
}))

export function draftOf({ stored, changed, began }: DraftState): AppSettings | null {
  return stored && withUnsaved(stored, { began, mine: changed })
}

export async function readSettings(): Promise<void> {
  const settings = await invoke('settings:get')
  useDraft.setState({
    stored: {
      ...settings,
      priorities: normalizePrioritySettings(settings.priorities),
      kanbanDoneDisplay: resolveKanbanDoneDisplay(settings.kanbanDoneDisplay),
      kanbanDoneHideDays: resolveKanbanDoneHideDays(settings.kanbanDoneHideDays),
    },
  })
}

// Another window may have changed them. What is changed here and isn't stored yet stands.
export async function readPriorities(): Promise<void> {
  await readSettings()
  showComplete(onlyFields(draftOf(useDraft.getState()) ?? {}, ['priorities']))
}

export type SettingsChange = Partial<DraftFields> | ((now: AppSettings) => Partial<DraftFields>)

export function changeSettings(change: SettingsChange): void {
  const now = draftOf(useDraft.getState())
  if (!now) return
  const patch = typeof change === 'function' ? change(now) : change
  const isNewKey = patch.llm !== undefined && patch.llm.apiKey !== now.llm.apiKey
  useDraft.setState(({ changed, began, isKeyTyped, stored }) => {
    const unsaved = changeUnsaved<DraftFields>({ began, mine: changed }, stored ?? {}, patch)
    return {
      changed: unsaved.mine,
      began: unsaved.began,
      isKeyTyped: isKeyTyped || isNewKey,
    }
  })
  showComplete(patch)
  writer.arm(saveChanges)
}

const SAVE_DELAY_MS = 500
const writer = createDebouncedSettingsWriter(SAVE_DELAY_MS)

// Leaving the program waits for it. What isn't valid holds nothing up.
registerPendingSettingsFlush('settings-modal-draft', saveNow)

// With what is changed by then, once the saves before it are through.
export function saveNow(): Promise<void> {
  writer.cancel()
  return writer.write(saveChanges)
}

async function saveChanges(): Promise<void> {
  const { began, changed, isKeyTyped } = useDraft.getState()
  if (Object.keys(changed).length === 0) return
  const incomplete = incompletePart(changed)
  const complete = withoutSame(changed, incomplete)
  try {
    if (Object.keys(complete).length > 0) {
      await invoke('settings:save', {
        ...patchOf(complete, isKeyTyped),
        ...beganOf(complete, began),
      })
    }
  } catch (error) {
    useDraft.setState({ status: 'error' })
    throw error
  }
  // What was changed again since then waits for the next save.
  useDraft.setState(state => {
    const unsaved = { began: state.began, mine: state.changed }
    const left = settleUnsaved(unsaved, { began, mine: complete })
    return {
      stored: state.stored && { ...state.stored, ...complete },
      changed: left.mine,
      began: left.began,
      isKeyTyped: state.isKeyTyped && state.changed.llm !== complete.llm,
      status: Object.keys(incomplete).length > 0 ? 'invalid' : 'saved',
    }
  })
  // With what others have written there. What can't be read now the next refresh brings.
  await readSettings().catch(() => {})
  // A refresh in between may have brought the old values back.
  const shown = draftOf(useDraft.getState()) ?? {}
  showComplete(onlyFields(shown, fieldsOf({ ...complete, ...useDraft.getState().changed })))
}

// Only lists and blocks can be changed in part.
function beganOf(
  complete: Partial<DraftFields>,
  began: Partial<DraftFields>,
): Pick<SettingsSave, 'began'> {
  const blocks = fieldsOf(complete).filter(field => typeof began[field] === 'object')
  return blocks.length > 0 ? { began: patchOf(onlyFields(began, blocks), false) } : {}
}

function fieldsOf(fields: Partial<DraftFields>): (keyof DraftFields)[] {
  return Object.keys(fields) as (keyof DraftFields)[]
}

function showComplete(fields: Partial<DraftFields>): void {
  showSettings(withoutSame(fields, incompletePart(fields)))
}

// Waits until the user has finished it. The rest is stored without it: he may leave the program.
function incompletePart(fields: Partial<DraftFields>): Partial<DraftFields> {
  const { calendar, priorities } = fields
  return {
    ...onlyFields(fields, fieldsOf(fields).filter(isRefused)),
    ...(calendar && !isCalendarRangeValid(calendar) && { calendar }),
    ...(hasEmptyPriorityLabels(priorities) && { priorities }),
  }

  // The backend would store none of what comes with it.
  function isRefused(field: keyof DraftFields): boolean {
    const patch = patchOf(onlyFields(fields, [field]), true)
    return !settingsChannels['settings:save'].payload.safeParse(patch).success
  }
}

// Levels without a name get one when nobody is there any more to give it.
export function nameEmptyPriorities(): void {
  const { priorities } = useDraft.getState().changed
  if (!hasEmptyPriorityLabels(priorities)) return
  changeSettings({ priorities: sanitizePrioritySettingsForSave(priorities) })
}

function withoutSame<Fields extends object>(fields: Fields, others: Fields): Fields {
  const left = Object.entries(fields).filter(
    ([field, value]) => value !== others[field as keyof Fields],
  )
  return Object.fromEntries(left) as Fields
}
