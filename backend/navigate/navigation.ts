import type { NavigateEvents } from '../../shared/channels/navigate'
import { parseProjectUri, parseZelkoraItemUri } from '../../shared/items/uri'
import type { ItemType } from '../../shared/records'
import type { Basis, Sender } from '../basis'
import type { StoreFollower } from '../store/follower'

export type Wish = {
  [Name in keyof NavigateEvents]: { event: Name; payload: NavigateEvents[Name] }
}[keyof NavigateEvents]

// Finds the item behind a link, as `items:resolve-ref` does.
export type ResolveItemRef = (
  ref: string,
) => { item: { id: string; type: ItemType }; project: { id: string } } | null

// Wishes from outside the page to show something: a link opened in the system, a
// second start of the program, a clicked reminder. The newest one waits until a
// page listens.
export class Navigation implements StoreFollower {
  private readonly listeningPages = new Set<string>()
  // Of the program's own window, which comes forward. What is to be shown goes there alone: another
  // one stays where its user left it. Undefined: it isn't there, and every page is told.
  ownPage: string | undefined
  private wish: Wish | null = null
  private address: string | null = null

  constructor(
    private readonly context: Pick<Basis, 'emit' | 'host' | 'log' | 'settings' | 'store'>,
    private readonly resolveItemRef: ResolveItemRef,
    private readonly hasProject: (id: string) => boolean,
  ) {}

  async show(wish: Wish): Promise<void> {
    this.wish = wish
    await this.bringForward()
    this.send()
  }

  // A `zelkora://` address of an item or a project. Behind a locked store it can't be found yet.
  async openAddress(address: string): Promise<void> {
    this.address = this.context.store.isLocked ? address : null
    if (this.address) return this.bringForward()
    const wish = this.wishFor(address)
    if (wish) return this.show(wish)
    await this.bringForward()
    const { emit, settings } = this.context
    emit('app:toast', { level: 'warn', message: notFoundTexts[settings.onDevice().uiLocale] })
  }

  storeShown(): void {
    this.goOn().catch(error => this.context.log.error('navigate', error))
  }

  pageListens({ id, tab }: Pick<Sender, 'id' | 'tab'>): void {
    this.listeningPages.add(id)
    if (tab === undefined) this.ownPage = id
    this.send()
  }

  pageGone(pageId: string): void {
    this.listeningPages.delete(pageId)
    if (this.ownPage === pageId) this.ownPage = undefined
  }

  private async goOn(): Promise<void> {
    if (this.address) await this.openAddress(this.address)
    this.send()
  }

  private wishFor(address: string): Wish | null {
    const projectId = parseProjectUri(address)
    if (projectId) {
      return this.hasProject(projectId)
        ? { event: 'navigate:project', payload: { projectId } }
        : null
    }
    const found = this.resolveItemRef(address)
    if (!found) return null
    const anchor = parseZelkoraItemUri(address)?.anchor
    return {
      event: 'navigate:item',
      payload: {
        id: found.item.id,
        projectId: found.project.id,
        type: found.item.type,
        ...(anchor && { anchor }),
      },
    }
  }

  private async bringForward(): Promise<void> {
    const { host, log } = this.context
    await host.window.show().catch(error => log.error('navigate', error))
  }

  private send(): void {
    if (!this.wish || this.listeningPages.size === 0 || this.context.store.isLocked) return
    const { event, payload } = this.wish
    this.wish = null
    this.context.emit(event, payload, this.ownPage)
  }
}

const notFoundTexts = {
  ru: 'Страница по ссылке не найдена',
  en: 'The linked page was not found',
}
