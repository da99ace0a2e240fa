import { setTimeout as wait } from 'node:timers/promises'
import { type SessionTabsSnapshot, SessionTabsSnapshotSchema } from '../../shared/app/session-tabs'
import type { AnswerOf } from '../../shared/channels/channel'
import type { sessionChannels } from '../../shared/channels/session'
import type { Log, Sender } from '../basis'
import { readFileSync, rmSync } from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import type { Home } from '../home'
import { WindowWatch } from './window-watch'

type Taken = AnswerOf<(typeof sessionChannels)['session:tabs-take']>
type Saved = AnswerOf<(typeof sessionChannels)['session:tabs-save']>

// The program's own window, among the tabs of other browsers.
const OWN = ''

// The layout of the open tabs, in a file that needs no open store. Each window has its own for as
// long as the program runs. The next start shows that of the program's own window, or, where it has
// none, what another browser has changed last.
export class SessionTabs {
  private readonly windows = new Map<string, Held>()
  private readonly watch: WindowWatch

  constructor(
    private readonly home: Home,
    private readonly log: Log,
  ) {
    this.watch = new WindowWatch(home.windowStopped, log)
  }

  take(loadId: string, { id, tab = OWN }: Sender): Promise<Taken> {
    const former = this.windows.get(tab)
    if (former?.loadId === loadId) return former.taken
    const layout = former?.layout.catch(() => this.read()) ?? this.read()
    const mode = this.watch.takeStopped() ? 'unanswered' : 'restore'
    const taken = layout.then(snapshot =>
      snapshot && snapshot.tabIds.length > 0
        ? ({ mode, snapshot } as const)
        : ({ mode: 'cold', snapshot: null } as const),
    )
    // Each load counts its saves from 1.
    this.windows.set(tab, { pageId: id, loadId, lastSeq: 0, layout, taken })
    return taken
  }

  // Late saves of a page that has loaded anew come to nothing. Those of one page can overtake each
  // other: only a newer one replaces.
  save(snapshot: SessionTabsSnapshot, sender: Sender): Saved {
    const { id, tab = OWN } = sender
    const held = this.windows.get(tab)
    if (held && (id !== held.pageId || snapshot.seq <= held.lastSeq)) return { outcome: 'stale' }
    try {
      if (this.isKept(sender)) replaceFile(this.home.tabs, JSON.stringify(snapshot))
    } catch (error) {
      this.log.error('session tabs', error)
      return { outcome: 'failed' }
    }
    if (held) Object.assign(held, { lastSeq: snapshot.seq, layout: Promise.resolve(snapshot) })
    return { outcome: 'stored' }
  }

  // Only of the window whose tabs the next start shows.
  coming(isDone: boolean, sender: Sender): void {
    if (!this.isKept(sender)) return
    if (isDone) this.watch.end()
    else this.watch.begin()
  }

  answers(sender: Sender): void {
    if (this.isKept(sender)) this.watch.answers()
  }

  // The next start shows what this window does.
  isKept({ tab }: Sender): boolean {
    return tab === undefined || !this.windows.has(OWN)
  }

  // The program goes on without its own window, for other browsers.
  windowGone(): void {
    this.windows.delete(OWN)
  }

  clear(): void {
    this.windows.clear()
    rmSync(this.home.tabs, { force: true })
    this.watch.clear()
  }

  private async read(): Promise<SessionTabsSnapshot | null> {
    return parseSnapshot(await readPatiently(this.home.tabs))
  }
}

interface Held {
  // The page load that took the layout last. It alone saves it from then on.
  pageId: string
  loadId: string
  lastSeq: number
  layout: Promise<SessionTabsSnapshot | null>
  taken: Promise<Taken>
}

function parseSnapshot(text: string | null): SessionTabsSnapshot | null {
  if (text === null) return null
  try {
    return SessionTabsSnapshotSchema.safeParse(JSON.parse(text)).data ?? null
  } catch {
    return null
  }
}

// A page that is told of no tabs overwrites the file at once. So a file that is
// only busy, with a virus scanner for one, gets a second before it is given up.
async function readPatiently(path: string): Promise<string | null> {
  for (let attempt = 1; ; attempt++) {
    try {
      return readFileSync(path, 'utf8')
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
      if (attempt === 10) throw error
      await wait(100)
    }
  }
}
