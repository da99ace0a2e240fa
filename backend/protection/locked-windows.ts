import type { ChannelName } from '../../shared/channels/index'

// All that is answered while the windows show a locked store, for whoever finds one there has no
// password: how the windows stand, and what leads to the unlocking.
const ANSWERED: ReadonlySet<string> = new Set<ChannelName>([
  'app:about',
  'app:diagnostics',
  'app:flush-complete',
  'app:ui-ready',
  'app:update-state',
  'settings:get',
  'storage:input',
  'storage:lock',
  'storage:status',
  'storage:unlock',
  'storage:unlock-recovery',
  'telemetry:record',
  'window:close',
  'window:is-maximized',
  'window:minimize',
  'window:toggle-maximize',
  // Ids in files that need no store.
  'session:tabs-coming',
  'session:tabs-save',
  'session:tabs-take',
  // Asked for all the time, and answered from memory.
  'sync:enroll-list',
  'sync:status',
  // A quick note is sealed until the store is open.
  'capture:hide',
  'capture:keep-draft',
  'capture:ready',
  'capture:show',
  // A password can be pasted by the mouse.
  'editor:context-action',
  'editor:context-dismiss',
  'editor:context-press',
])

export const isForLockedWindows = (channel: string) => ANSWERED.has(channel)
