import { z } from 'zod'
import { CappedItemId } from '../payload-caps'
import type { ItemVersion } from '../records'
import { request } from './channel'

export interface HistoryBundle {
  versions: ItemVersion[]
  activeVersionId: string | null
}

export const historyChannels = {
  'history:load': request(z.object({ itemId: CappedItemId })).answers<HistoryBundle>(),
}
