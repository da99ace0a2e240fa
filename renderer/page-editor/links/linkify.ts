import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { parseZelkoraItemUri, uriOfItem } from '../../../shared/items/uri'
import type { Item } from '../../../shared/records'
import { keepPlace, type Place } from '../arriving/places'
import { linkMark, linkText } from './link-ranges'

// An address of an item in a page becomes the item's title.

export interface ResolvedItemRef {
  item: Pick<Item, 'id' | 'title' | 'slug' | 'type'>
  project: { id: string }
}

export type ResolveRef = (ref: string) => Promise<ResolvedItemRef | null>

interface LinkifyTarget {
  from: number
  to: number
  ref: string
  // A link with words of its own: they stay.
  keepText: boolean
}

const URI_IN_TEXT_RE = /zelkora:\/\/[^\s<>"')]+/gi

function collectZelkoraLinkifyTargets(doc: Node): LinkifyTarget[] {
  const targets: LinkifyTarget[] = []
  doc.descendants((node, pos) => {
    // What stands in a table stays as it was written.
    if (!node.isText) return node.type.spec.tableRole !== 'table'
    const text = node.text ?? ''
    const link = zelkoraSchema.marks.link.isInSet(node.marks)
    // A link to an item that has no title yet: all of it, so that no address within is
    // taken apart.
    if (link && !link.attrs.zelkoraItemId && String(link.attrs.href).startsWith('zelkora://')) {
      const keepText = !/^zelkora:\/\//i.test(text)
      targets.push({ from: pos, to: pos + node.nodeSize, ref: link.attrs.href, keepText })
      return false
    }
    for (const { 0: match, index } of text.matchAll(URI_IN_TEXT_RE)) {
      if (link || !parseZelkoraItemUri(match)) continue
      const from = pos + index
      targets.push({ from, to: from + match.length, ref: match, keepText: false })
    }
    return false
  })
  return targets
}

export async function linkifyZelkoraRefsInView(
  view: EditorView,
  resolveRef: ResolveRef,
): Promise<void> {
  const refs = new Set(collectZelkoraLinkifyTargets(view.state.doc).map(({ ref }) => ref))
  if (refs.size === 0) return
  const answers = new Map<string, ItemReference>()
  try {
    for (const ref of refs) answers.set(ref, await resolveReference(ref, resolveRef))
  } catch {
    return
  }
  if (view.isDestroyed) return
  // Meanwhile somebody may have typed: the places are looked up again.
  const { tr } = view.state
  for (const target of collectZelkoraLinkifyTargets(tr.doc).reverse()) {
    const found = answers.get(target.ref)
    if (found) applyTarget(tr, target, found)
  }
  if (tr.docChanged) view.dispatch(tr)
}

// Stands there at once, under its address, and its title follows: in a table, too.
export async function insertReference(
  view: EditorView,
  ref: string,
  resolveRef: ResolveRef,
): Promise<void> {
  const text = view.state.schema.text(ref, [linkMark(ref)])
  view.dispatch(view.state.tr.replaceSelectionWith(text, false).scrollIntoView())
  const { to } = view.state.selection
  const kept = keepPlace(view, to - ref.length, to)
  const found = await resolveReference(ref, resolveRef).catch(() => null)
  const place = kept.take()
  // Changed meanwhile, it is the user's own.
  if (found && place && place.from < place.to) showTitle(view, place, found)
}

export function showTitle(view: EditorView, { from, to }: Place, found: ItemReference): void {
  const { tr } = view.state
  applyTarget(tr, { from, to, keepText: false }, found)
  if (tr.docChanged) view.dispatch(tr)
}

interface ItemReference {
  href: string
  title: string
  id: string | null
  // What stands behind the address: a full stop belongs to the sentence.
  tail: string
}

// An address that leads nowhere shows its last part.
async function resolveReference(ref: string, resolveRef: ResolveRef): Promise<ItemReference> {
  // The address with them would lead there too.
  const bare = ref.replace(/[^\p{L}\p{N}_/-]+$/u, '')
  for (const candidate of new Set([bare, ref])) {
    const hit = await resolveRef(candidate)
    if (hit) return { ...referenceTo(hit, candidate), tail: ref.slice(candidate.length) }
  }
  const title = parseZelkoraItemUri(bare)?.itemSlug ?? bare
  return { href: bare, title, id: null, tail: ref.slice(bare.length) }
}

export function referenceTo({ item, project }: ResolvedItemRef, ref: string): ItemReference {
  const { anchor } = parseZelkoraItemUri(ref) ?? {}
  const href = uriOfItem({ ...item, project_id: project.id }, anchor)
  return { href, title: item.title, id: item.id, tail: '' }
}

function applyTarget(
  tr: Transaction,
  target: Omit<LinkifyTarget, 'ref'>,
  found: ItemReference,
): void {
  const { from, to, keepText } = target
  const { href, title, id, tail } = found
  const mark = linkMark(href, title, id)
  if (keepText) {
    if (id) tr.removeMark(from, to, zelkoraSchema.marks.link).addMark(from, to, mark)
    return
  }
  const end = to - tail.length
  // Already what it would become.
  if (!id && tr.doc.textBetween(from, end) === title) return
  tr.replaceWith(from, end, zelkoraSchema.text(linkText(title), [mark]))
}

const MARKDOWN_LINK_RE = /^\[[^\]]*\]\((zelkora:\/\/[^)\s]+)\)\s*$/i

// A text that is nothing but a reference to an item.
export function extractZelkoraRefFromClipboardText(raw: string): string | null {
  const text = raw.trim()
  const ref = MARKDOWN_LINK_RE.exec(text)?.[1] ?? text
  return !/\s/.test(ref) && parseZelkoraItemUri(ref) ? ref : null
}
