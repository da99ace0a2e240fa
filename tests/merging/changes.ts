/*
 * Applies a list of edits to a tree of parts and returns the parts that result. The page is hung
 * under a root part, and each change finds its target by id in the tree that the changes before it
 * have left, so their order matters. A change whose target or place is gone does nothing, which
 * lets the same list run on a reduced page. Taking parts out and putting them in goes through
 * shared helpers that keep containers from standing empty where they should not.
 */
import type { Kind, Part } from './page'
import { copyOf } from './page'

// What somebody does to a page, by ids: so that it can be done again to less of that page.
export type Change =
  // Behind which sibling: null for the first place. Whatever is gone meanwhile is left out.
  | { kind: 'add'; part: Part; to: string; after: string | null }
  | { kind: 'delete'; id: string }
  | { kind: 'move'; id: string; to: string; after: string | null }
  | { kind: 'tick'; id: string }
  | { kind: 'write'; id: string; column?: string; at: number; gone: number; come: string }
  | { kind: 'split'; id: string; at: number; rest: string }
  // With the line before it.
  | { kind: 'join'; id: string }
  // A line becomes a heading, or a list one of another kind.
  | { kind: 'turn'; id: string; into: Kind }
  // Around as many siblings from there on. Within a list lines are its items.
  | { kind: 'frame'; id: string; count: number; frame: Part }
  | { kind: 'unframe'; id: string }
  | { kind: 'sort'; id: string; column?: string }
  | { kind: 'add column'; id: string; name: string; after: string | null }
  | { kind: 'delete column'; id: string; name: string }
  | { kind: 'move column'; id: string; name: string; after: string | null }

// The page itself.
export const TOP = ''

export function changed(page: readonly Part[], changes: readonly Change[]): Part[] {
  // The root lets a place name the page itself by TOP. It has no parent, so a change aimed at the
  // root is skipped in apply(). As a column it gets an empty line when its last part is taken out.
  const top: Part = { id: TOP, kind: 'column', parts: copyOf(page) }
  for (const change of changes) apply(top, change)
  return top.parts ?? []
}

function partWith(id: string, around: Part): Part | null {
  if (around.id === id) return around
  for (const part of around.parts ?? []) {
    const found = partWith(id, part)
    if (found) return found
  }
  return null
}

export function parentOf(id: string, around: Part): Part | null {
  if (around.parts?.some(part => part.id === id)) return around
  for (const part of around.parts ?? []) {
    const found = parentOf(id, part)
    if (found) return found
  }
  return null
}

function apply(top: Part, change: Change): void {
  if (change.kind === 'add') {
    put(top, change, copyOf([change.part])[0])
    return
  }
  const part = partWith(change.id, top)
  const parent = parentOf(change.id, top)
  if (!part || !parent) return
  switch (change.kind) {
    case 'delete':
      takeOut(top, parent, part)
      break
    case 'move':
      // Not into itself, nor behind what is gone.
      if (partWith(change.to, part) || change.after === part.id || !hasPlace(top, change)) return
      // Within one parent a plain splice does. With an only child, takeOut() would remove the
      // emptied list or leave an empty line, although the part comes straight back.
      if (parent.id === change.to) parent.parts?.splice(parent.parts.indexOf(part), 1)
      else takeOut(top, parent, part)
      put(top, change, part)
      break
    case 'tick':
      part.isDone = !part.isDone
      break
    case 'write':
      if (change.column === undefined) part.text = written(part.text ?? '', change)
      else if (part.cells && change.column in part.cells) {
        part.cells[change.column] = written(part.cells[change.column] ?? '', change)
      }
      break
    case 'split': {
      const words = (part.text ?? '').split(' ')
      // The position counts words: "a b c d" at 2 becomes "a b" and "c d". With no words left for
      // the rest there is no split.
      if (words.length <= change.at) return
      // The rest takes over what stands inside the part, which is why the part loses it below. If
      // a rest is split again, endOf still names the first line.
      const rest: Part = { ...part, id: change.rest, endOf: part.endOf ?? part.id }
      rest.text = words.slice(change.at).join(' ')
      if (part.isDone) rest.isDone = false
      part.text = words.slice(0, change.at).join(' ')
      delete part.parts
      parent.parts?.splice(parent.parts.indexOf(part) + 1, 0, rest)
      break
    }
    case 'join': {
      const before = parent.parts?.[parent.parts.indexOf(part) - 1]
      // Also stops at the first sibling, which has none before it. A line that holds parts of its
      // own cannot take another, as its parts would come to stand behind the wrong text.
      if (!before?.text || !part.text || before.kind !== part.kind || before.parts) return
      before.text += ` ${part.text}`
      // Keeps the whole chain: if b has taken in c and a then takes in b, a lists b and c.
      before.joined = [...(before.joined ?? []), part.id, ...(part.joined ?? [])]
      if (part.parts) before.parts = part.parts
      parent.parts = parent.parts?.filter(other => other !== part) ?? []
      break
    }
    case 'turn':
      part.kind = change.into
      for (const item of part.parts ?? []) fitInto(change.into, item)
      break
    case 'frame': {
      const [frame] = copyOf([change.frame]) as [Part]
      const at = parent.parts?.indexOf(part) ?? 0
      // Puts the frame where the lines stood and gives it the lines taken out. If fewer than count
      // are left, it takes those.
      frame.parts = parent.parts?.splice(at, change.count, frame) ?? []
      for (const line of frame.parts) fitInto(frame.kind, line)
      break
    }
    case 'unframe':
      for (const line of part.parts ?? []) fitInto(parent.kind, line)
      parent.parts?.splice(parent.parts.indexOf(part), 1, ...(part.parts ?? []))
      break
    case 'sort': {
      const textOf = ({ cells, text }: Part) =>
        (change.column === undefined ? text : cells?.[change.column]) ?? ''
      if (change.column !== undefined) {
        // Only the first sort by a column notes the places, so row.before keeps the order from
        // before any such sorting.
        if (part.sortedBy === undefined) {
          for (const [at, row] of part.parts?.entries() ?? []) row.before = at
        }
        part.sortedBy = change.column
      }
      part.parts?.sort((one, next) => textOf(one).localeCompare(textOf(next), 'ru'))
      break
    }
    case 'add column':
      putColumn(part, change)
      for (const row of part.parts ?? []) row.cells = { ...row.cells, [change.name]: '' }
      break
    case 'delete column':
      // A table keeps its last column.
      if ((part.columns?.length ?? 0) < 2) return
      part.columns = part.columns?.filter(name => name !== change.name) ?? []
      if (part.sortedBy === change.name) delete part.sortedBy
      for (const row of part.parts ?? []) delete row.cells?.[change.name]
      break
    case 'move column':
      if (!part.columns?.includes(change.name) || change.after === change.name) return
      // Taken out first, so that the new place is counted without it: A behind C in A, B, C gives
      // B, C, A.
      part.columns = part.columns.filter(name => name !== change.name)
      putColumn(part, change)
      break
    default:
      // Fails to compile when a kind of change has no case above.
      change satisfies never
  }
}

export function isList({ kind }: { kind: string }): boolean {
  return kind === 'bullets' || kind === 'numbers' || kind === 'checklist'
}

function fitInto(kind: Kind, line: Part): void {
  if (isList({ kind })) line.kind = 'item'
  else if (line.kind === 'item') line.kind = 'paragraph'
  // A tick that is already there stays; outside a checklist the mark is removed altogether.
  if (kind === 'checklist') line.isDone ??= false
  else delete line.isDone
}

type Place = Pick<Extract<Change, { kind: 'move' }>, 'to' | 'after'>

function hasPlace(top: Part, { after, to }: Place): boolean {
  const parent = partWith(to, top)
  return !!parent && (after === null || !!parent.parts?.some(({ id }) => id === after))
}

function put(top: Part, place: Place, part: Part | undefined): void {
  const parent = partWith(place.to, top)
  if (!part || !parent || !hasPlace(top, place)) return
  parent.parts ??= []
  // For null nothing is found, and -1 + 1 gives the first place. A missing sibling would end up
  // there too, so hasPlace() has to rule it out before.
  parent.parts.splice(parent.parts.findIndex(({ id }) => id === place.after) + 1, 0, part)
}

function putColumn(
  { columns = [] }: Part,
  { after, name }: { after: string | null; name: string },
) {
  // Unlike a part, a column whose neighbour is gone is still put in, at the first place.
  columns.splice(after === null ? 0 : columns.indexOf(after) + 1, 0, name)
}

// A list goes with its last item. Elsewhere an empty line is left.
function takeOut(top: Part, parent: Part, part: Part): void {
  parent.parts = parent.parts?.filter(other => other !== part) ?? []
  if (parent.parts.length > 0 || parent.kind === 'table') return
  if (parent.kind === 'item') delete parent.parts
  else if (isList(parent) || parent.kind === 'code') {
    // Goes upwards as far as needed: when a list nested in an item loses its last item, the list
    // is taken out, and the item then loses its empty parts.
    const around = parentOf(parent.id, top)
    if (around) takeOut(top, around, parent)
  } else parent.parts = [{ id: `${part.id}-blank`, kind: 'paragraph', text: '' }]
}

function written(text: string, { at, come, gone }: { at: number; come: string; gone: number }) {
  // Splitting an empty text would give one empty word and so a stray space. In "a b c", at 1 with
  // 1 gone and "x y" come, the result is "a x y c"; a place beyond the end appends.
  const words = text === '' ? [] : text.split(' ')
  words.splice(at, gone, ...(come === '' ? [] : [come]))
  return words.join(' ')
}
