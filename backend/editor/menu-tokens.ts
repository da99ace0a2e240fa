import { randomId } from '../ids'
import type { StoreFollower } from '../store/follower'

const TOKEN_MS = 60 * 1000

// Each context menu of an editor is good for one answer, and for a minute.
export class MenuTokens implements StoreFollower {
  private readonly menus = new Map<string, { word: string; expiresAt: number }>()

  constructor(private readonly now: () => Date) {}

  // `word`: the misspelled one that the menu is about.
  open(word: string): { token: string; expiresAt: number } {
    const time = this.now().getTime()
    // Menus that were replaced by a newer one are never answered.
    for (const [token, menu] of this.menus) if (menu.expiresAt < time) this.menus.delete(token)
    const token = randomId(32)
    const expiresAt = time + TOKEN_MS
    this.menus.set(token, { word, expiresAt })
    return { token, expiresAt }
  }

  storeLocked(): void {
    this.menus.clear()
  }

  take(token: string): { word: string } | null {
    const menu = this.menus.get(token)
    this.menus.delete(token)
    return menu && menu.expiresAt >= this.now().getTime() ? menu : null
  }
}
