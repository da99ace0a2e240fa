/*
 * Finds links in the document and makes, changes and removes them. A link is no node but a mark on
 * text, so its range is first worked out from the neighbouring pieces that share an address;
 * reading, updating and removing by position all start from that. The changing functions build one
 * transaction and dispatch it at once, and those that return a boolean tell whether they did.
 * Addresses given as text are normalized first, and an unusable one changes nothing.
 */
import type { Mark, Node } from 'prosemirror-model'
import { type EditorState, Selection, type Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { uriOfItem } from '../../../shared/items/uri'
import { normalizeLinkHref } from '../../../shared/pages/web-links'
import type { Item } from '../../../shared/records'
import { translateCached } from '../../ui'
import { endOfLines, forLines } from '../core/whole-lines'

/**
 * As usual for positions, to lies behind the last letter: a link of four letters from 5 has to at
 * 9.
 */
export interface LinkRange {
  from: number
  to: number
  href: string
}

export interface LinkTarget extends LinkRange {
  // Of an item: its title when the link was made.
  title: string | null
  zelkoraItemId: string | null
  text: string
}

export interface LinkAttrs {
  href: string
  title: string | null
  zelkoraItemId: string | null
}

/**
 * Marks belong to one schema instance, so the views that are passed in here must be built on this
 * same schema.
 */
const { link } = zelkoraSchema.marks

export function linkMark(
  href: string,
  title: string | null = null,
  id: string | null = null,
): Mark {
  return link.create({ href, title, zelkoraItemId: id })
}

// Just behind its last letter a caret is still on a link.
function findLinkRangeAtPos({ doc }: EditorState, pos: number): LinkRange | null {
  const $pos = doc.resolve(pos)
  if (!$pos.parent.isTextblock) return null
  const start = $pos.start()
  // Bold or other marks split a link into several text nodes, so neighbours with one address are
  // joined. From 1, plain "ab", linked "cd" and linked bold "ef" give the runs 1 to 3 and 3 to 7.
  // Plain text is a run with an empty address, which keeps two equal links apart.
  const runs: LinkRange[] = []
  $pos.parent.forEach((child, offset) => {
    const from = start + offset
    const to = from + child.nodeSize
    const href = linkOf(child)?.attrs.href ?? ''
    const last = runs.at(-1)
    if (last && last.href === href) last.to = to
    else runs.push({ from, to, href })
  })
  const links = runs.filter(({ href }) => href !== '')
  // Where two links touch at 7, the one that begins there wins; the end of a link counts only if
  // no other link covers the position.
  return (
    links.find(({ from, to }) => from <= pos && pos < to) ??
    links.find(({ to }) => to === pos) ??
    null
  )
}

function linkOf(node: Node): Mark | undefined {
  return link.isInSet(node.marks)
}

export function linkTargetAtPos(state: EditorState, pos: number): LinkTarget | null {
  const range = findLinkRangeAtPos(state, pos)
  if (!range) return null
  // Title and id are read from the first piece of the run. The document itself stands in for a
  // missing node: it has no link mark, so both become null.
  const mark = linkOf(state.doc.nodeAt(range.from) ?? state.doc)
  return {
    ...range,
    title: mark?.attrs.title ?? null,
    zelkoraItemId: mark?.attrs.zelkoraItemId ?? null,
    text: state.doc.textBetween(range.from, range.to),
  }
}

export function updateLinkAtPos(
  view: EditorView,
  pos: number,
  { href: rawHref, title, zelkoraItemId }: LinkAttrs,
  text = '',
): boolean {
  const target = linkTargetAtPos(view.state, pos)
  // Pasted text can bring addresses along that nobody could type here, as those of mail.
  const href = target?.href === rawHref ? rawHref : normalizeLinkHref(rawHref)
  if (!href || !target) return false
  const { from, to } = target
  const mark = linkMark(href, title, zelkoraItemId)
  const { doc, tr, schema, selection } = view.state
  const words = text.trim()
  // New words take the marks of the link's first letter, so if that is bold, all of them are.
  const marks = mark.addToSet(doc.nodeAt(from)?.marks ?? [])
  // Empty or unchanged words replace nothing: just the mark is exchanged, and bold or italic parts
  // within the link survive.
  if (words && words !== target.text) tr.replaceWith(from, to, schema.text(words, marks))
  else tr.removeMark(from, to, link).addMark(from, to, mark)
  // Who chose the link by a double press.
  if (selection.from === from && selection.to === to) setCaretBehindWords(tr, tr.mapping.map(to))
  view.dispatch(tr)
  return true
}

export function removeLinkAtPos(view: EditorView, pos: number): boolean {
  const range = findLinkRangeAtPos(view.state, pos)
  if (range) view.dispatch(view.state.tr.removeMark(range.from, range.to, link))
  return range !== null
}

export function linkSelection(view: EditorView, rawHref: string): boolean {
  const { selection, tr } = view.state
  const href = normalizeLinkHref(rawHref)
  if (!href || selection.empty) return false
  // A selection can have several ranges, as with table cells. Marks move no positions, so the
  // ranges and the end taken below hold without mapping.
  for (const { $from, $to } of selection.ranges) tr.addMark($from.pos, $to.pos, linkMark(href))
  view.dispatch(setCaretBehindWords(tr, endOfLines(selection).pos))
  return true
}

// The next letter comes behind the linked words, not in their place.
function setCaretBehindWords(tr: Transaction, pos: number): Transaction {
  // The -1 searches backwards first, which keeps the caret at the words and out of the next block.
  return tr.setSelection(Selection.near(tr.doc.resolve(pos), -1)).scrollIntoView()
}

// The address itself is the text.
export function insertLinkText(view: EditorView, rawHref: string): boolean {
  const href = normalizeLinkHref(rawHref)
  if (!href) return false
  const text = view.state.schema.text(href, [linkMark(href)])
  // With true the text would take over the marks at the caret in place of its own, and the link
  // would be lost.
  view.dispatch(view.state.tr.replaceSelectionWith(text, false).scrollIntoView())
  return true
}

type LinkedItem = Pick<Item, 'id' | 'type' | 'title' | 'slug' | 'project_id'>

export function zelkoraLinkAttrsForItem(item: LinkedItem): LinkAttrs {
  return { href: uriOfItem(item), title: item.title, zelkoraItemId: item.id }
}

// In place of what is selected.
export function insertZelkoraLinkForItem({ state, dispatch }: EditorView, item: LinkedItem): void {
  const { href, title, zelkoraItemId } = zelkoraLinkAttrsForItem(item)
  const mark = linkMark(href, title, zelkoraItemId)
  // The shown words can differ from the title in the mark: a blank title is kept there as it is,
  // while linkText gives something to see.
  const text = state.schema.text(linkText(item.title), [mark])
  const { from, to } = forLines(state).selection
  const tr = state.tr.replaceWith(from, to, text)
  // Mapping finds the end of the new text: if 5 to 9 is replaced by 12 letters, 9 becomes 17.
  dispatch(setCaretBehindWords(tr, tr.mapping.map(to)))
}

// A link without letters can't be seen.
export function linkText(title: string): string {
  // ProseMirror refuses empty text nodes, so without the fallback a blank title would make
  // schema.text throw.
  return title.trim() || translateCached('pageHeader.untitled')
}
