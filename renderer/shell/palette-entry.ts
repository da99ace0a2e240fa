import type { MessageKey } from '../../shared/messages'
import type { Translate } from '../../shared/translate'
import type { Hotkey } from './hotkeys/hotkey'

// A command: the user finds it by its name in the palette, and its key runs it too. To join, it
// stands in the `palette` of its area, with all that there is to say of it. Its place among the
// others is that of its id in `search/palette/command-order.ts`.
//
//   registerArea({ id: 'settings', palette: [
//     { id: 'open-settings', group: 'settings', title: 'palette.openSettings', run: openSettings },
//   ] })
export interface PaletteEntry {
  id: string
  group: PaletteGroup
  title: MessageKey | ((t: Translate) => string)
  // In lower case. They find it too.
  keywords?: readonly string[]
  hotkey?: Omit<Hotkey, 'run'>
  // Asked whenever the palette looks for commands: it must be quick.
  isApplicable?(context: PaletteContext): boolean
  // Also run by the key, whether it applies or not: without its object it does nothing.
  run(): unknown
}

export type PaletteGroup = 'create' | 'page' | 'tools' | 'view' | 'export' | 'settings'

// What the user has before him.
export interface PaletteContext {
  activeTabType: 'note' | 'code' | 'diagram' | null
  // Of a text page.
  activeTabLanguage: string | null
  hasEditorTabs: boolean
  currentProjectId: string | null
}

export function hotkeysOf(entries: readonly PaletteEntry[]): Hotkey[] {
  return entries.flatMap(({ hotkey, run }) => {
    // Held down, the key acts once.
    const runOnce = (event: KeyboardEvent) => void (event.repeat || run())
    return hotkey ? { ...hotkey, run: runOnce } : []
  })
}
