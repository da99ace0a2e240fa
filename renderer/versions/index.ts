/*
 * Lets other folders use the versions, with TextChanges loaded on first render.
 */
import { lazy } from 'react'

export { itemOnScreen, liveItemAsVersion } from './item-on-screen'
export { bumpVersionEpoch, replaceStored } from './version-checkout'

/**
 * React's lazy wants a default export, so the named one is wrapped.
 */
export const TextChanges = lazy(async () => ({
  default: (await import('./text-changes')).TextChanges,
}))
