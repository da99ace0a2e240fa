import { z } from 'zod'
import { CappedItemId, cappedText } from '../payload-caps'
import type { Item, ItemVersion } from '../records'
import { request } from './channel'

const one = z.object({ id: CappedItemId })
const ofItem = z.object({ itemId: CappedItemId })
const label = cappedText(10_000, 'название версии длиннее допустимого')

export interface VersionCheckoutInfo {
  activeVersionId: string
  activeCreatedAt: string
  activeLabel: string | null
  headVersionId: string
}

export const versionChannels = {
  'versions:list': request(ofItem).answers<ItemVersion[]>(),
  'versions:get': request(one).answers<ItemVersion>(),
  'versions:create': request(ofItem.extend({ label: label.optional() })).answers<void>(),
  // `only_text`: what a conversion of the page is taken back by. Title and properties stay.
  // `gone_on_from`: the older version that the item went on from. What has changed since stays.
  'versions:activate': request(
    one.extend({
      only_text: z.literal(true).optional(),
      gone_on_from: CappedItemId.optional(),
    }),
  ).answers<Item>(),
  // Only while an older version is the active one.
  'versions:checkout-state': request(ofItem).answers<VersionCheckoutInfo | null>(),
  'versions:rename': request(one.extend({ label })).answers<void>(),
  'versions:delete': request(one).answers<void>(),
  'versions:restore-as-copy': request(one).answers<Item>(),
}
