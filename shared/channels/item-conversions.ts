import { z } from 'zod'
import { CappedBody, CappedItemId, CappedTitle } from '../payload-caps'
import { type Item, ItemBodyFormatSchema } from '../records'
import { request } from './channel'

export interface FormatConversion {
  changed: boolean
  // The version that keeps what the new format lost.
  anchorVersionId: string | null
  item: Item
}

export type PageFlip =
  | { flipped: true; item: Item; anchorVersionId?: string }
  | { flipped: false; reason: 'stale-body' | 'not-html' | 'not-blank' }

// Between rich document and plain text.
export const itemConversionChannels = {
  'items:convert-format': request(
    z.object({ id: CappedItemId, to: ItemBodyFormatSchema }),
  ).answers<FormatConversion>(),
  'items:flip-page-to-text': request(
    z.object({
      id: CappedItemId,
      title: CappedTitle,
      // What the page took for stored: the flip is refused when it isn't any more.
      expectedBody: CappedBody,
      source: z.discriminatedUnion('kind', [
        z.object({ kind: z.literal('plain'), text: CappedBody }),
        z.object({ kind: z.literal('document'), html: CappedBody }),
      ]),
    }),
  ).answers<PageFlip>(),
}
