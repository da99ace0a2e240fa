import type { PageBridge } from '../../../bridge/page-bridge'
import { DEFAULT_LOCALE } from '../../../shared/settings/record'
import { t } from '../../../shared/translate'
import { passUndo } from '../overlays/toasts/newest-undo'
import { readCachedLocale } from './locale'
import { userError } from './localize-error'

// The only module of the pages that touches `window.api`.

export const invoke: PageBridge['invoke'] = (channel, ...payload) => {
  if (isSilent) return new Promise(() => {})
  if (STEP_WITHOUT_OFFER.test(channel)) passUndo()
  // Each request rejects on its own, so that every caller shows its own failure.
  const bridge = pageBridge()
  return bridge ? bridge.invoke(channel, ...payload) : Promise.reject(missingBridge())
}

// What the user makes, does with folders, projects, spaces and the order of pages, turns a page into, or
// lets the assistant write. No message offers to take that back.
const STEP_WITHOUT_OFFER =
  /^(item-folders|folders|projects|spaces):(?!list|count)|^items:(convert-format|create|duplicate|flip-page-to-text|lock|reorder-sidebar)$|^versions:(activate|restore-as-copy)$|^(extract:to-page|files:delete|llm:apply-action)$/

// For a page that is about to load anew: what it would still write was meant for the store that it
// shows, and another one stands there.
export function askNoMore(): void {
  isSilent = true
}

let isSilent = false

// Without the bridge nothing is ever pushed.
export const on: PageBridge['on'] = (event, callback) =>
  window.api ? window.api.on(event, callback) : () => {}

// The rest of the bridge: dropped files, and what this window can do.
export function pageBridge(): PageBridge | undefined {
  // Without a window too: in tests modules ask when they load, and timers when it is gone.
  return globalThis.window?.api
}

// False in a tab of another browser.
export const isOwnWindow = (): boolean => pageBridge()?.isOwnWindow !== false

function missingBridge(): Error {
  return userError(t(readCachedLocale() ?? DEFAULT_LOCALE, 'bridge.missing'))
}
