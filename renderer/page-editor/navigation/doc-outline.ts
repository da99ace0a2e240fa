/*
 * Lists the headings of a page with their positions and finds one again by its link name or by an
 * older entry. Both searches go through the same list, so a heading without text or beyond the cap
 * can't be found.
 */
import type { Node } from 'prosemirror-model'
import { headingNames, isNamed } from '../../../shared/editor/anchors'
import { OUTLINE_ENTRY_CAP } from '../../../shared/limits'

export interface NoteOutlineEntry {
  level: number
  text: string
  // Just before the heading.
  pos: number
}

export function buildDocOutline(doc: Node): NoteOutlineEntry[] {
  const entries: NoteOutlineEntry[] = []
  const walk = (parent: Node, start: number) => {
    parent.forEach((child, offset) => {
      if (entries.length >= OUTLINE_ENTRY_CAP) return
      const pos = start + offset
      if (child.type.name === 'heading') {
        const text = child.textContent.trim()
        if (text) entries.push({ level: Number(child.attrs.level) || 1, text, pos })
      } else if (child.type.spec.traits?.isOutlined) {
        // One further than the node, to step over its opening border.
        walk(child, pos + 1)
      }
    })
  }
  walk(doc, 0)
  return entries
}

export function findHeadingNamed(doc: Node, name: string): number | null {
  // Made anew for each search, as repeated headings are numbered in the order they are met.
  const nameOf = headingNames()
  return buildDocOutline(doc).find(({ text }) => isNamed(nameOf(text), name))?.pos ?? null
}

// An entry can be older than the page: the nearest heading that reads the same.
export function matchDocOutlineEntry(
  doc: Node,
  { level, text, pos }: NoteOutlineEntry,
): NoteOutlineEntry | null {
  const same = buildDocOutline(doc).filter(entry => entry.level === level && entry.text === text)
  const distance = (entry: NoteOutlineEntry) => Math.abs(entry.pos - pos)
  // On a tie the earlier one stays: for 10, an entry at 6 wins over one at 14.
  return same.reduce<NoteOutlineEntry | null>(
    (best, entry) => (best && distance(best) <= distance(entry) ? best : entry),
    null,
  )
}
