import type { channels } from '../shared/channels/index'
import { appHandlers } from './app/handlers'
import { chatHandlers } from './assistant/chat/handlers'
import { assistantHandlers } from './assistant/handlers'
import { llmHandlers } from './assistant/llm/handlers'
import { attachmentHandlers } from './attachments/handlers'
import { backupHandlers } from './backup/handlers'
import type { HandlersOf } from './basis'
import { calendarHandlers } from './calendar/handlers'
import { captureHandlers } from './capture/handlers'
import { dataHandlers } from './data/handlers'
import { demoHandlers } from './demo/handlers'
import { diagramHandlers } from './diagram/handlers'
import { editorHandlers } from './editor/handlers'
import { editorHistoryHandlers } from './editor-history/handlers'
import { exportHandlers } from './export/handlers'
import { extractHandlers } from './extract/handlers'
import { feedbackHandlers } from './feedback/handlers'
import { fileHandlers } from './files/handlers'
import { folderHandlers } from './folders/handlers'
import { historyHandlers } from './history/handlers'
import { importHandlers } from './import/handlers'
import { ingressHandlers } from './ingress/handlers'
import { itemFolderHandlers } from './item-folders/handlers'
import { itemConversionHandlers } from './items/conversions'
import { itemHandlers } from './items/handlers'
import { kanbanHandlers } from './kanban/handlers'
import { mcpHandlers } from './mcp/handlers'
import { notificationHandlers } from './notifications/handlers'
import { osOpenHandlers } from './os-open/handlers'
import { printHandlers } from './print/handlers'
import { projectHandlers } from './projects/handlers'
import { storageHandlers } from './protection/handlers'
import { searchHandlers } from './search/handlers'
import type { Services } from './services'
import { sessionHandlers } from './session/handlers'
import { settingsHandlers } from './settings/handlers'
import { shellHandlers } from './shell/handlers'
import { sidebarHandlers } from './sidebar/handlers'
import { spaceHandlers } from './spaces/handlers'
import { spellcheckHandlers } from './spellcheck/handlers'
import { syncHandlers } from './sync/handlers'
import { systemEntryHandlers } from './system-entries/handlers'
import { telemetryHandlers } from './telemetry/handlers'
import { templateHandlers } from './templates/handlers'
import { versionHandlers } from './versions/handlers'
import { windowHandlers } from './window/handlers'

// One handler for every channel: a missing one does not compile.
export const handlers: HandlersOf<typeof channels, Services> = {
  ...appHandlers,
  ...assistantHandlers,
  ...attachmentHandlers,
  ...backupHandlers,
  ...calendarHandlers,
  ...captureHandlers,
  ...chatHandlers,
  ...dataHandlers,
  ...demoHandlers,
  ...diagramHandlers,
  ...editorHandlers,
  ...editorHistoryHandlers,
  ...exportHandlers,
  ...extractHandlers,
  ...feedbackHandlers,
  ...fileHandlers,
  ...folderHandlers,
  ...historyHandlers,
  ...importHandlers,
  ...itemConversionHandlers,
  ...itemFolderHandlers,
  ...ingressHandlers,
  ...itemHandlers,
  ...kanbanHandlers,
  ...llmHandlers,
  ...mcpHandlers,
  ...notificationHandlers,
  ...osOpenHandlers,
  ...printHandlers,
  ...projectHandlers,
  ...searchHandlers,
  ...sessionHandlers,
  ...settingsHandlers,
  ...shellHandlers,
  ...sidebarHandlers,
  ...spaceHandlers,
  ...spellcheckHandlers,
  ...storageHandlers,
  ...syncHandlers,
  ...systemEntryHandlers,
  ...telemetryHandlers,
  ...templateHandlers,
  ...versionHandlers,
  ...windowHandlers,
}
