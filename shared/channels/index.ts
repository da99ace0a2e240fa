/*
 * Joins the request channels of the domain files into one object, and their event maps into one
 * type. The object exists at run time and carries the payload schemas; the events are types alone,
 * so nothing here can check the name or payload of a push while the program runs. Names must be
 * unique across the files: with two equal keys the later spread replaces the earlier one without a
 * compile error. A new domain needs its import and its spread here, and its event map in the
 * intersection if it pushes anything.
 */
import { type AppEvents, appChannels } from './app'
import { assistantChannels } from './assistant'
import { type AttachmentEvents, attachmentChannels } from './attachments'
import { backupChannels } from './backup'
import { calendarChannels } from './calendar'
import { captureChannels } from './capture'
import type { Channels } from './channel'
import { type ChatEvents, chatChannels } from './chat'
import { type DataEvents, dataChannels } from './data'
import { demoChannels } from './demo'
import { diagramChannels } from './diagram'
import { type EditorEvents, editorChannels } from './editor'
import { editorHistoryChannels } from './editor-history'
import { type ExportEvents, exportChannels } from './export'
import { type ExtractEvents, extractChannels } from './extract'
import { feedbackChannels } from './feedback'
import { type FileEvents, fileChannels } from './files'
import { folderChannels } from './folders'
import { historyChannels } from './history'
import { type ImportEvents, importChannels } from './import'
import { ingressChannels } from './ingress'
import { itemConversionChannels } from './item-conversions'
import { itemFolderChannels } from './item-folders'
import { type ItemEvents, itemChannels } from './items'
import { kanbanChannels } from './kanban'
import { type LlmEvents, llmChannels } from './llm'
import { mcpChannels } from './mcp'
import type { NavigateEvents } from './navigate'
import { type NotificationEvents, notificationChannels } from './notifications'
import { type OsOpenEvents, osOpenChannels } from './os-open'
import { type PrintEvents, printChannels } from './print'
import { projectChannels } from './projects'
import { searchChannels } from './search'
import { sessionChannels } from './session'
import { type SettingsEvents, settingsChannels } from './settings'
import { shellChannels } from './shell'
import { sidebarChannels } from './sidebar'
import { spaceChannels } from './spaces'
import { type SpellcheckEvents, spellcheckChannels } from './spellcheck'
import { type StorageEvents, storageChannels } from './storage'
import { type SyncEvents, syncChannels } from './sync'
import { systemEntryChannels } from './system-entries'
import { telemetryChannels } from './telemetry'
import { templateChannels } from './templates'
import type { UiEvents } from './ui'
import { versionChannels } from './versions'
import { type WindowEvents, windowChannels } from './window'

// Every request channel of the program, a domain a file. A page can only name
// channels that stand here, and the backend does not compile without a handler
// for each of them.
export const channels = {
  ...appChannels,
  ...assistantChannels,
  ...attachmentChannels,
  ...backupChannels,
  ...calendarChannels,
  ...captureChannels,
  ...chatChannels,
  ...dataChannels,
  ...demoChannels,
  ...diagramChannels,
  ...editorChannels,
  ...editorHistoryChannels,
  ...exportChannels,
  ...extractChannels,
  ...feedbackChannels,
  ...fileChannels,
  ...folderChannels,
  ...historyChannels,
  ...importChannels,
  ...ingressChannels,
  ...itemChannels,
  ...itemConversionChannels,
  ...itemFolderChannels,
  ...kanbanChannels,
  ...llmChannels,
  ...mcpChannels,
  ...notificationChannels,
  ...osOpenChannels,
  ...printChannels,
  ...projectChannels,
  ...searchChannels,
  ...sessionChannels,
  ...settingsChannels,
  ...shellChannels,
  ...sidebarChannels,
  ...spaceChannels,
  ...spellcheckChannels,
  ...storageChannels,
  ...syncChannels,
  ...systemEntryChannels,
  ...telemetryChannels,
  ...templateChannels,
  ...versionChannels,
  ...windowChannels,
} satisfies Channels

/**
 * Taken from the value, so it follows each edit of the object by itself. `satisfies` checks the
 * object against `Channels` but keeps its exact type: 'history:load' stays tied to its own payload
 * and to `HistoryBundle`. An annotation `: Channels` would put the general type in place of these.
 */
export type AppChannels = typeof channels
/**
 * A union of the literal names, such as 'items:get' or 'import:scan'. A misspelt name fails to
 * compile wherever this type is asked for.
 */
export type ChannelName = keyof AppChannels

// What the backend pushes, with its one payload value.
export type Events = AppEvents &
  AttachmentEvents &
  ChatEvents &
  DataEvents &
  NotificationEvents &
  OsOpenEvents &
  StorageEvents &
  SyncEvents &
  EditorEvents &
  ExportEvents &
  ExtractEvents &
  FileEvents &
  ImportEvents &
  SpellcheckEvents &
  ItemEvents &
  LlmEvents &
  NavigateEvents &
  PrintEvents &
  SettingsEvents &
  UiEvents &
  WindowEvents
/**
 * Names of pushes, apart from `ChannelName`: 'import:progress' belongs here, 'import:run' there.
 * Since the maps are intersected, a name declared in two of them would demand a payload that fits
 * both.
 */
export type EventName = keyof Events
