/*
 * Moves base64 pictures out of the HTML of a body into attachments. Each `img` is decoded and
 * checked by its bytes, sent through the `request` that the caller passes in, and then pointed to
 * the stored address, with its natural size where the bytes tell it. The caller gets the new HTML,
 * or the very same string when no picture was replaced.
 */
import {
  RASTER_MIME,
  rasterDimensions,
  sniffRasterFormat,
} from '../../../shared/attachments/raster'
import type { StoredAttachment } from '../../../shared/channels/attachments'
import { decodeDataImageUrl, isDataImageTooLarge, isDataImageUrl } from './data-image'

export type SaveAttachment = (
  channel: 'attachments:save',
  payload: { itemId: string; mime: string; bytes: Uint8Array },
) => Promise<StoredAttachment>

// Old bodies hold pictures as base64. Stores them as attachments, so that no save writes
// them again. What can't be read or stored stays as it is: the page opens in any case.
export async function normalizeBodyDataImages(
  body: string,
  itemId: string,
  request: SaveAttachment,
): Promise<{ body: string; changed: boolean }> {
  if (!body.includes('data:image/')) return { body, changed: false }
  const { body: root } = new DOMParser().parseFromString(body, 'text/html')
  let changed = false
  try {
    for (const image of root.querySelectorAll('img')) {
      const picture = pictureOf(image.getAttribute('src') ?? '')
      if (!picture) continue
      // One at a time, and the image is changed only after its picture is stored. If the second of
      // three fails, the first keeps its new address and the other two their base64.
      const { id, url } = await request('attachments:save', { itemId, ...picture })
      image.setAttribute('src', url)
      image.setAttribute('data-attachment-id', id)
      const size = rasterDimensions(picture.bytes)
      if (size) {
        image.setAttribute('data-natural-width', String(size.width))
        image.setAttribute('data-natural-height', String(size.height))
      }
      changed = true
    }
  } catch (error) {
    console.error('image normalize failed', error)
  }
  // Parsing and writing HTML out again can alter its markup, so a body without a replaced picture
  // goes back as the string that came in.
  return changed ? { body: root.innerHTML, changed } : { body, changed }
}

function pictureOf(src: string): { mime: string; bytes: Uint8Array } | null {
  // The length is checked before decoding, which would take memory for the whole picture.
  if (!isDataImageUrl(src) || isDataImageTooLarge(src)) return null
  try {
    const bytes = decodeDataImageUrl(src)
    const format = sniffRasterFormat(bytes)
    // The type comes from the bytes, whatever the address claims.
    return format && { mime: RASTER_MIME[format], bytes }
  } catch {
    return null
  }
}
