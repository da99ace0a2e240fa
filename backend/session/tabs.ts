import { setTimeout as wait } from 'node:timers/promises'
import { type SessionTabsSnapshot, SessionTabsSnapshotSchema } from '../../shared/app/session-tabs'
import type { AnswerOf } from '../../shared/channels/channel'
import type { sessionChannels } from '../../shared/channels/session'
import type { Log } from '../basis'
import { readFileSync } from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import type { Home } from '../home'

type Taken = AnswerOf<(typeof sessionChannels)['session:tabs-take']>
type Saved = AnswerOf<(typeof sessionChannels)['session:tabs-save']>

// The layout of the open tabs, in a file that needs no open store.
export class SessionTabs {
  private lastSeq = 0
  // The page load that took the tabs last. It alone saves them from then on.
  private pageId: string | null = null
  private loadId: string | null = null
  private taken: Promise<Taken> | null = null

  constructor(
    private readonly home: Home,
    private readonly log: Log,
  ) {}

  take(loadId: string, pageId: string): Promise<Taken> {
    if (this.taken && this.loadId === loadId) return this.taken
    // Each load counts its saves from 1.
    this.lastSeq = 0
    this.pageId = pageId
    this.loadId = loadId
    this.taken = this.read()
    return this.taken
  }

  // Saves of one page can overtake each other: only a newer one replaces.
  save(snapshot: SessionTabsSnapshot, pageId: string): Saved {
    if (this.pageId !== null && pageId !== this.pageId) return { outcome: 'stale' }
    if (snapshot.seq <= this.lastSeq) return { outcome: 'stale' }
    try {
      replaceFile(this.home.tabs, JSON.stringify(snapshot))
    } catch (error) {
      this.log.error('session tabs', error)
      return { outcome: 'failed' }
    }
    this.lastSeq = snapshot.seq
    return { outcome: 'stored' }
  }

  private async read(): Promise<Taken> {
    const snapshot = parseSnapshot(await readPatiently(this.home.tabs))
    return snapshot && snapshot.tabIds.length > 0
      ? { mode: 'restore', snapshot }
      : { mode: 'cold', snapshot: null }
  }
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
