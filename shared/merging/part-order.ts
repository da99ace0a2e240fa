import { mergeOrders, moveAmong } from './merge-orders'
import type { PagePart } from './page-part'

// How the parts of a list or frame stand in the text that is made of two.

// Null: it isn't in that text.
export interface Versions {
  old: PagePart | null
  one: PagePart | null
  other: PagePart | null
}

// `nameOf`: by which old part, or by what the other has made, too. What else is new is known by the part
// before it, and so is an empty line, which tells nothing.
export function withIds(
  kids: readonly PagePart[],
  nameOf: (kid: PagePart) => string | undefined,
): (readonly [id: string, kid: PagePart])[] {
  const counts = new Map<string, number>()
  let [last, known] = ['', '']
  return kids.map(kid => {
    const name = kid.isBlank ? undefined : nameOf(kid)
    const id = name ?? (kid.isBlank ? `${last}~` : `${known}+${kid.html}`)
    const count = counts.get(id) ?? 0
    counts.set(id, count + 1)
    const whole = count > 0 ? `${id}\0${count}` : id
    if (!kid.isBlank) last = whole
    if (name) known = whole
    return [whole, kid]
  })
}

// `orders`: of the old text, and of the two. `gone`: what won't stand there. What somebody has put instead of
// it, or beside it, has its place by that.
export function inOrder(
  orders: readonly (readonly string[])[],
  known: ReadonlyMap<string, Versions>,
  gone: ReadonlySet<string>,
): string[] {
  const [old, mine, theirs] = withGone(orders, known, gone)
  const isNew = (id: string) => !old!.has(id) && !(mine!.has(id) && theirs!.has(id))
  const [began, one, other] = [old, mine, theirs].map(ids =>
    [...ids!].filter(id => !isNew(id) && !gone.has(id)),
  )
  let order = mergeOrders({ began: began!, mine: one!, stored: other! })
  for (const ids of orders.slice(1))
    order = moveAmong(order, ids, new Set(ids.filter(id => gone.has(id))))
  // Whoever wrote on in a paragraph, and one more behind it, wants them together.
  for (const [ids, text] of [
    [mine!, 'one'],
    [theirs!, 'other'],
  ] as const) {
    let isWritten = false
    const behindWritten = [...ids].filter(id => {
      const versions = known.get(id)!
      if (!isNew(id)) isWritten = !!versions[text] && versions.old?.html !== versions[text].html
      return isNew(id) && isWritten
    })
    order = moveAmong(order, [...ids], new Set(behindWritten))
  }
  for (const ids of [mine!, theirs!]) {
    const standing = new Set(order)
    const added = [...ids].filter(id => !standing.has(id))
    order = moveAmong(order, [...ids], new Set(added))
    // What was put at the end stays there, whatever stood before it.
    const last = [...ids].findLastIndex(id => standing.has(id))
    const atEnd = new Set([...ids].slice(last + 1))
    order = [...order.filter(id => !atEnd.has(id)), ...atEnd]
  }
  for (const [ids, text] of [
    [mine!, 'one'],
    [theirs!, 'other'],
  ] as const) {
    let [line, next] = ['', '']
    for (const id of [...ids].reverse()) {
      if (!isNew(id)) line = id
      else if (isPieceOf(known.get(id)![text], known.get(line), text)) {
        order.splice(order.indexOf(id), 1)
        order.splice(order.indexOf(next), 0, id)
      }
      next = id
    }
  }
  return order.filter(id => !gone.has(id))
}

// Where one has deleted something, it stands behind what it stood behind, as long as the other has it.
function withGone(
  orders: readonly (readonly string[])[],
  known: ReadonlyMap<string, Versions>,
  gone: ReadonlySet<string>,
): Set<string>[] {
  const [old, ...texts] = orders.map(ids => new Set(ids.filter(id => known.has(id))))
  const left = [...old!].filter(id => !gone.has(id) || texts.some(ids => ids.has(id)))
  return [
    new Set(left),
    ...texts.map(ids => {
      const behind = new Map<string, string[]>()
      let last = ''
      for (const id of left) {
        if (ids.has(id)) last = id
        else if (gone.has(id)) behind.get(last)?.push(id) ?? behind.set(last, [id])
      }
      return new Set(['', ...ids].flatMap(id => [id, ...(behind.get(id) ?? [])]).slice(1))
    }),
  ]
}

// Somebody has split the line before whose end it stands.
function isPieceOf(
  part: PagePart | null,
  line: Versions | undefined,
  text: 'one' | 'other',
): boolean {
  const { old, [text]: left } = line ?? {}
  if (!part || !old || part.kind !== old.kind) return false
  const isGone = (word: string) => old.words.includes(word) && !left?.words.includes(word)
  return part.words.filter(isGone).length * 2 >= Math.max(1, part.words.length)
}
