import type { Slice } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import { invoke, translateCached as t, useToastStore } from '../../ui'

const KINDS = {
  image_figure: ['attachmentId', 'pasteParts.pictures'],
  file_attachment_chip: ['fileId', 'pasteParts.files'],
  diagram_embed: ['diagramId', 'pasteParts.diagrams'],
  page_embed: ['pageId', 'pasteParts.pages'],
} as const
type Kind = keyof typeof KINDS

// Another program on this machine can have a store of its own. What is copied there names pictures,
// files and pages that only it has: they don't come along, and nobody should find that out later.
export function missingPartsPlugin(): Plugin {
  return new Plugin({
    props: {
      transformPasted(slice) {
        const parts = partsOf(slice)
        if (parts.size > 0) void tellMissing(parts).catch(() => {})
        return slice
      },
    },
  })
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

async function tellMissing(parts: ReadonlyMap<string, Kind>): Promise<void> {
  const missing = await invoke('attachments:find-missing', { names: [...parts.keys()] })
  const counts = Object.entries(KINDS).flatMap(([kind, [, key]]) => {
    const count = missing.filter(name => parts.get(name) === kind).length
    return count > 0 ? [t(key, { count })] : []
  })
  if (counts.length === 0) return
  useToastStore.getState().push(t('pasteParts.missing', { parts: counts.join(', ') }), 'warn')
}
