import { isAnyModalOpen } from '../../ui'
import { allAreas } from '../areas'
import type { Hotkey } from './hotkey'
import { isWorkspaceHotkey } from './hotkey-rules'

// The keys of the whole window. They act inside texts too, unless the focused part keeps the
// key to itself. True: the key is one of them.

export function runFirstHotkey(event: KeyboardEvent): boolean {
  const hotkey = !isAnyModalOpen() && hotkeyOf(event, each => each.isFirst === true)
  if (!hotkey) return false
  event.preventDefault()
  event.stopImmediatePropagation()
  hotkey.run(event)
  return true
}

export function runHotkey(event: KeyboardEvent): boolean {
  const hotkey = hotkeyOf(event)
  const isHeldBack = hotkey?.isHeldBack ?? isAnyModalOpen
  if (isHeldBack()) {
    if (isWorkspaceHotkey(event)) event.preventDefault()
    return false
  }
  if (!hotkey) return false
  if (hotkey.isFree?.() === false) return true
  event.preventDefault()
  if (hotkey.isOffered?.() !== false) hotkey.run(event)
  return true
}

function hotkeyOf(event: KeyboardEvent, isMeant = (_: Hotkey) => true): Hotkey | undefined {
  const hotkeys = allAreas().flatMap(area => area.hotkeys ?? [])
  return hotkeys.find(each => isMeant(each) && each.matches(event))
}
