import { isAnyModalOpen } from '../../ui'
import { allAreas } from '../areas'
import { workspacePorts } from '../workspace-ports'
import { isWorkspaceHotkey } from './hotkey-rules'

// The keys of the whole window. They act inside texts too, unless the focused part keeps the
// key to itself.
export function listenForHotkeys(): () => void {
  window.addEventListener('keydown', onKeyDownFirst, true)
  window.addEventListener('keydown', onKeyDown)
  return () => {
    window.removeEventListener('keydown', onKeyDownFirst, true)
    window.removeEventListener('keydown', onKeyDown)
  }
}

function onKeyDownFirst(event: KeyboardEvent): void {
  if (isAnyModalOpen()) return
  const hotkeys = allAreas().flatMap(area => area.hotkeys ?? [])
  const hotkey = hotkeys.find(each => each.isFirst && each.matches(event))
  if (!hotkey) return
  event.preventDefault()
  event.stopImmediatePropagation()
  hotkey.run(event)
}

export function onKeyDown(event: KeyboardEvent): void {
  if (isAnyModalOpen()) {
    if (isWorkspaceHotkey(event)) event.preventDefault()
    return
  }
  for (const { hotkeys } of allAreas()) {
    const hotkey = hotkeys?.find(each => each.matches(event))
    if (!hotkey) continue
    if (hotkey.isFree?.() === false) return
    event.preventDefault()
    if (hotkey.isOffered?.() !== false) hotkey.run(event)
    return
  }
  workspacePorts.passKeyOn(event)
}
