import type { AnswerOf, PayloadOf } from '../shared/channels/channel'
import type { AppChannels, ChannelName, EventName, Events } from '../shared/channels/index'
import type { Connection } from './connection'
import { startAnew } from './leave-guard'
import { unwrapIpcError } from './unwrap-error'

// The one door between a page and the backend: `window.api` in both pages.
export interface PageBridge {
  // The system draws its title bar above the page, never over it.
  readonly nativeWindowControls: boolean
  readonly platform: Platform
  // Else a tab of another browser.
  readonly isOwnWindow: boolean
  // What the pages remember, as it was when this one loaded. Null: the store was locked.
  readonly places: Readonly<Record<string, string>> | null
  // What this window can't do: pages leave out the controls for it.
  readonly desktopOnlyChannels: ReadonlySet<string>
  invoke<Name extends ChannelName>(
    channel: Name,
    ...payload: PayloadArguments<Name>
  ): Promise<AnswerOf<AppChannels[Name]>>
  on<Name extends EventName>(channel: Name, callback: (payload: Events[Name]) => void): () => void
  // What was typed before the page could take it, with a form feed where the user wanted a new page.
  // Asked for once, by whatever has the keyboard first.
  takeFirstLetters(): string
  // Once more, for a page that is still to come when the store is unlocked.
  holdFirstLetters(): void
  // Loads the page anew without a question: whoever calls has seen to what is typed.
  startAnew(): void
  // Whether the file stands on disk and `grantDroppedFile` is worth a try.
  hasDroppedFilePath(file: File): boolean
  // A one-time token by which the backend reads this file, null without a path.
  grantDroppedFile(file: File): Promise<string | null>
}

export type Invoke = PageBridge['invoke']

export type Platform = 'darwin' | 'win32' | 'linux'

type PayloadArguments<Name extends ChannelName> =
  undefined extends PayloadOf<AppChannels[Name]>
    ? [payload?: PayloadOf<AppChannels[Name]>]
    : [payload: PayloadOf<AppChannels[Name]>]

declare global {
  interface Window {
    // Missing when the bridge's script did not load.
    api?: PageBridge
  }
}

export interface DiskFiles {
  has(file: File): boolean
  grant(file: File): Promise<string | null>
}

export function createPageBridge(
  connection: Connection,
  facts: Pick<PageBridge, 'platform' | 'places' | 'takeFirstLetters' | 'holdFirstLetters'>,
  diskFiles: DiskFiles,
  isApplicationWindow: boolean,
): PageBridge {
  return {
    nativeWindowControls: false,
    isOwnWindow: isApplicationWindow,
    ...facts,
    desktopOnlyChannels: new Set(
      isApplicationWindow ? systemChannels : [...systemChannels, ...windowChannels],
    ),
    invoke(channel: string, payload?: unknown) {
      // Thrown at once: naming such a channel is a fault of the page, not an outcome.
      if (bridgeOnlyChannels.has(channel))
        throw new Error(`Канал ${channel} недоступен из рендерера`)
      return connection.request(channel, payload).catch(error => {
        throw unwrapIpcError(error)
      })
    },
    on: (channel: string, callback: (payload: never) => void) =>
      connection.listen(channel, callback),
    startAnew,
    hasDroppedFilePath: file => diskFiles.has(file),
    grantDroppedFile: async file => (diskFiles.has(file) ? diskFiles.grant(file) : null),
    // Channels are names here; their types are for the pages.
  } as PageBridge
}

// The system's title bar does this.
const systemChannels = ['window:minimize', 'window:toggle-maximize', 'window:close']
// Another browser has no windows of ours. What asks for a file is offered there too: without the
// program's own window, whoever wants it is told so.
const windowChannels = ['capture:show', 'print:page']

const bridgeOnlyChannels = new Set(['files:grant-read-path', 'attachments:grant-paste-urls'])
