import { z } from 'zod'
import type { VersionPreview } from '../items/version-preview'
import { CappedItemId } from '../payload-caps'
import type { ItemVersion } from '../records'
import { request } from './channel'

// A version as lists show it. The texts of years would take seconds to travel: `versions:get`
// reads the one that is wanted.
export interface HistoryVersion extends Omit<ItemVersion, 'body'> {
  // The same for equal texts alone. None: a lock hides the text.
  text_key: string | null
  preview: VersionPreview | null
}

export interface HistoryBundle {
  versions: HistoryVersion[]
  activeVersionId: string | null
}

export const historyChannels = {
  'history:load': request(z.object({ itemId: CappedItemId })).answers<HistoryBundle>(),
}
