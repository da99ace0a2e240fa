import type { AnswerOf, Channel, Channels, ParsedPayloadOf } from '../shared/channels/channel'
import type { EventName, Events } from '../shared/channels/index'
import type { Recurring } from '../shared/wire/recurring'
import type { JsonRows } from '../shared/wire/rows'
import type { ExitFlush } from './app/exit-flush'
import type { Updates } from './app/updates'
import type { BlobFiles } from './attachments/blob-files'
import type { Cleaner } from './attachments/cleaner'
import type { AttachmentEncryption } from './attachments/encryption'
import type { PasteGrants } from './attachments/paste-grants'
import type { Backups } from './backup/backups'
import type { Masking } from './chat/masking'
import type { MenuTokens } from './editor/menu-tokens'
import type { ExportPlace } from './export/places'
import type { Extractions } from './extract/extractions'
import type { ReportSender } from './feedback/report-sender'
import type { ReadGrants } from './files/read-grants'
import type { Home } from './home'
import type { Imports } from './import/imports'
import type { CaptureChannel } from './ingress/capture-channel'
import type { FormerPlace } from './items/moves'
import type { Summaries } from './items/summaries'
import type { AssistantMemory } from './llm/memory'
import type { OutsideDocuments } from './local-server/outside-documents'
import type { McpServer } from './mcp/mcp-server'
import type { Navigation } from './navigate/navigation'
import type { Reminders } from './notifications/reminders'
import type { OpenQueue } from './os-open/queue'
import type { HostPorts } from './ports'
import type { Protection } from './protection'
import type { Search } from './search/search'
import type { SessionTabs } from './session/tabs'
import type { Settings } from './settings/settings'
import type { TreeLists } from './sidebar/tree-lists'
import type { Spelling } from './spellcheck/spelling'
import type { Keyring } from './storage/keyring'
import type { OpenDialogs } from './storage/open-dialogs'
import type { StoreLock } from './storage/store-lock'
import type { Store } from './store/store'
import type { Sync } from './sync/service/sync'
import type { Telemetry } from './telemetry/telemetry'

// What every handler can reach.
export interface Context {
  store: Store
  settings: Settings
  host: HostPorts
  home: Home
  now(): Date
  // Queues an event: it leaves after the answer to the request that caused it.
  emit: Emit
  // Pages with a lock that were opened with the password in this run.
  unlockedItems: Set<string>
  summaries: Summaries
  treePages: TreeLists
  treeDiagrams: TreeLists
  // Where items stood before a move into the tree, by the token of its undo.
  formerPlaces: Map<string, FormerPlace>
  // Whether there is a password, and the keys behind it.
  protection: Protection
  keyring: Keyring
  storeLock: StoreLock
  openDialogs: OpenDialogs
  // Files and pictures that the user dropped, picked or pasted.
  readGrants: ReadGrants
  pasteGrants: PasteGrants
  blobs: BlobFiles
  attachmentEncryption: AttachmentEncryption
  cleaner: Cleaner
  // The item that a picture was stored for last, null before the first one of this run.
  lastPicture: { itemId: string | null }
  // The page that has written an item's text last, by item.
  lastWriters: Map<string, string>
  trustedPictureHosts: ReadonlySet<string>
  // Where the user wants an export, by the token that is good for one write there.
  exportPlaces: Map<string, ExportPlace>
  // One at a time: the dialog covers the window.
  printing: { isBusy: boolean }
  exitFlush: ExitFlush
  backups: Backups
  navigation: Navigation
  sessionTabs: SessionTabs
  telemetry: Telemetry
  updates: Updates
  reportSender: ReportSender
  editorMenus: MenuTokens
  spelling: Spelling
  reminders: Reminders
  search: Search
  // Searches inside attached files.
  extractions: Extractions
  imports: Imports
  // Files that the system asked the program to open.
  openQueue: OpenQueue
  // By which other programs on this machine write and read.
  captureChannel: CaptureChannel
  mcpServer: McpServer
  outsideDocuments: OutsideDocuments
  // With the user's other devices.
  sync: Sync
  assistant: AssistantMemory
  // Of the assistant's answers.
  masking: Masking
  // Without a sign of life for so long a language model counts as silent.
  llmPatienceMs: number
  log: Log
}

export type Emit = <Name extends EventName>(
  name: Name,
  payload: Events[Name],
  // Absent: for every page.
  pageId?: string,
) => void

export interface Log {
  error(area: string, error: unknown): void
}

// Who asks. `id` is new for each page load.
export interface Sender {
  id: string
  page: 'main' | 'capture'
}

export type Handler<C extends Channel> = (
  payload: ParsedPayloadOf<C>,
  context: Context,
  sender: Sender,
) => Answered<AnswerOf<C>> | Promise<Answered<AnswerOf<C>>>

// What is large and asked for after each change can come in a form that says so.
type Answered<Answer> =
  | Answer
  | (Answer extends (infer Row extends object)[] ? JsonRows<Row> : never)
  | (Answer extends object ? Recurring<Answer> : never)

// A missing channel does not compile.
export type HandlersOf<Domain extends Channels> = { [Name in keyof Domain]: Handler<Domain[Name]> }
