import { uiPlatform } from '../../ui'

// Which key is pressed. Letters are told by their place on the keyboard, so that they
// hold on a Russian layout; "Mod" is Ctrl or Cmd on every platform.

export type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'
>

const isMacUi = () => uiPlatform() === 'darwin'

export function hasMod(press: KeyPress): boolean {
  return press.ctrlKey || press.metaKey
}

export function matchesPartHotkey(press: KeyPress): boolean {
  return press.key === 'F6' && !hasMod(press) && !press.altKey
}

export function matchesSidebarHotkey(press: KeyPress): boolean {
  return hasMod(press) && press.shiftKey && !press.altKey && press.code === 'KeyB'
}

export function matchesChatHotkey(press: KeyPress): boolean {
  return hasMod(press) && press.code === 'KeyJ'
}

export function matchesSearchPaletteHotkey(press: KeyPress): boolean {
  return hasMod(press) && !press.shiftKey && press.code === 'KeyK'
}

export function isPrintHotkey(press: KeyPress, mac = isMacUi()): boolean {
  const isCommand = mac ? press.metaKey && !press.ctrlKey : press.ctrlKey
  return isCommand && !press.shiftKey && !press.altKey && press.code === 'KeyP'
}

export function matchesFromFileHotkey(press: KeyPress, mac = isMacUi()): boolean {
  const isCommand = mac ? press.metaKey && !press.ctrlKey : press.ctrlKey && !press.metaKey
  return isCommand && !press.shiftKey && !press.altKey && press.code === 'KeyO'
}

export function matchesSplitOrientationHotkey(press: KeyPress): boolean {
  return hasMod(press) && press.shiftKey && press.code === 'Backslash'
}

export function matchesSplitTabHotkey(press: KeyPress): boolean {
  return hasMod(press) && !press.shiftKey && press.code === 'Backslash'
}

export function matchesCloseTabHotkey(press: KeyPress): boolean {
  return hasMod(press) && !press.shiftKey && !press.altKey && press.code === 'KeyW'
}

export function matchesReopenTabHotkey(press: KeyPress): boolean {
  return hasMod(press) && press.shiftKey && press.code === 'KeyT'
}

export function matchesOutlineHotkey(press: KeyPress): boolean {
  return hasMod(press) && press.shiftKey && press.code === 'KeyO'
}

export function matchFocusPaneHotkey(press: KeyPress): 'primary' | 'secondary' | null {
  if (!hasMod(press) || !press.altKey || press.shiftKey) return null
  if (press.code === 'ArrowLeft') return 'primary'
  return press.code === 'ArrowRight' ? 'secondary' : null
}

export function matchesCycleTabHotkey(press: KeyPress): boolean {
  return hasMod(press) && !press.altKey && press.key === 'Tab'
}

// From 0. Null: no such key.
export function matchGotoTabHotkey(press: KeyPress): number | null {
  const isPlain = hasMod(press) && !press.shiftKey && !press.altKey
  return isPlain && /^[1-9]$/.test(press.key) ? Number(press.key) - 1 : null
}

export function matchesWorkspaceFullscreenHotkey(press: KeyPress): boolean {
  return hasMod(press) && press.shiftKey && !press.altKey && press.code === 'KeyE'
}

// What must not reach the browser while a dialog is open: it would act behind it.
export function isWorkspaceHotkey(
  press: KeyPress,
  { mac = isMacUi(), printAvailable = true }: { mac?: boolean; printAvailable?: boolean } = {},
): boolean {
  const isModOnly = hasMod(press) && !press.altKey
  return (
    press.key === 'F1' ||
    matchesPartHotkey(press) ||
    matchesSidebarHotkey(press) ||
    (isModOnly && ['KeyJ', 'KeyK', 'KeyW', 'Backslash'].includes(press.code)) ||
    (printAvailable && isPrintHotkey(press, mac)) ||
    (isModOnly && press.shiftKey && ['KeyT', 'KeyO'].includes(press.code)) ||
    matchesWorkspaceFullscreenHotkey(press) ||
    (press.altKey && ['ArrowLeft', 'ArrowRight'].includes(press.key)) ||
    matchesCycleTabHotkey(press) ||
    matchGotoTabHotkey(press) !== null
  )
}
