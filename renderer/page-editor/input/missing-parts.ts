import type { Slice } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { invoke, translateCached as t, useToastStore } from '../../ui'
import { bytesOf, pictureIn, savePicture } from '../arriving/pasted-and-dropped'
import { PENDING_IMAGE_TR } from '../core/transaction-metas'

const KINDS = {
  image_figure: ['attachmentId', 'pasteParts.pictures'],
  file_attachment_chip: ['fileId', 'pasteParts.files'],
  diagram_embed: ['diagramId', 'pasteParts.diagrams'],
  page_embed: ['pageId', 'pasteParts.pages'],
} as const
type Kind = keyof typeof KINDS

// Another program on this machine can have a store of its own. What is copied there names pictures,
// files and pages that only it has: they don't come along, and nobody should find that out later.
// But one picture alone is copied with its pixels, for every program.
export function missingPartsPlugin(itemId: string | null): Plugin {
  let last: { pixels: File | null } = { pixels: null }
  return new Plugin({
    props: {
      transformPasted(slice, view) {
        const parts = partsOf(slice)
        const pasted = { pixels: null }
        last = pasted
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

async function settle(
  view: EditorView,
  itemId: string | null,
  parts: ReadonlyMap<string, Kind>,
  pasted: { pixels: File | null },
): Promise<void> {
  const missing = await invoke('attachments:find-missing', { names: [...parts.keys()] })
  const [name] = missing
  if (name && parts.size === 1 && pasted.pixels && itemId) {
    const isStored = await storePixels(view, itemId, name, pasted.pixels).catch(() => false)
    if (isStored) return
  }
  tellMissing(parts, missing)
}

function partsOf(slice: Slice): Map<string, Kind> {
  const parts = new Map<string, Kind>()
  slice.content.descendants(({ attrs, type }) => {
    const kind = type.name as Kind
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
): Promise<boolean> {
  const { picture } = await savePicture(itemId, pixels.type, await bytesOf(pixels))
  if (view.isDestroyed) return false
  const { tr } = view.state
  tr.doc.descendants(({ attrs, type }, pos) => {
    if (type.name === 'image_figure' && attrs.attachmentId === name) {
      tr.setNodeMarkup(pos, null, { ...attrs, ...picture })
    }
  })
  if (tr.docChanged) view.dispatch(tr.setMeta(PENDING_IMAGE_TR, true))
  return tr.docChanged
}

function tellMissing(parts: ReadonlyMap<string, Kind>, missing: readonly string[]): void {
  const counts = Object.entries(KINDS).flatMap(([kind, [, key]]) => {
    const count = missing.filter(name => parts.get(name) === kind).length
    return count > 0 ? [t(key, { count })] : []
  })
  if (counts.length === 0) return
  useToastStore.getState().push(t('pasteParts.missing', { parts: counts.join(', ') }), 'warn')
}
