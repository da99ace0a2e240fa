import { uptime as systemUptime } from 'node:os'
import { ExitFlush } from './app/exit-flush'
import { Updates } from './app/updates'
import { Masking } from './assistant/chat/masking'
import { AssistantMemory } from './assistant/llm/memory'
import { Cleaner } from './attachments/cleaner'
import { LastPicture } from './attachments/last-picture'
import { PasteGrants } from './attachments/paste-grants'
import { Backups } from './backup/backups'
import { ChosenHere } from './backup/restoring/chosen-here'
import { HiddenElsewhere } from './backup/secrets/hidden-elsewhere'
import { type Basis, consoleLog, type Log } from './basis'
import { BlobFiles } from './blobs/blob-files'
import { AttachmentEncryption } from './blobs/encryption'
import { CaptureDrafts } from './capture/drafts'
import { MenuTokens } from './editor/menu-tokens'
import type { EventQueue } from './events'
import { ExportPlaces } from './export/places'
import { Extractions } from './extract/extractions'
import { ReportSender } from './feedback/report-sender'
import { ReadGrants } from './files/read-grants'
import { ReplaceQuestions } from './files/replace-questions'
import { SavedBeside } from './files/saved-beside'
import type { Home } from './home'
import { Imports } from './import/imports'
import { CaptureChannel } from './ingress/capture-channel'
import type { FormerPlace } from './items/moves'
import { PurgedItems } from './items/purged-items'
import { resolveItemRef } from './items/refs'
import { Summaries } from './items/summaries'
import { UnlockedItems } from './items/unlocked-items'
import { Keyring } from './keys/keyring'
import { OutsideDocuments } from './local-server/outside-documents'
import { McpServer } from './mcp/mcp-server'
import { Navigation } from './navigate/navigation'
import { Reminders } from './notifications/reminders'
import { OpenQueue } from './os-open/queue'
import type { HostPorts } from './ports'
import { FirstProject } from './projects/first-project'
import { hasProject } from './projects/store'
import { IdleLock } from './protection/idle-lock'
import { OpenDialogs } from './protection/open-dialogs'
import { PlaceWatch } from './protection/place-watch'
import { StoreLock } from './protection/store-lock'
import { rejectionText } from './rejection-text'
import { FileTexts } from './search/file-texts'
import { Search } from './search/search'
import { SessionTabs } from './session/tabs'
import { WindowSettings } from './session/window-settings'
import { openSettings } from './settings/settings'
import { TreeLists } from './sidebar/tree-lists'
import { Spelling } from './spellcheck/spelling'
import { ContentMap } from './store/content-map'
import { Followers } from './store/followers'
import { LogKeeper } from './store/log-keeper'
import type { Store } from './store/store'
import type { LastWriter } from './sync/conflicts'
import { Sync } from './sync/service/sync'
import { Telemetry } from './telemetry/telemetry'

export interface BackendOptions {
  home: Home
  store: Store
  // Has opened the store, if it is open and has a password.
  keyring?: Keyring
  host: HostPorts
  now?: () => Date
  uptime?: () => number
  log?: Log
  // Hosts, with their port, whose pictures may be fetched although they stand in this
  // machine's network: the servers of tests.
  trustedPictureHosts?: readonly string[]
  llmPatienceMs?: number
}

const MINUTE_MS = 60 * 1000

// All services, a line each. It can use those of the steps above its own. They follow the store in
// this order.
export function createServices(options: BackendOptions, events: EventQueue) {
  const { home, store, now = () => new Date(), log = consoleLog } = options
  const { uptime = () => systemUptime() * 1000 } = options
  const openDialogs = new OpenDialogs()
  const dialogs = openDialogs.watch(options.host.dialogs, refusal => {
    const message = rejectionText(refusal, basis.settings.onDevice().uiLocale)
    events.emit('app:toast', { level: 'error', message })
  })
  const host = { ...options.host, dialogs }
  const keyring = options.keyring ?? new Keyring(home, host.keyStore)
  const logKeeper = new LogKeeper(error => log.error('log of the store', error))
  store.keepLogBy(logKeeper)
  const basis: Basis = {
    // First: the others ask it when the store opens.
    settings: openSettings(home, store, log, host.keyStore),
    ...{ home, store, host, now, uptime, log, emit: events.emit, protection: keyring },
    unlockedItems: new UnlockedItems(),
  }

  const first = {
    ...basis,
    keyring,
    openDialogs,
    followers: new Followers(),
    // Before anybody looks for projects.
    firstProject: new FirstProject(basis),
    captureDrafts: new CaptureDrafts({ ...basis, keyring }),
    // Where items stood before a move into the tree, by the token of its undo.
    formerPlaces: new ContentMap<string, FormerPlace>(),
    // The page that has written an item's text last, by item.
    lastWriters: new ContentMap<string, LastWriter>(),
    // The page that has deleted an item for good, by item.
    purgedItems: new PurgedItems(basis),
    lastPicture: new LastPicture(),
    // Files and pictures that the user dropped, picked or pasted.
    readGrants: new ReadGrants(uptime),
    pasteGrants: new PasteGrants(uptime),
    trustedPictureHosts: new Set(options.trustedPictureHosts) as ReadonlySet<string>,
    blobs: new BlobFiles(home.attachments, keyring),
    exportPlaces: new ExportPlaces(uptime),
    replaceQuestions: new ReplaceQuestions(events.emit),
    // One at a time: the dialog covers the window.
    printing: { isBusy: false },
    exitFlush: new ExitFlush(basis),
    navigation: new Navigation(
      basis,
      ref => resolveItemRef(store, ref),
      id => hasProject(store, id),
    ),
    sessionTabs: new SessionTabs(home, log),
    windowSettings: new WindowSettings(basis.settings),
    telemetry: new Telemetry(basis),
    updates: new Updates(basis),
    reportSender: new ReportSender(host.reports?.service),
    editorMenus: new MenuTokens(now),
    spelling: new Spelling(basis),
    search: new Search({ ...basis, logKeeper }),
    outsideDocuments: new OutsideDocuments(),
    assistant: new AssistantMemory(),
    masking: new Masking(basis, events),
    // Without a sign of life for so long a language model counts as silent.
    llmPatienceMs: options.llmPatienceMs ?? 4 * MINUTE_MS,
  }

  const second = {
    ...first,
    summaries: new Summaries(first),
    cleaner: new Cleaner(first),
    savedBeside: new SavedBeside(first),
    attachmentEncryption: new AttachmentEncryption(first),
    sync: new Sync(first),
    backups: new Backups(first),
    chosenHere: new ChosenHere(first, events),
    reminders: new Reminders(first, events),
    // Files that the system asked the program to open.
    openQueue: new OpenQueue(first),
    imports: new Imports(first),
    // By which other programs on this machine write and read.
    captureChannel: new CaptureChannel(first),
    mcpServer: new McpServer(first),
  }

  const third = {
    ...second,
    treeLists: new TreeLists(store),
    fileTexts: new FileTexts(second, events),
    hiddenElsewhere: new HiddenElsewhere(second, events),
    // Searches inside attached files.
    extractions: new Extractions(second),
    storeLock: new StoreLock(second),
  }

  const services = {
    ...third,
    idleLock: new IdleLock(third),
    placeWatch: new PlaceWatch(third),
  }
  services.followers.join(services)
  return services
}

// Only who puts the backend together knows them all.
export type Services = ReturnType<typeof createServices>
