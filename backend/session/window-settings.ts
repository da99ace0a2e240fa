import type { AppSettings } from '../../shared/settings/record'
import type { Sender } from '../basis'
import type { Settings } from '../settings/settings'

type OfWindow = Pick<AppSettings, 'activeSpaceId' | 'splitOrientation' | 'splitRatio'>

// Each window shows a space of its own, and what it asks is about that one; and each has its own two
// panes. The settings have what the next start shows.
export class WindowSettings {
  private readonly ofTabs = new Map<string, OfWindow>()

  constructor(private readonly settings: Settings) {}

  of({ tab }: Sender): OfWindow {
    const { activeSpaceId, splitOrientation, splitRatio } = this.settings.onDevice()
    const stored = { activeSpaceId, splitOrientation, splitRatio }
    if (tab === undefined) return stored
    // Another browser begins with them, and goes on by itself.
    const own = this.ofTabs.get(tab) ?? stored
    this.ofTabs.set(tab, own)
    return own
  }

  // What is missing stays.
  keep(changes: { [Name in keyof OfWindow]?: OfWindow[Name] | undefined }, sender: Sender): void {
    const own = this.of(sender)
    if (sender.tab === undefined) return
    this.ofTabs.set(sender.tab, {
      activeSpaceId: changes.activeSpaceId ?? own.activeSpaceId,
      splitOrientation: changes.splitOrientation ?? own.splitOrientation,
      splitRatio: changes.splitRatio ?? own.splitRatio,
    })
  }
}
