import type { windowChannels } from '../../shared/channels/window'
import type { Basis, HandlersOf } from '../basis'

// The page reads none of these answers but one, and a rejection would only be
// recorded as a failure of the page.
export const windowHandlers: HandlersOf<typeof windowChannels> = {
  'window:minimize': (_, context) => attempt(context, window => window.minimize()),
  'window:toggle-maximize': (_, context) => attempt(context, window => window.toggleMaximize()),
  'window:is-maximized': async (_, context) =>
    (await attempt(context, window => window.isMaximized())) ?? false,
  'window:close': (_, context) => {
    // Not awaited: the window asks this page to save first, and then goes.
    attempt(context, window => window.close())
  },
  'window:limit-drawing': async ({ isDrawing }, context, { tab }) => {
    // Other browsers ask their user.
    if (tab === undefined) await attempt(context, window => window.limitDrawing(isDrawing))
  },
}

async function attempt<Answer>(
  { host, log }: Basis,
  act: (window: Basis['host']['window']) => Promise<Answer>,
): Promise<Answer | undefined> {
  try {
    return await act(host.window)
  } catch (error) {
    log.error('window', error)
  }
}
