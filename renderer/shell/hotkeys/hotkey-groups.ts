import type { MessageKey } from '../../../shared/messages'
import { formatHotkey, uiPlatform } from '../../ui'

// The cheat sheet's table. It only names the keys for the user: the editors, the canvas,
// the calendar and the root bind them. "Mod" and "Alt" read as the platform calls them.

export interface HotkeyEntry {
  // One or two combinations that do the same, or its opposite.
  keys: readonly string[]
  actionKey: MessageKey
}

export interface HotkeyGroup {
  id: 'global' | 'editor' | 'code' | 'diagram' | 'calendar' | 'search'
  titleKey: MessageKey
  entries: readonly HotkeyEntry[]
}

const groups = [
  {
    id: 'global',
    titleKey: 'hotkeys.group.global',
    entries: [
      { keys: ['Mod+K'], actionKey: 'hotkeys.global.search' },
      { keys: ['Mod+N'], actionKey: 'hotkeys.global.newPage' },
      { keys: ['Mod+Shift+N'], actionKey: 'hotkeys.global.newDiagram' },
      { keys: ['Mod+Alt+N'], actionKey: 'hotkeys.global.newCodePage' },
      { keys: ['Mod+O'], actionKey: 'hotkeys.global.fromFile' },
      { keys: ['Mod+Shift+B'], actionKey: 'hotkeys.global.sidebar' },
      { keys: ['Mod+J'], actionKey: 'hotkeys.global.assistant' },
      { keys: ['Mod+Shift+E'], actionKey: 'hotkeys.global.expandPage' },
      { keys: ['Mod+Shift+O'], actionKey: 'hotkeys.global.outline' },
      { keys: ['Mod+\\'], actionKey: 'hotkeys.global.splitTab' },
      { keys: ['Mod+Shift+\\'], actionKey: 'hotkeys.global.splitOrientation' },
      { keys: ['Mod+Alt+←', 'Mod+Alt+→'], actionKey: 'hotkeys.global.focusPane' },
      { keys: ['F6', 'Shift+F6'], actionKey: 'hotkeys.global.nextPart' },
      { keys: ['Mod+W'], actionKey: 'hotkeys.global.closeTab' },
      { keys: ['Mod+Shift+T'], actionKey: 'hotkeys.global.reopenTab' },
      { keys: ['Ctrl+Tab', 'Ctrl+Shift+Tab'], actionKey: 'hotkeys.global.cycleTab' },
      { keys: ['Mod+1 … 9'], actionKey: 'hotkeys.global.gotoTab' },
      { keys: ['Alt+←', 'Alt+→'], actionKey: 'hotkeys.global.navHistory' },
      { keys: ['Esc'], actionKey: 'hotkeys.global.escLadder' },
      { keys: ['Mod+Shift+Space'], actionKey: 'hotkeys.global.quickCapture' },
      { keys: ['Mod+P'], actionKey: 'hotkeys.global.printPage' },
      { keys: ['Mod+,'], actionKey: 'viewRail.settings' },
      { keys: ['F1'], actionKey: 'hotkeys.global.cheatsheet' },
    ],
  },
  {
    id: 'editor',
    titleKey: 'hotkeys.group.editor',
    entries: [
      { keys: ['Mod+Z', 'Mod+Y'], actionKey: 'hotkeys.editor.undoRedo' },
      { keys: ['Mod+Shift+Z'], actionKey: 'hotkeys.editor.redo' },
      { keys: ['Mod+B'], actionKey: 'hotkeys.editor.bold' },
      { keys: ['Mod+I'], actionKey: 'hotkeys.editor.italic' },
      { keys: ['Mod+U'], actionKey: 'hotkeys.editor.underline' },
      { keys: ['Mod+Shift+S'], actionKey: 'hotkeys.editor.strike' },
      { keys: ['Mod+E'], actionKey: 'hotkeys.editor.code' },
      { keys: ['Mod+A'], actionKey: 'hotkeys.editor.selectAll' },
      { keys: ['Alt+↑', 'Alt+↓'], actionKey: 'hotkeys.editor.moveBlock' },
      { keys: ['Mod+D', 'Shift+Alt+↓'], actionKey: 'hotkeys.editor.duplicate' },
      { keys: ['Shift+Enter'], actionKey: 'hotkeys.editor.softBreak' },
      { keys: ['Mod+Enter', 'Mod+Shift+Enter'], actionKey: 'hotkeys.editor.lineBelow' },
      { keys: ['Tab', 'Shift+Tab'], actionKey: 'hotkeys.editor.indent' },
      { keys: ['Esc', 'Tab'], actionKey: 'hotkeys.editor.leaveText' },
      { keys: ['Ctrl+Home', 'Ctrl+End'], actionKey: 'hotkeys.editor.docEnds' },
    ],
  },
  {
    id: 'code',
    titleKey: 'hotkeys.group.code',
    entries: [
      { keys: ['Mod+F'], actionKey: 'hotkeys.code.find' },
      { keys: ['Mod+H'], actionKey: 'hotkeys.code.replace' },
      { keys: ['F3', 'Shift+F3'], actionKey: 'hotkeys.code.findNext' },
      { keys: ['Mod+D'], actionKey: 'hotkeys.code.selectNext' },
      { keys: ['Mod+Shift+L'], actionKey: 'hotkeys.code.selectAllOcc' },
      { keys: ['Mod+Alt+G'], actionKey: 'hotkeys.code.gotoLine' },
    ],
  },
  {
    id: 'diagram',
    titleKey: 'hotkeys.group.diagram',
    entries: [
      { keys: ['Mod+Shift+K'], actionKey: 'hotkeys.diagram.shapePalette' },
      { keys: ['V', '1'], actionKey: 'hotkeys.diagram.select' },
      { keys: ['H', 'Space'], actionKey: 'hotkeys.diagram.pan' },
      { keys: ['R', '2'], actionKey: 'hotkeys.diagram.rectangle' },
      { keys: ['D', '3'], actionKey: 'hotkeys.diagram.diamond' },
      { keys: ['O', '4'], actionKey: 'hotkeys.diagram.ellipse' },
      { keys: ['A', '5'], actionKey: 'hotkeys.diagram.arrow' },
      { keys: ['L', '6'], actionKey: 'hotkeys.diagram.line' },
      { keys: ['P', '7'], actionKey: 'hotkeys.diagram.draw' },
      { keys: ['T', '8'], actionKey: 'hotkeys.diagram.text' },
      { keys: ['Mod+D'], actionKey: 'hotkeys.diagram.duplicate' },
      { keys: ['Mod+A'], actionKey: 'hotkeys.diagram.selectAll' },
      { keys: ['Delete', 'Backspace'], actionKey: 'hotkeys.diagram.delete' },
      { keys: ['Mod+Z', 'Mod+Shift+Z'], actionKey: 'hotkeys.diagram.undoRedo' },
      { keys: ['Esc'], actionKey: 'hotkeys.diagram.deselect' },
      { keys: ['Mod+[', 'Mod+]'], actionKey: 'hotkeys.diagram.layerOrder' },
    ],
  },
  {
    id: 'calendar',
    titleKey: 'hotkeys.group.calendar',
    entries: [
      { keys: ['T'], actionKey: 'hotkeys.calendar.today' },
      { keys: ['M'], actionKey: 'hotkeys.calendar.month' },
      { keys: ['W'], actionKey: 'hotkeys.calendar.week' },
      { keys: ['D'], actionKey: 'hotkeys.calendar.day' },
      { keys: ['Mod'], actionKey: 'hotkeys.calendar.copyEvent' },
    ],
  },
  {
    id: 'search',
    titleKey: 'hotkeys.group.search',
    entries: [
      { keys: ['Mod+K'], actionKey: 'hotkeys.search.open' },
      { keys: ['›'], actionKey: 'hotkeys.search.commandMode' },
      { keys: ['↑', '↓'], actionKey: 'hotkeys.search.navigate' },
      { keys: ['↑'], actionKey: 'hotkeys.search.history' },
      { keys: ['Enter'], actionKey: 'hotkeys.search.execute' },
      { keys: ['Esc'], actionKey: 'hotkeys.search.close' },
    ],
  },
] as const satisfies readonly HotkeyGroup[]

export const HOTKEY_GROUPS: readonly HotkeyGroup[] = groups

export type HotkeyAction = (typeof groups)[number]['entries'][number]['actionKey']

// The keys of an action, for menus, tooltips and the palette, as the platform calls them.
export function hotkeyLabel(action: HotkeyAction, platform = uiPlatform(), place = 0): string {
  const entries = HOTKEY_GROUPS.flatMap(group => group.entries)
  const keys = entries.find(entry => entry.actionKey === action)?.keys[place] ?? ''
  return formatHotkey(keys, platform)
}
