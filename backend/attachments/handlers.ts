import {
  attachmentFilenameFor,
  attachmentHashOf,
  attachmentUrl,
  attachmentUrlOf,
  extractAttachmentRefOccurrences,
} from '../../shared/attachments/names'
import { rasterDimensions } from '../../shared/attachments/raster'
import type {
  attachmentChannels,
  DestroyedPicture,
  StoredAttachment,
} from '../../shared/channels/attachments'
import type { Basis, HandlersOf } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { inParts } from '../blobs/blob-files'
import { isShownElsewhere, placesElsewhere } from '../blobs/blob-refs'
import { noteSource, sourcesOf } from '../blobs/blob-sources'
import { noteDestroyed, unseenRelatives } from '../blobs/destroyed-blobs'
import { requireOpenItem } from '../items/rows'
import type { Sync } from '../sync/service/sync'
import { enterBlob } from './collect'
import type { LastPicture } from './last-picture'
import type { PasteGrants } from './paste-grants'
import { fetchRemotePicture } from './remote-picture'

type Needs = Basis & {
  blobs: BlobFiles
  lastPicture: LastPicture
  pasteGrants: PasteGrants
  sync: Sync
  trustedPictureHosts: ReadonlySet<string>
}

export const attachmentHandlers: HandlersOf<typeof attachmentChannels, Needs> = {
  'attachments:save': async ({ itemId, mime, bytes, made_from }, context) => {
    const saved = await storePicture(context, itemId, mime, bytes)
    const source = made_from && storedHash(made_from)
    if (source) noteSource(context.store, saved.id, source)
    return saved
  },

  'attachments:fetch-remote': async ({ itemId, url }, context) => {
    requireOpenItem(context, itemId)
    if (!(await context.pasteGrants.isGrantedSoon(url))) return { refused: 'not-pasted' }
    const picture = await fetchRemotePicture(url, { trustedHosts: context.trustedPictureHosts })
    if ('refused' in picture) return picture
    const stored = await storePicture(context, itemId, picture.mime, picture.bytes)
    const size = rasterDimensions(picture.bytes)
    return { ...stored, width: size?.width ?? null, height: size?.height ?? null }
  },

  'attachments:copy-image': ({ url }, { host }, sender) => {
    if (!attachmentUrlOf(url)) throw new Error('Not the address of a stored picture')
    host.clipboard.addPicture(sender.id, url)
  },

  'attachments:delete': ({ url }, context) => destroyPicture(context, url),

  'attachments:find-missing': ({ names }, { store }) =>
    names.filter(
      name =>
        !store.get(
          `SELECT 1 FROM blobs WHERE hash = :name UNION ALL SELECT 1 FROM files WHERE id = :name
           UNION ALL SELECT 1 FROM items WHERE id = :name`,
          { name },
        ),
    ),

  'attachments:is-awaited': ({ url }, { sync }) => {
    const hash = attachmentHashOf(url.slice(url.lastIndexOf('/') + 1))
    return hash !== null && sync.ask(hash)
  },

  'attachments:grant-paste-urls': ({ urls }, { pasteGrants }) => pasteGrants.grant(urls),
}

async function storePicture(
  context: Needs,
  itemId: string,
  mime: string,
  bytes: Uint8Array,
): Promise<StoredAttachment> {
  requireOpenItem(context, itemId)
  const { blobs, now, store } = context
  const id = await blobs.add(inParts(bytes), hash =>
    store.write(() => enterBlob(store, hash, now())),
  )
  context.lastPicture.itemId = itemId
  return { id, url: attachmentUrl(itemId, attachmentFilenameFor(id, mime)) }
}

function storedHash(url: string): string | null {
  const [ref] = extractAttachmentRefOccurrences(url)
  return ref ? attachmentHashOf(ref.filename) : null
}

function destroyPicture({ blobs, lastPicture, now, store }: Needs, url: string): DestroyedPicture {
  const [ref] = extractAttachmentRefOccurrences(url)
  const hash = storedHash(url)
  if (!ref || !hash) return { deleted: true, shownIn: [] }
  // The redacted picture was stored a moment ago, for the page it stands in. The address
  // names another page when the old one came here with copied text.
  const itemId = lastPicture.itemId ?? ref.itemId
  const { destroyed, ...answer } = store.write(() => {
    const isKept = blobs.has(hash) && isShownElsewhere(store, hash, itemId)
    const unseen = unseenRelatives(store, hash)
    const destroyed = isKept ? unseen : [hash, ...unseen]
    for (const each of destroyed) noteDestroyed(store, each, now())
    const kept = [...(isKept ? [hash] : []), ...sourcesOf(store, hash)].filter(each =>
      isShownElsewhere(store, each, itemId),
    )
    const shownIn = kept.flatMap(each => placesElsewhere(store, each, itemId))
    return { destroyed, deleted: kept.length === 0, shownIn }
  })
  for (const each of destroyed) blobs.remove(each)
  return answer
}
