import { attachmentFilenameFor, attachmentUrl } from '../../shared/attachments/names'
import { RASTER_MIME, rasterDimensions, sniffRasterFormat } from '../../shared/attachments/raster'
import type { Basis } from '../basis'
import { type BlobFiles, inParts } from '../blobs/blob-files'
import { enterBlob } from './collect'

const SHOWN_WIDTH_PX = 640

// Of the element by which a page shows it.
export type PictureAttributes = Readonly<Record<string, string>>

// Keeps a picture that came within a text. Null: no browser shows it.
export async function keepInnerPicture(
  { blobs, now, store }: Basis & { blobs: BlobFiles },
  itemId: string,
  bytes: Uint8Array,
): Promise<PictureAttributes | null> {
  const format = sniffRasterFormat(bytes)
  if (!format) return null
  const hash = await blobs.add(inParts(bytes), hash =>
    store.write(() => enterBlob(store, hash, now())),
  )
  const size = rasterDimensions(bytes)
  return {
    src: attachmentUrl(itemId, attachmentFilenameFor(hash, RASTER_MIME[format])),
    'data-attachment-id': hash,
    ...(size && {
      width: String(Math.min(size.width, SHOWN_WIDTH_PX)),
      'data-natural-width': String(size.width),
      'data-natural-height': String(size.height),
    }),
  }
}
