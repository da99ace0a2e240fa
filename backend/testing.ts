import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { AnswerOf, PayloadOf } from '../shared/channels/channel'
import type { AppChannels, ChannelName } from '../shared/channels/index'
import { ReceivedAnswers, Recurring, SentAnswers } from '../shared/wire/recurring'
import { JsonRows } from '../shared/wire/rows'
import { type Backend, createBackend } from './backend'
import { type Home, openHome } from './home'
import { Keyring } from './keys/keyring'
import type {
  DesktopPort,
  DialogPort,
  HostPorts,
  KeyStorePort,
  NoticePort,
  PaperPort,
  ReportAddress,
  WindowPort,
} from './ports'
import type { BackendOptions } from './services'
import { openStore } from './store/open'
import type { Store } from './store/store'

// A whole backend on a store in memory, or in its folder where the file itself matters, for tests. Only the clock and the program
// around it are made up.
export interface TestBackend {
  invoke<Name extends ChannelName>(
    channel: Name,
    ...payload: undefined extends PayloadOf<AppChannels[Name]>
      ? [PayloadOf<AppChannels[Name]>?]
      : [PayloadOf<AppChannels[Name]>]
  ): AnswerOf<AppChannels[Name]>
  // The same for channels whose names are known at run time only, also as another page.
  request(channel: string, payload?: unknown, pageId?: string): unknown
  backend: Backend
  home: Home
  store: Store
  // To set `now` alone is to set the machine's clock.
  clock: { now: Date; uptime: number; pass(ms: number): void }
  projectId: string
  // The folder goes once the backend has ended: a thread that is cut off while SQLite reports an error
  // to it takes the whole process along.
  close(): Promise<void>
}

export function startTestBackend({
  window,
  dialogs,
  desktop,
  paper,
  reports,
  notices,
  onDisk = false,
  folder = mkdtempSync(join(tmpdir(), 'zelkora-test-')),
  store = null,
  now = new Date('2026-03-05T10:00:00.000Z'),
  keyStore,
  settings,
  log = {
    error(area, error) {
      throw new Error(`${area} failed`, { cause: error })
    },
  },
  ...options
}: Pick<BackendOptions, 'trustedPictureHosts' | 'llmPatienceMs' | 'log'> & {
  onDisk?: boolean
  // That of an earlier run, or a copy of one.
  folder?: string
  // One that was made already.
  store?: Store | null
  now?: Date
  keyStore?: KeyStorePort
  window?: Partial<WindowPort>
  dialogs?: Partial<DialogPort>
  desktop?: Partial<DesktopPort>
  paper?: Partial<PaperPort>
  reports?: ReportAddress
  notices?: NoticePort
  // As they lie in the file.
  settings?: object
} = {}): TestBackend {
  const home = openHome(folder)
  if (settings) writeFileSync(home.settings, JSON.stringify(settings))
  store ??= openStore(onDisk ? home.database : ':memory:')
  const clock = {
    now,
    uptime: 0,
    pass(ms: number) {
      clock.uptime += ms
      clock.now = new Date(clock.now.getTime() + ms)
    },
  }
  let isClosing = false
  const backend = createBackend({
    ...options,
    home,
    store,
    // Each guess costs next to nothing.
    keyring: new Keyring(home, keyStore, 2),
    host: {
      ...idleHost,
      window: { ...idleHost.window, ...window },
      dialogs: { ...idleHost.dialogs, ...dialogs },
      desktop: { ...idleHost.desktop, ...desktop },
      paper: { ...idleHost.paper, ...paper },
      reports: reports ?? null,
      ...(notices && { notices }),
      ...(keyStore && { keyStore }),
    },
    now: () => clock.now,
    uptime: () => clock.uptime,
    log: {
      // What its end cuts off says so.
      error: (area, error) => isClosing || log.error(area, error),
    },
  })
  const sentAnswers = new SentAnswers()
  const receivedAnswers = new ReceivedAnswers()
  const request: TestBackend['request'] = (channel, payload, id = 'test-page') => {
    const answer = backend.request(channel, payload, { id, page: 'main' })
    if (answer instanceof Recurring) {
      const { answer: rest, lists } = sentAnswers.next(channel, answer)
      return receivedAnswers.next(channel, rest, lists)
    }
    return answer instanceof JsonRows ? answer.rows.map(row => JSON.parse(row)) : answer
  }
  // The answer has the type that the channel names.
  const invoke: TestBackend['invoke'] = (channel, ...[payload]) =>
    request(channel, payload) as never
  return {
    invoke,
    request,
    backend,
    home,
    store,
    clock,
    projectId: invoke('projects:list')[0]?.id ?? '',
    async close() {
      isClosing = true
      await backend.close()
      empty(folder)
      empty(dirname(home.machine.letters))
    },
  }
}

// Of the only one in the store, as n_1, n_2 and so on: thousands in a second.
export function copiesOfPage(store: Store) {
  let made = 0
  store.run('CREATE TEMP TABLE page AS SELECT * FROM items')
  return {
    made: () => made,
    make() {
      made += 1
      store.run('UPDATE page SET "row" = NULL, id = :id, slug = :id', { id: `n_${made}` })
      store.run('INSERT INTO items SELECT * FROM page')
    },
  }
}

// Something may still be writing there. Node's own retries don't look into the folder again, only
// wait a moment.
export function empty(folder: string): void {
  for (let tries = 1; ; tries++) {
    try {
      rmSync(folder, { recursive: true, force: true, maxRetries: 1 })
      return
    } catch (error) {
      if (tries === 20) throw error
    }
  }
}

const idleHost: HostPorts = {
  window: {
    show: async () => {},
    minimize: async () => {},
    toggleMaximize: async () => {},
    isMaximized: async () => false,
    close: async () => {},
    setZoom: async () => {},
    dragOut: async () => 'unable',
    limitDrawing: async () => {},
    closeDialogs: async () => {},
  },
  capture: { show: async () => {}, hide: async () => {}, command: ['zelkora', '--capture'] },
  desktop: {
    openUrl: async () => true,
    openPath: async () => true,
    showInFolder: async () => true,
    mailProgram: async () => 'unknown',
  },
  clipboard: { addPicture() {} },
  dialogs: {
    saveFile: async () => null,
    asksToReplace: true,
    openFile: async () => null,
    openFolder: async () => null,
    confirm: async () => false,
  },
  paper: { draw: async () => new Uint8Array(), print: async () => {} },
  build: {
    appVersion: '0.1.0',
    packaged: false,
    shellVersion: '',
    engineVersion: '',
    runtimeVersion: '',
    scriptEngineVersion: '',
    platform: 'linux',
    osVersion: '',
    arch: 'x64',
    autoUpdateSupported: false,
  },
  reports: null,
}
