import { type ChannelName, channels } from '../shared/channels/index'
import { firstFrameOf } from '../shared/settings/first-frame'
import { type OpenAttachment, openAttachment } from './attachments/open'
import type { Sender } from './basis'
import { UserError } from './errors'
import { type EventListener, EventQueue } from './events'
import { removeWorkshops } from './export/workshop'
import { removeLent } from './files/lent'
import { handlers } from './handlers'
import { isForLockedWindows } from './protection/locked-windows'
import { rejectionText } from './rejection-text'
import { type BackendOptions, createServices } from './services'
import { readPlaces } from './session/places'
import { setZoom, showZoom } from './ui/zoom'

// The one door to the store for everything outside: pages by their connection,
// the host for what happens to its window.
export interface Backend {
  // Answers at once when the handler is synchronous: requests then keep their
  // order of arrival, and so do their answers.
  request(channel: string, payload: unknown, sender: Sender, privileged?: boolean): unknown
  onEvent(listener: EventListener): () => void
  pageGone(senderId: string): void
  // What a page needs before it can ask.
  pageStart(): { firstFrame: Record<string, string>; places: Record<string, string> | null }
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
  // The program's own window has closed, and the program goes on for other browsers.
  windowGone(): void
  // What the windows show: the store, a lock with pages that go on behind it, or nothing but a lock.
  shown(): Shown
  // `served`: what pages have asked for last.
  close(served?: Promise<void>): Promise<void>
}

export type Shown = 'store' | 'lock over pages' | 'lock'

export function createBackend(options: BackendOptions): Backend {
  const events = new EventQueue()
  const context = createServices(options, events)
  const { exitFlush, followers, log, navigation, search, store, storeLock } = context
  removeLent(context.home)
  removeWorkshops(context.home).catch(error => log.error('export', error))
  if (!store.isLocked) storeLock.begin()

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
      if (!privileged && storeLock.refuses(name, sender))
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
        const isWork = !answersWhileHeld(name) && !isForLockedWindows(name)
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
      context.replaceQuestions.pageGone(senderId)
      context.reminders.pageGone(senderId)
    },
    pageStart() {
      const isClosed = store.isLocked || storeLock.curtain.isDown
      return {
        firstFrame: firstFrameOf(context.settings.onDevice()),
        places: isClosed ? null : readPlaces(store),
      }
    },
    async openAttachment(filename, isAlone = false) {
      const { curtain } = storeLock
      const isHidden = curtain.isDown && (isAlone || !curtain.hasPagesBehind)
      return isHidden ? null : openAttachment(context, filename)
    },
    mayClose: isWindowOpen => exitFlush.mayClose(isWindowOpen),
    openAddress(address) {
      navigation.openAddress(address).catch(error => log.error('navigate', error))
    },
    openFiles: paths => context.openQueue.add(paths),
    setZoom: factor => setZoom(context, factor),
    showZoom: () => showZoom(context),
    windowMaximized: isMaximized => context.emit('window:maximized-changed', isMaximized),
    windowGone: () => context.sessionTabs.windowGone(),
    shown() {
      if (storeLock.curtain.hasPagesBehind) return 'lock over pages'
      return store.isLocked || storeLock.curtain.isDown ? 'lock' : 'store'
    },
    async close(served = Promise.resolve()) {
      // One that fails leaves the others to end, and no readable copies behind.
      const ended = (ending: Promise<void>) => ending.catch(error => log.error('end', error))
      const halvesGone = ended(context.backups.close(served))
      await ended(served)
      await ended(followers.end('cutOff'))
      events.close()
      if (!store.isLocked) {
        await ended(context.savedBeside.beforeEnd())
        await ended(context.sync.sendLast())
        await ended(followers.end('storeHidden', 'storeCloses'))
      }
      await ended(context.mcpServer.close())
      await halvesGone
      // The last connection tidies the file.
      if (search.isReading) await search.close()
      store.close()
      removeLent(context.home)
      await context.spelling.close()
    },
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
