import { z } from 'zod'
import { type AppSettings, AppSettingsSchema } from '../settings/record'
import { request } from './channel'

const all = AppSettingsSchema.shape
const llm = all.llm.shape
const backup = all.backup.unwrap().shape
const editor = all.editor.unwrap().shape

// What pages may write, without the record's defaults: an absent key must not
// come back as its default and overwrite what is stored. Keys that don't stand
// here are dropped: they have their own channels or belong to the backend.
const SettingsPatchSchema = z
  .object({
    // The two addresses are missing on purpose: a page that could set them
    // could send the key elsewhere.
    llm: z
      .strictObject({
        provider: llm.provider.unwrap(),
        apiKey: llm.apiKey.unwrap(),
        model: llm.model.unwrap(),
        useProxy: llm.useProxy.unwrap(),
        chatHistoryLimit: llm.chatHistoryLimit.unwrap(),
        contextTokenBudget: llm.contextTokenBudget.unwrap(),
        agentStepLimit: llm.agentStepLimit.unwrap(),
      })
      .partial(),
    backup: z
      .strictObject({
        enabled: backup.enabled.unwrap(),
        intervalHours: backup.intervalHours.unwrap(),
        keepCount: backup.keepCount.unwrap(),
      })
      .partial(),
    editor: z.strictObject({
      spellcheckEnabled: editor.spellcheckEnabled.unwrap(),
      spellcheckLanguages: editor.spellcheckLanguages.unwrap(),
      typographyEnabled: editor.typographyEnabled.unwrap(),
      layoutWidth: editor.layoutWidth.unwrap(),
      codeFontFamily: editor.codeFontFamily,
    }),
    // The capture window saves its target project itself.
    capture: z.object({ hotkey: z.string().optional() }),
    calendar: all.calendar.unwrap(),
    recent: all.recent.unwrap(),
    sidebar: all.sidebar.unwrap(),
    notifications: all.notifications.unwrap(),
    storage: all.storage.unwrap(),
    files: all.files.unwrap(),
    tray: all.tray.unwrap(),
    priorities: all.priorities.unwrap(),
    kanbanBySpace: all.kanbanBySpace.unwrap(),
    kanbanColumnsByProject: all.kanbanColumnsByProject.unwrap(),
    kanbanHideCompletedChecklist: all.kanbanHideCompletedChecklist.unwrap(),
    kanbanDoneDisplay: all.kanbanDoneDisplay.unwrap(),
    kanbanDoneHideDays: all.kanbanDoneHideDays.unwrap(),
    navControlsVisible: all.navControlsVisible.unwrap(),
    splitRatio: all.splitRatio.unwrap(),
    splitOrientation: all.splitOrientation.unwrap(),
    theme: all.theme.unwrap(),
    uiZoom: all.uiZoom.unwrap(),
    uiLocale: all.uiLocale.unwrap(),
    onboardingComplete: all.onboardingComplete.unwrap(),
    changelogSeenVersion: all.changelogSeenVersion.unwrap(),
    activeSpaceId: all.activeSpaceId.unwrap(),
    defaultSpaceName: all.defaultSpaceName.unwrap(),
    updateMode: all.updateMode.unwrap(),
  })
  .partial()
export type SettingsPatch = z.infer<typeof SettingsPatchSchema>

// Of a connection test. `error` is a whole sentence for the user.
export type LlmTestReply =
  | { ok: true; endpoint?: string; models?: string[]; modelUsed?: string }
  | { ok: false; error: string }

export const settingsChannels = {
  'settings:get': request().answers<AppSettings>(),
  'settings:save': request(SettingsPatchSchema).answers<void>(),
  // The assistant's own prompt; "" when there is none.
  'settings:get-llm-prompt': request().answers<{ content: string; filePath: string }>(),
  'settings:save-llm-prompt': request(z.object({ content: z.string() })).answers<void>(),
  // Tries a connection that isn't stored yet, at the stored address. `listOnly`: asks for the
  // models alone.
  'settings:test-llm': request(
    z.object({ llm: SettingsPatchSchema.shape.llm.unwrap(), listOnly: z.literal(true).optional() }),
  ).answers<LlmTestReply>(),
}

export interface SettingsEvents {
  // The stored connection of the assistant changed: pages read it again.
  'settings:llm-changed': undefined
}
