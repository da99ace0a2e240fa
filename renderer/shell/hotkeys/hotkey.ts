import type { HotkeyAction } from './hotkey-groups'
import type { KeyPress } from './hotkey-rules'

export interface Hotkey {
  // The key's row in the list of keys.
  action: HotkeyAction
  // Which key of that row it is: the first, unless this says another.
  place?: number
  matches(press: KeyPress): boolean
  // Acts before whatever has the focus: that may know the key too.
  isFirst?: boolean
  // By what is open over the page. Unless this says otherwise, every dialog and menu does it.
  isHeldBack?(): boolean
  // False: the key belongs to whatever has the focus.
  isFree?(): boolean
  // False: it does nothing yet and isn't listed. The browser doesn't get it either.
  isOffered?(): boolean
  run(event: KeyboardEvent): void
}
