import { type ChannelName, channels, type EventName, type Events } from '../shared/channels/index'
import { ExitFlush } from './app/exit-flush'
import { Updates } from './app/updates'
import { BlobFiles } from './attachments/blob-files'
import { Cleaner } from './attachments/cleaner'
import { AttachmentEncryption } from './attachments/encryption'
import { type OpenAttachment, openAttachment } from './attachments/open'
import { PasteGrants } from './attachments/paste-grants'
import { Backups } from './backup/backups'
import { Masking } from './chat/masking'
import type { Context, Log, Sender } from './context'
import { MenuTokens } from './editor/menu-tokens'
import { rejectionText, UserError } from './errors'
import { type EventListener, EventQueue } from './events'
import { Extractions } from './extract/extractions'
import { ReportSender } from './feedback/report-sender'
import { removeLent } from './files/lent'
import { ReadGrants } from './files/read-grants'
import { handlers } from './handlers'
import type { Home } from './home'
import { Imports } from './import/imports'
import { CaptureChannel } from './ingress/capture-channel'
import { resolveItemRef } from './items/refs'
import { Summaries } from './items/summaries'
import { AssistantMemory } from './llm/memory'
import { OutsideDocuments } from './local-server/outside-documents'
import { McpServer } from './mcp/mcp-server'
import { Navigation } from './navigate/navigation'
import { Reminders } from './notifications/reminders'
import { OpenQueue } from './os-open/queue'
import type { HostPorts } from './ports'
import { hasProject } from './projects/store'
import { Search } from './search/search'
import { SessionTabs } from './session/tabs'
import { openSettings } from './settings/settings'
import { TreeLists } from './sidebar/tree-lists'
import { Spelling } from './spellcheck/spelling'
import { Keyring } from './storage/keyring'
import { OpenDialogs } from './storage/open-dialogs'
import { StoreLock } from './storage/store-lock'
import type { Store } from './store/store'
import { Sync } from './sync/service/sync'
import { Telemetry } from './telemetry/telemetry'
import { setZoom, showZoom } from './ui/zoom'

// The one door to the store for everything outside: pages by their connection,
// the host for what happens to its window.
export interface Backend {
  // Answers at once when the handler is synchronous: requests then keep their
  // order of arrival, and so do their answers.
  request(channel: string, payload: unknown, sender: Sender, privileged?: boolean): unknown
  onEvent(listener: EventListener): () => void
  pageGone(senderId: string): void
  // What a page may show of a stored picture or file, by the file name in its address.
  // `isAlone`: in a tab that shows nothing else, and that no lock hides.
  openAttachment(filename: string, isAlone?: boolean): Promise<OpenAttachment | null>
  // Has the pages save all they hold; false: some text is not saved, and the user was told.
  mayClose(isWindowOpen: boolean): Promise<boolean>
  openAddress(address: string): void
  // By absolute paths. They wait for a page when none is loaded.
  openFiles(paths: readonly string[]): void
  setZoom(factor: number): void
  // Gives the window the stored zoom.
  showZoom(): Promise<void>
  windowMaximized(isMaximized: boolean): void
  close(): Promise<void>
}

export interface BackendOptions {
  home: Home
  store: Store
  // Has opened the store, if it is open and has a password.
  keyring?: Keyring
  host: HostPorts
  now?: () => Date
  log?: Log
  // Hosts, with their port, whose pictures may be fetched although they stand in this
  // machine's network: the servers of tests.
  trustedPictureHosts?: readonly string[]
  llmPatienceMs?: number
}

type ItemsChanged = Events['items:changed']

const MINUTE_MS = 60 * 1000

export function createBackend(options: BackendOptions): Backend {
  const events = new EventQueue()
  const context = createContext(options, events)
  const { exitFlush, log, navigation, search, store, storeLock } = context
  removeLent(context.home)
  if (!store.isLocked) {
    context.settings.followStore()
    storeLock.work.begin(context)
  }
  const exchangesStore: ReadonlySet<string> = new Set<EventName>(['data:cleared', 'data:restored'])
  const bringsFiles: ReadonlySet<string> = new Set<EventName>(['files:changed', 'data:restored'])
  events.listen((name, payload) => {
    if (store.isLocked) return
    if (bringsFiles.has(name)) storeLock.work.filesCame()
    if (exchangesStore.has(name)) {
      context.assistant.forget()
      context.masking.remember()
      context.sync.storeReplaced()
    }
    // A lock or a deletion reaches more than the fields of single items.
    if (name === ('items:changed' satisfies EventName) && !(payload as ItemsChanged).items) {
      context.masking.check()
    }
  })

  function rejection(channel: string, error: unknown): Error {
    const text = rejectionText(error, context.settings.onDevice().uiLocale)
    if (text === '') log.error(channel, error)
    return new Error(text)
  }

  return {
    request(name, payload, sender, privileged = false) {
      // What the bridge sends by itself says nothing about a page.
      if (!privileged) exitFlush.heard(sender)
      if (!Object.hasOwn(channels, name)) throw new Error(`No handler registered for '${name}'`)
      if (bridgeOnly.has(name) && !privileged) {
        throw new Error(`Channel ${name} is not for pages`)
      }
      const channel = name as ChannelName
      const { curtain, held, locks } = storeLock
      if (!privileged && curtain.refuses(name, sender))
        throw rejection(name, new UserError('storage.locked'))
      if (held && !answersWhileHeld(name)) {
        return held.then(() => this.request(name, payload, sender, privileged))
      }
      try {
        const parsed = channels[channel].payload.parse(payload)
        // Channel and handler belong together by their common name.
        const handler = handlers[channel] as (...parts: unknown[]) => unknown
        const answer = handler(parsed, context, sender)
        // The bridge itself and the locked screen go on asking.
        const isWork = !answersWhileHeld(name)
        if (isWork) curtain.heard()
        if (!(answer instanceof Promise)) return answer
        return (isWork ? curtain.follow(answer) : answer).catch(error => {
          if (isWork && storeLock.locks !== locks)
            throw rejection(name, new UserError('storage.cutOff'))
          throw rejection(name, error)
        })
      } catch (error) {
        throw rejection(name, error)
      }
    },
    onEvent: listener => events.listen(listener),
    pageGone(senderId) {
      context.assistant.stop(senderId)
      exitFlush.pageGone(senderId)
      navigation.pageGone(senderId)
      context.extractions.end(senderId)
    },
    async openAttachment(filename, isAlone = false) {
      return isAlone && storeLock.curtain.isDown ? null : openAttachment(context, filename)
    },
    mayClose: isWindowOpen => exitFlush.mayClose(isWindowOpen),
    openAddress(address) {
      navigation.openAddress(address).catch(error => log.error('navigate', error))
    },
    openFiles: paths => context.openQueue.add(paths),
    setZoom: factor => setZoom(context, factor),
    showZoom: () => showZoom(context),
    windowMaximized: isMaximized => context.emit('window:maximized-changed', isMaximized),
    async close() {
      context.backups.close()
      context.extractions.endAll()
      context.assistant.forget()
      if (context.imports.isRunning) await context.imports.close()
      events.close()
      if (!store.isLocked) {
        await context.sync.sendLast()
        await storeLock.work.end(context)
      }
      // The last connection tidies the file.
      if (search.isReading) await search.close()
      store.close()
      removeLent(context.home)
      await context.spelling.close()
    },
  }
}

function createContext(options: BackendOptions, events: EventQueue): Context {
  const { home, store, now = () => new Date(), log = consoleLog } = options
  const openDialogs = new OpenDialogs()
  const host = { ...options.host, dialogs: openDialogs.watch(options.host.dialogs) }
  const { emit } = events
  const settings = openSettings(home, store, log, host.keyStore)
  const keyring = options.keyring ?? new Keyring(home, host.keyStore)
  const basis = { home, store, host, now, log, emit, settings, keyring, protection: keyring }
  const readGrants = new ReadGrants(now)
  const navigation = new Navigation(
    basis,
    ref => resolveItemRef(store, ref),
    id => hasProject(store, id),
  )
  const unlockedItems = new Set<string>()
  const summaries = new Summaries({ store, unlockedItems })
  const exitFlush = new ExitFlush(basis)
  const blobs = new BlobFiles(home.attachments, keyring)
  return {
    ...basis,
    storeLock: new StoreLock(now),
    openDialogs,
    unlockedItems,
    summaries,
    treePages: new TreeLists(summaries, item => item.type !== 'diagram'),
    treeDiagrams: new TreeLists(summaries, item => item.type === 'diagram'),
    formerPlaces: new Map(),
    readGrants,
    pasteGrants: new PasteGrants(now),
    blobs,
    attachmentEncryption: new AttachmentEncryption({ ...basis, blobs }),
    cleaner: new Cleaner({ ...basis, blobs }),
    lastPicture: { itemId: null },
    lastWriters: new Map(),
    trustedPictureHosts: new Set(options.trustedPictureHosts),
    exportPlaces: new Map(),
    printing: { isBusy: false },
    exitFlush,
    backups: new Backups({ ...basis, blobs, exitFlush }),
    navigation,
    sessionTabs: new SessionTabs(home, log),
    telemetry: new Telemetry(basis),
    updates: new Updates(basis),
    reportSender: new ReportSender(host.reports?.service),
    editorMenus: new MenuTokens(now),
    spelling: new Spelling(basis),
    reminders: new Reminders({ ...basis, navigation }),
    search: new Search(basis),
    extractions: new Extractions(),
    imports: new Imports(),
    openQueue: new OpenQueue({ ...basis, readGrants }),
    captureChannel: new CaptureChannel(log),
    mcpServer: new McpServer(log),
    outsideDocuments: new OutsideDocuments(),
    sync: new Sync({ ...basis, blobs }),
    assistant: new AssistantMemory(),
    masking: new Masking(basis),
    llmPatienceMs: options.llmPatienceMs ?? 4 * MINUTE_MS,
  }
}

// Requests that only the bridge itself may send, never the page's program.
const bridgeOnly: ReadonlySet<string> = new Set([
  'files:grant-read-path',
  'attachments:grant-paste-urls',
])

// Saving before the change, and what it tells, must go through.
function answersWhileHeld(channel: string): boolean {
  return /^(app|storage|telemetry|window):/.test(channel)
}

const consoleLog: Log = {
  error: (area, error) => console.error(`[${area}]`, error),
}
