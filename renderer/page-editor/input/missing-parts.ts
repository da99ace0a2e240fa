/*
 * Finds out after a paste or drop which of the pictures, files, diagrams and pages it names are
 * not in the store, saves again the pictures whose pixels came along, and warns about the rest.
 * The slice itself goes in unchanged, without waiting for that. For pasted HTML ProseMirror calls
 * the three props in this order: the HTML is read for picture data, the slice for names, then the
 * clipboard for a picture of its own. What they gather meets in one `Pasted` object, which
 * `settle` works from.
 */
import type { Attrs, Slice } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { type PixelSize, rasterDimensions } from '../../../shared/attachments/raster'
import { invoke, translateCached as t, useToastStore } from '../../ui'
import { decodeDataImageUrl } from '../../workspace'
import { bytesOf, pictureIn, savePicture } from '../arriving/pasted-and-dropped'
import { PICTURE_TAKEN_OVER_TR } from '../core/transaction-metas'

const KINDS = {
  image_figure: ['attachmentId', 'pasteParts.pictures'],
  file_attachment_chip: ['fileId', 'pasteParts.files'],
  diagram_embed: ['diagramId', 'pasteParts.diagrams'],
  page_embed: ['pageId', 'pasteParts.pages'],
} as const
type Kind = keyof typeof KINDS

// Another program on this machine can have a store of its own. What is copied there names pictures,
// files and pages that only it has: they don't come along, and nobody should find that out later.
// But pictures are copied with what they show, for every program.
export function missingPartsPlugin(itemId: string | null): Plugin {
  let last: Pasted = { pixels: null, shown: new Map(), isTurned: false }
  let shown: Pasted['shown'] = new Map()
  let isTurned = false
  return new Plugin({
    props: {
      transformPastedHTML(html) {
        shown = new Map(Array.from(html.matchAll(COPIED_PICTURE), ([, data, name]) => [name, data]))
        isTurned = TURNED_PICTURE.test(html)
        return html
      },
      transformPasted(slice, view) {
        const parts = partsOf(slice)
        const pasted = { pixels: null, shown, isTurned }
        // `settle` gets this very object, so it sees the `pixels` that `handlePaste` sets only
        // later. That works because it waits for `attachments:find-missing` before it reads them.
        last = pasted
        // Emptied, or a next paste without HTML would find the pictures of this one.
        shown = new Map()
        if (parts.size > 0) void settle(view, itemId, parts, pasted).catch(() => {})
        return slice
      },
      handlePaste(_view, { clipboardData }) {
        last.pixels = pictureIn(clipboardData)
        return false
      },
    },
  })
}

interface Pasted {
  // Of one picture alone.
  pixels: File | null
  // By the names of pictures among text.
  shown: ReadonlyMap<string | undefined, string | undefined>
  // What is copied of one alone is turned already.
  isTurned: boolean
}

// As `copied-pictures` writes it.
const COPIED_PICTURE =
  /<img [^>]*?src="(data:image\/[^"]*)" (?:data-turned="\d+" )?data-zelkora-src="[^"]*" data-attachment-id="([^"]*)"/g
/**
 * Without the `g` flag, `test` begins at the start of the text each time.
 */
const TURNED_PICTURE = /<img [^>]*? data-turned="/

async function settle(
  view: EditorView,
  itemId: string | null,
  parts: ReadonlyMap<string, Kind>,
  pasted: Pasted,
): Promise<void> {
  const missing = await invoke('attachments:find-missing', { names: [...parts.keys()] })
  const lost: string[] = []
  for (const name of missing) {
    const data = pasted.shown.get(name)
    // The pixels from the clipboard carry no name, so they count only where the slice names a
    // single part. Among several, each picture needs its own data from the HTML.
    const picture = (parts.size === 1 && pasted.pixels) || (data && fileOf(data))
    // Without an `itemId`, or when saving fails, this name is lost, but the next ones are still
    // tried.
    const isStored =
      picture &&
      itemId &&
      (await storePixels(view, itemId, name, picture, pasted.isTurned).catch(() => false))
    if (!isStored) lost.push(name)
  }
  tellMissing(parts, lost)
}

function fileOf(dataUrl: string): File {
  // Of `data:image/png;base64,...` this leaves `image/png`.
  const type = dataUrl.slice('data:'.length, dataUrl.indexOf(';'))
  return new File([decodeDataImageUrl(dataUrl)], '', { type })
}

function partsOf(slice: Slice): Map<string, Kind> {
  const parts = new Map<string, Kind>()
  slice.content.descendants(({ attrs, type }) => {
    const kind = type.name as Kind
    // Other node types have no entry in `KINDS`, and reading `[0]` of it would throw. As names are
    // the keys, a part that stands there twice counts once.
    const name = Object.hasOwn(KINDS, kind) && attrs[KINDS[kind][0]]
    if (name) parts.set(name, kind)
  })
  return parts
}

// False: it stands nowhere any more.
async function storePixels(
  view: EditorView,
  itemId: string,
  name: string,
  pixels: File,
  isTurned: boolean,
): Promise<boolean> {
  const bytes = await bytesOf(pixels)
  const { picture } = await savePicture(itemId, pixels.type, bytes)
  const size = isTurned ? rasterDimensions(bytes) : null
  // The editor can be gone by the time the picture is saved.
  if (view.isDestroyed) return false
  const { tr } = view.state
  tr.doc.descendants(({ attrs, type }, pos) => {
    if (type.name !== 'image_figure' || attrs.attachmentId !== name) return
    const values = { ...picture, ...(size && turnedAttrs(attrs, size)) }
    // Setting attributes moves nothing, so each `pos` of the walk stays right while `tr` grows.
    for (const [attr, value] of Object.entries(values)) tr.setNodeAttribute(pos, attr, value)
  })
  if (tr.docChanged) view.dispatch(tr.setMeta(PICTURE_TAKEN_OVER_TR, true))
  return tr.docChanged
}

// A picture that comes turned stays as large as it was shown.
function turnedAttrs({ width, rotation }: Attrs, size: PixelSize): object {
  // On its side, the old width becomes the height: with `rotation` 90, `width` 300 and turned
  // pixels of 600 by 800 the new width is 300 * 600 / 800 = 225, and the height is 300 again.
  const isOnItsSide = width !== null && rotation % 180 !== 0
  return {
    rotation: 0,
    width: isOnItsSide ? Math.round((width * size.width) / size.height) : width,
    naturalWidth: size.width,
    naturalHeight: size.height,
  }
}

function tellMissing(parts: ReadonlyMap<string, Kind>, missing: readonly string[]): void {
  // Counted by kind, in the order of `KINDS`; a kind that lost nothing isn't named.
  const counts = Object.entries(KINDS).flatMap(([kind, [, key]]) => {
    const count = missing.filter(name => parts.get(name) === kind).length
    return count > 0 ? [t(key, { count })] : []
  })
  if (counts.length === 0) return
  useToastStore.getState().push(t('pasteParts.missing', { parts: counts.join(', ') }), 'warn')
}
