/*
 * Describes the program's settings as zod schemas and derives the TypeScript types from them. The
 * blocks are put together in PageSettingsSchema, which AppSettingsSchema extends with the fields
 * that pages don't write through it. Parsing fills in what a record leaves out, down into the
 * nested blocks. A value of the wrong form makes the parse fail, except in the few fields with a
 * `catch`, which take a substitute instead.
 */
import { z } from 'zod'
import { SemverSchema } from '../app/changelog'
import { KanbanSettingsSchema } from '../board/columns'
import { KanbanDoneDisplaySchema, resolveKanbanDoneDisplay } from '../board/done-display'
import { PrioritySettingsSchema } from '../board/priorities'
import { INGRESS_EXTENSION_IDS_MAX } from '../limits'
import { countOverflow, failFastArray, withPayloadCap } from '../payload-caps'
import { KanbanBySpaceSchema, KanbanColumnsByProjectSchema } from '../projects/spaces'
import { type ItemType, ItemTypeSchema, normalizeItemType } from '../records'
import { UI_ZOOM_MAX, UI_ZOOM_MIN } from './ui-zoom'

// Every setting of the program. Block defaults are given with `prefault`, so
// that they are parsed themselves and their fields get their own defaults.

const ThemeIdSchema = z.enum(['system', 'dark', 'light'])
export type ThemeId = z.infer<typeof ThemeIdSchema>

/**
 * The schema and the type are both made from this list, so a language added here is accepted by
 * both.
 */
export const LOCALES = ['ru', 'en'] as const
const LocaleSchema = z.enum(LOCALES)
export type Locale = (typeof LOCALES)[number]
export const DEFAULT_LOCALE: Locale = 'ru'

// For what a browser has kept; null when it isn't a language of the program.
export function localeIn(text: string | null): Locale | null {
  return LOCALES.find(locale => locale === text) ?? null
}

/**
 * This list has no `catch`: a stored name that isn't in it fails the parse of the record. Removing
 * an entry therefore affects records that still use it.
 */
const LlmProviderSchema = z.enum([
  'openai',
  'deepseek',
  'anthropic',
  'openrouter',
  'ollama',
  'gigachat',
  'yandexgpt',
  'custom',
])
export type LlmProvider = z.infer<typeof LlmProviderSchema>

/**
 * PageSettingsSchema gives this block no `prefault`, unlike `calendar` or `editor`. A record must
 * contain `llm`, if only as an empty object, from which the defaults here are filled in.
 */
const LlmSettingsSchema = z.object({
  provider: LlmProviderSchema.default('openai'),
  endpoint: z.string().optional(), // absent: the provider's own address
  apiKey: z.string().optional(), // of the server that requests go to now
  keys: z.record(z.string(), z.string()).optional(), // all of them, by server; no page gets them
  model: z.string().default('gpt-5-mini'),
  useProxy: z.boolean().optional(),
  proxyEndpoint: z.string().optional(),
  chatHistoryLimit: z.literal([4, 8, 16, 32]).optional(),
  contextTokenBudget: z.int().positive().default(24_000),
  agentStepLimit: z.int().min(1).max(20).default(8),
})
export type LlmSettings = z.infer<typeof LlmSettingsSchema>

/**
 * Tests the form and not the range: two digits, a colon, two digits. So 24:00 is accepted as the
 * end of a day, while 8:00 without its zero is refused.
 */
const TimeSchema = z.string().regex(/^\d{2}:\d{2}$/, 'Expected HH:mm')

/**
 * Only weekendMode is `as const`: it has to be one of the enum's words and not any string, while
 * the list of days has to stay a mutable array for the schema's default.
 */
export const DEFAULT_CALENDAR_SETTINGS = {
  workDayStart: '08:00',
  workDayEnd: '20:00',
  weekendMode: 'highlight' as const,
  weekendDays: [0, 6], // 0 is Sunday
}
/**
 * The comparison sees the block with its defaults filled in. A record that sets only workDayStart
 * to 21:00 is refused, since 1260 minutes come after the default end at 1200. Equal times are
 * refused too.
 */
const CalendarSettingsSchema = z
  .object({
    workDayStart: TimeSchema.default(DEFAULT_CALENDAR_SETTINGS.workDayStart),
    workDayEnd: TimeSchema.default(DEFAULT_CALENDAR_SETTINGS.workDayEnd),
    weekendMode: z
      .enum(['normal', 'highlight', 'hide'])
      .default(DEFAULT_CALENDAR_SETTINGS.weekendMode),
    weekendDays: z.array(z.int().min(0).max(6)).default(DEFAULT_CALENDAR_SETTINGS.weekendDays),
  })
  .refine(({ workDayStart, workDayEnd }) => minutesOf(workDayEnd) > minutesOf(workDayStart), {
    message: 'workDayEnd must be after workDayStart',
  })
export type CalendarSettings = z.infer<typeof CalendarSettingsSchema>

/**
 * Written out and not inferred, because the schema takes its defaults from a constant of this type
 * and inferring would go round in a circle. A field added to the schema has to be added here as
 * well.
 */
export interface RecentSettings {
  visible: boolean
  limit: number
  types: ItemType[]
}
export const DEFAULT_RECENT_SETTINGS: RecentSettings = {
  visible: false,
  limit: 5,
  types: ['task', 'note', 'diagram'],
}
/**
 * The names in `types` are converted before the list is checked. Two names can become the same
 * one, hence the Set. Anything that isn't an array is passed on as it is, for the array schema to
 * refuse.
 */
const RecentSettingsSchema = z.object({
  visible: z.boolean().default(DEFAULT_RECENT_SETTINGS.visible),
  limit: z.int().min(1).max(50).default(DEFAULT_RECENT_SETTINGS.limit),
  // Older files name meetings, which are pages now.
  types: z
    .preprocess(
      types => (Array.isArray(types) ? [...new Set(types.map(normalizeItemType))] : types),
      z.array(ItemTypeSchema),
    )
    .default(DEFAULT_RECENT_SETTINGS.types),
})

/**
 * When codeFontFamily is absent or empty, firstFrameOf leaves its key out.
 */
const EditorSettingsSchema = z.object({
  spellcheckEnabled: z.boolean().default(true),
  spellcheckLanguages: z.array(z.string()).default(['ru', 'en-US']),
  codeFontFamily: z.string().optional(),
  typographyEnabled: z.boolean().default(false),
  layoutWidth: z.enum(['column', 'full']).default('column'),
})
export type EditorSettings = z.infer<typeof EditorSettingsSchema>

export const SYNC_BACKEND_TYPES = ['folder', 's3', 'webdav'] as const

/**
 * An absent backendType and an unknown one both become "folder": the default covers the first and
 * `catch` the second, so an unknown name doesn't fail the whole record.
 */
const SyncSettingsSchema = z.object({
  enabled: z.boolean().default(false),
  backendType: z.enum(SYNC_BACKEND_TYPES).default('folder').catch('folder'),
  folderPath: z.string().optional(),
})
export type SyncSettings = z.infer<typeof SyncSettingsSchema>

const EXTENSION_ID_RE = /^[a-p]{32}$/

/**
 * Duplicates are dropped after the ids have been matched against the pattern; the first mention of
 * each keeps its place.
 */
export const AllowedExtensionIdsSchema = withPayloadCap(
  failFastArray(z.string().regex(EXTENSION_ID_RE, 'id расширения: 32 буквы a–p')).transform(ids => [
    ...new Set(ids),
  ]),
  countOverflow(INGRESS_EXTENSION_IDS_MAX, 'расширений в списке больше 16'),
)

export const INGRESS_CORS_METHODS = ['GET', 'POST'] as const
export const INGRESS_CORS_HEADERS = ['Authorization', 'Content-Type', 'Idempotency-Key'] as const

/**
 * Begins above the ports below 1024, which many systems reserve for privileged processes, and ends
 * at the highest one that TCP has. The `api` and `mcp` blocks share it, with different defaults.
 */
export const PortSchema = z.int().min(1024).max(65_535)

/**
 * One id of the wrong form empties the whole list, and the rest of the block is kept. A port out
 * of range fails the parse, as only the list has a `catch`.
 */
const ApiSettingsSchema = z.object({
  enabled: z.boolean().default(false),
  port: PortSchema.default(11_964),
  // A bad list admits no extension.
  allowedExtensionIds: AllowedExtensionIdsSchema.default([]).catch([]),
})
export type ApiSettings = z.infer<typeof ApiSettingsSchema>

const McpClientSchema = z.object({
  clientId: z.string(), // the name that the client gives itself; no proof of who it is
  label: z.string().optional(),
  projectIds: z.array(z.string()).default([]),
  createdAt: z.string(),
  lastSeenAt: z.string().optional(),
})

/**
 * With nothing stored, this block is disabled, grantAll is off, and both lists are empty.
 */
const McpSettingsSchema = z.object({
  enabled: z.boolean().default(false),
  grantAll: z.boolean().default(false),
  port: PortSchema.default(11_970),
  clients: z.array(McpClientSchema).default([]),
  grantedProjectIds: z.array(z.string()).default([]),
})
export type McpSettings = z.infer<typeof McpSettingsSchema>

/**
 * The schema below reads its defaults and its upper limits from these two constants, so a figure
 * is changed here alone. The longest interval, 720 hours, is 30 days.
 */
export const DEFAULT_BACKUP_SETTINGS = { intervalHours: 24, keepCount: 7 }
export const MAX_BACKUP_SETTINGS = { intervalHours: 720, keepCount: 100 }
const BackupSettingsSchema = z.object({
  enabled: z.boolean().default(true),
  intervalHours: z
    .int()
    .min(1)
    .max(MAX_BACKUP_SETTINGS.intervalHours)
    .default(DEFAULT_BACKUP_SETTINGS.intervalHours),
  keepCount: z
    .int()
    .min(1)
    .max(MAX_BACKUP_SETTINGS.keepCount)
    .default(DEFAULT_BACKUP_SETTINGS.keepCount),
  dir: z.string().optional(), // absent: the program's own folder
  mount: z.string().optional(), // where the disk of that folder appears
})
export type BackupSettings = z.infer<typeof BackupSettingsSchema>

/**
 * The hotkey is written as an Electron accelerator, where CommandOrControl means Command on macOS
 * and Control elsewhere.
 */
const CaptureSettingsSchema = z.object({
  hotkey: z.string().default('CommandOrControl+Shift+Space'),
  targetProjectId: z.string().optional(),
})

const UpdateModeSchema = z.enum(['auto', 'check', 'manual'])

// What pages may write, too. The form of a patch is made from it (`channels/settings.ts`).
export const PageSettingsSchema = z.object({
  llm: LlmSettingsSchema,
  kanbanHideCompletedChecklist: z.boolean().default(true),
  // Absent stays absent in these two: readers resolve them.
  kanbanDoneDisplay: z
    .preprocess(
      mode => (mode === 'collapse' || mode === 'hideCards' ? resolveKanbanDoneDisplay(mode) : mode),
      KanbanDoneDisplaySchema,
    )
    .optional(),
  kanbanDoneHideDays: z.int().min(1).max(365).optional(),
  calendar: CalendarSettingsSchema.prefault({}),
  kanbanBySpace: KanbanBySpaceSchema.optional(),
  kanbanColumnsByProject: KanbanColumnsByProjectSchema.optional(),
  priorities: PrioritySettingsSchema.optional(),
  recent: RecentSettingsSchema.prefault({}),
  sidebar: z.object({ showArchivedProjects: z.boolean().default(true) }).prefault({}),
  navControlsVisible: z.boolean().default(true),
  splitRatio: z.number().default(0.5),
  splitOrientation: z.enum(['vertical', 'horizontal']).default('vertical'),
  theme: ThemeIdSchema.default('system'),
  uiZoom: z.number().min(UI_ZOOM_MIN).max(UI_ZOOM_MAX).optional(),
  uiLocale: LocaleSchema.default(DEFAULT_LOCALE),
  onboardingComplete: z.boolean().default(false),
  changelogSeenVersion: SemverSchema.optional(),
  editor: EditorSettingsSchema.prefault({}),
  storage: z.object({ autoLockMinutes: z.int().min(0).max(480).default(0) }).prefault({}),
  files: z.object({ largeFilePromptMb: z.int().min(1).max(4096).default(100) }).prefault({}),
  activeSpaceId: z.string().optional(),
  defaultSpaceName: z.string().optional(),
  capture: CaptureSettingsSchema.prefault({}),
  tray: z
    .object({ enabled: z.boolean().default(true), closeToTray: z.boolean().default(true) })
    .prefault({}),
  updateMode: UpdateModeSchema.default('check'),
  backup: BackupSettingsSchema.prefault({}),
  notifications: z
    .object({
      enabled: z.boolean().default(false),
      leadMinutes: z.int().min(0).max(1440).default(0),
    })
    .prefault({}),
})

// The others have channels of their own or belong to the backend.
export const AppSettingsSchema = PageSettingsSchema.extend({
  // The one column set of an older model; only its migration reads it.
  kanban: KanbanSettingsSchema.optional(),
  kanbanModelVersion: z.int().positive().optional().catch(undefined),
  chatHistory: z
    .array(
      z.object({ role: z.enum(['user', 'assistant']), content: z.string(), timestamp: z.string() }),
    )
    .optional(),
  // Not inside `tray`: a save replaces that block whole.
  trayHintShown: z.boolean().default(false),
  autostart: z.boolean().default(false),
  osOpenWith: z.boolean().default(false),
  sync: SyncSettingsSchema.prefault({}),
  api: ApiSettingsSchema.prefault({}),
  mcp: McpSettingsSchema.prefault({}),
})
/**
 * This is the form after parsing: a field with a default is there for certain, and only the
 * optional ones may be undefined.
 */
export type AppSettings = z.infer<typeof AppSettingsSchema>

/**
 * Makes times comparable as numbers: 08:00 is 480 and 20:00 is 1200.
 */
function minutesOf(time: string): number {
  const [hours, minutes] = time.split(':')
  return Number(hours) * 60 + Number(minutes)
}
