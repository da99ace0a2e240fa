/*
 * Defines the requests that list, save and delete page templates. Saving takes a name and a body
 * but no id and answers nothing, so the id needed for deletion comes from the list.
 */
import { z } from 'zod'
import { CappedBody, CappedItemId, cappedText } from '../payload-caps'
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
      name: cappedText(10_000, 'имя шаблона длиннее допустимого'),
      body: CappedBody,
    }),
  ).answers<void>(),
  'templates:delete': request(z.object({ id: CappedItemId })).answers<void>(),
}
