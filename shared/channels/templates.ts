import { z } from 'zod'
import { CappedItemId } from '../channel-payloads'
import { ITEM_BODY_MAX_CHARS } from '../payload-caps'
import { request } from './channel'

export interface PageTemplate {
  id: string
  name: string
  body: string
}

export const templateChannels = {
  'templates:list': request().answers<PageTemplate[]>(),
  'templates:save': request(
    z.object({
      name: z.string().max(10_000),
      body: z.string().max(ITEM_BODY_MAX_CHARS, 'тело элемента длиннее допустимого'),
    }),
  ).answers<void>(),
  'templates:delete': request(z.object({ id: CappedItemId })).answers<void>(),
}
