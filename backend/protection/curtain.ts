import type { Basis, Sender } from '../basis'
import type { ExportPlaces } from '../export/places'
import type { ReplaceQuestions } from '../files/replace-questions'
import type { Followers } from '../store/followers'
import { isForLockedWindows } from './locked-windows'
import type { OpenDialogs } from './open-dialogs'

// Between the last request of some work in a page and its next one.
const PAUSE_MS = 10_000

// While something is under way, the store can't be locked yet. The windows show a locked one already,
// and nobody is answered but the pages that somebody waits for, until they are done.
export class Curtain {
  private pages: ReadonlySet<string> | null = null
  private pending = 0
  private fellAt = 0
  private askedAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly context: Pick<Basis, 'uptime'> & {
      exportPlaces: ExportPlaces
      followers: Followers
      openDialogs: OpenDialogs
      replaceQuestions: ReplaceQuestions
    },
  ) {}

  get isDown(): boolean {
    return this.pages !== null
  }

  // `pages`: those that go on.
  fall(pages: ReadonlySet<string>): void {
    if (!this.isDown) this.fellAt = this.context.uptime()
    this.pages = new Set(pages)
  }

  // For how long, if it is.
  get downMs(): number {
    return this.context.uptime() - this.fellAt
  }

  get hasPagesBehind(): boolean {
    return this.pages !== null && this.pages.size > 0
  }

  rise(): void {
    this.pages = null
  }

  // For this page the store is locked.
  hidesFrom({ id, page }: Sender): boolean {
    return this.pages !== null && !(page === 'main' && this.pages.has(id))
  }

  // Nobody gets another key to the store meanwhile, whatever he has open.
  refuses(channel: string, sender: Sender): boolean {
    const isForWork = !this.hidesFrom(sender) && !channel.startsWith('storage:')
    return this.isDown && !isForWork && !isForLockedWindows(channel)
  }

  // Somebody waits for the answer.
  async follow<T>(answer: Promise<T>): Promise<T> {
    this.pending += 1
    try {
      return await answer
    } finally {
      this.pending -= 1
      this.heard()
    }
  }

  heard(): void {
    this.askedAt = this.context.uptime()
  }

  // Whether something is under way that needs a page.
  get isPageAtWork(): boolean {
    const { exportPlaces, openDialogs, replaceQuestions, uptime } = this.context
    return (
      // Whoever chooses a file for so long has gone.
      this.pending > openDialogs.count + replaceQuestions.count ||
      uptime() - this.askedAt < PAUSE_MS ||
      exportPlaces.isAtWork
    )
  }

  // Whether something is under way that a lock would cut off.
  get isWorkBehind(): boolean {
    return this.isPageAtWork || this.context.followers.areAtWork
  }
}
