import { z } from 'zod'
import { type AppSettings, PageSettingsSchema } from '../settings/record'
import { request } from './channel'

const all = PageSettingsSchema.shape
const llm = all.llm.shape
const backup = all.backup.unwrap().shape

// What pages may write. Keys that don't stand here are dropped.
const SettingsPatchSchema = z
  .object({
    ...withoutDefaults(all),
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
    editor: z.strictObject(withoutDefaults(all.editor.unwrap().shape)),
    // The capture window saves its target project itself.
    capture: z.object({ hotkey: z.string().optional() }),
  })
  .partial()
export type SettingsPatch = z.infer<typeof SettingsPatchSchema>

const SettingsSavePayload = SettingsPatchSchema.extend({
  // What the changed settings were before: only what differs is written. A scalar needs none.
  began: SettingsPatchSchema.optional(),
})
export type SettingsSave = z.infer<typeof SettingsSavePayload>

// Of a connection test. `error` is a whole sentence for the user.
export type LlmTestReply =
  | { ok: true; endpoint?: string; models?: string[]; modelUsed?: string }
  | { ok: false; error: string }

export const settingsChannels = {
  'settings:get': request().answers<AppSettings>(),
  'settings:save': request(SettingsSavePayload).answers<void>(),
  // The assistant's own prompt; "" when there is none.
  'settings:get-llm-prompt': request().answers<{ content: string; filePath: string }>(),
  'settings:save-llm-prompt': request(
    // `began`: what the user has changed.
    z.object({ content: z.string(), began: z.string().optional() }),
  ).answers<void>(),
  // Tries a connection that isn't stored yet, at the stored address. `listOnly`: asks for the
  // models alone.
  'settings:test-llm': request(
    z.object({ llm: SettingsPatchSchema.shape.llm.unwrap(), listOnly: z.literal(true).optional() }),
  ).answers<LlmTestReply>(),
}

export interface SettingsEvents {
  // The stored connection of the assistant changed: pages read it again.
  'settings:llm-changed': undefined
  // Somebody has changed the columns of a board, and no card had to move.
  'settings:columns-changed': undefined
  // Somebody has changed the levels of priority.
  'settings:priorities-changed': undefined
}

type WithoutDefault<Schema> = Schema extends z.ZodDefault<infer Own> | z.ZodPrefault<infer Own>
  ? Own
  : Schema

// An absent key must not come back as its default and overwrite what is stored.
function withoutDefaults<Shape extends z.ZodRawShape>(shape: Shape) {
  const fields = Object.entries(shape).map(([key, schema]) => {
    const hasDefault = schema instanceof z.ZodDefault || schema instanceof z.ZodPrefault
    return [key, hasDefault ? schema.unwrap() : schema]
  })
  // `fromEntries` forgets which field has which schema.
  return Object.fromEntries(fields) as { [Key in keyof Shape]: WithoutDefault<Shape[Key]> }
}
