import type { Sender } from '../basis'
import type { Settings } from '../settings/settings'

// Each window shows a space of its own, and what it asks is about that one. The settings have the one
// that the next start shows.
export class ShownSpaces {
  private readonly ofTabs = new Map<string, string | undefined>()

  constructor(private readonly settings: Settings) {}

  // Undefined: nobody has chosen one.
  of({ tab }: Sender): string | undefined {
    const { activeSpaceId } = this.settings.onDevice()
    if (tab === undefined) return activeSpaceId
    // Another browser begins with it, and goes on by itself.
    if (!this.ofTabs.has(tab)) this.ofTabs.set(tab, activeSpaceId)
    return this.ofTabs.get(tab)
  }

  choose(spaceId: string, { tab }: Sender): void {
    if (tab !== undefined) this.ofTabs.set(tab, spaceId)
  }
}
