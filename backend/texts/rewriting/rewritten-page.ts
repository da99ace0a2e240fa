import type { Attrs, Node, NodeType } from 'prosemirror-model'
import { writeBlock } from '../../../shared/editor'
import { changedParts } from '../../../shared/merging/changed-parts'
import { fitted, Unwritable } from './fitting'
import type { PageParts } from './page-parts'
import { rewrittenLine } from './rewritten-line'
import { rewrittenCell, rewrittenRow, rewrittenTable } from './rewritten-table'

// The stored page with what the assistant changed in its text. Each block is compared as he read it
// (`given`) with what came back (`now`): where nothing differs it stays as it is stored, whatever
// Markdown could not say of it.

const MAX_CELLS = 25_000_000

type Images = readonly (readonly Node[])[]

interface Stretch {
  start: number
  end: number
}

export class PageRewriting {
  private readonly kept: ReadonlySet<Node>

  constructor(
    private readonly parts: PageParts,
    // Writes blocks as Markdown and reads them again.
    private readonly readBack: (blocks: readonly Node[]) => readonly Node[],
    now: Node,
  ) {
    this.kept = new Set(parts.linesIn(now))
  }

  readonly isKept = (line: Node): boolean => this.kept.has(line)

  readonly isLine = (node: Node): boolean => this.parts.signOf(node) !== undefined

  blocks(stored: readonly Node[], given: readonly Node[], now: readonly Node[]): Node[] {
    return this.list(stored, this.imagesOf(stored, given), now)
  }

  // `images`: what each of the stored nodes is in Markdown. Of an empty line there is nothing.
  list(stored: readonly Node[], images: Images, now: readonly Node[]): Node[] {
    const heirs = this.heirsOf(images, now)
    const moved = this.withoutHeirs(stored, images, heirs)
    const come = (from: number, to: number) =>
      now.slice(from, to).map(node => moved.get(this.keyOf(node)) ?? node)
    const result: Node[] = []
    let at = 0
    // Whether what stood before an empty line is still there.
    let isFollowing = true
    for (const [index, node] of stored.entries()) {
      const image = images[index] ?? []
      const heir = heirs[index]
      if (heir) {
        const { end, start } = heir
        result.push(...come(at, start), ...this.heir(node, image, now.slice(start, end)))
        at = end
        isFollowing = true
      } else if (this.isLine(node)) {
        if (!this.isKept(node)) result.push(node)
      } else if (image.length === 0) {
        if (isFollowing) result.push(node)
      } else {
        // What was written in its place, if anything was.
        const end = heirs.find((each, place) => place > index && each)?.start ?? now.length
        const next = come(at, Math.min(at + 1, end))
        result.push(...next, ...this.missing(node))
        at += next.length
        isFollowing = next.length > 0
      }
    }
    return [...result, ...come(at, now.length)]
  }

  // For each of the stored nodes where that stands which was made of it.
  private heirsOf(images: Images, now: readonly Node[]): (Stretch | undefined)[] {
    const given = images.flat()
    const differences = changedParts(given.map(this.keyOf), now.map(this.keyOf), MAX_CELLS)
    if (!differences) throw new Unwritable('llmTrouble.tooDifferent')
    const places: (number | undefined)[] = []
    let next = 0
    for (const { end, from, start, to } of differences) {
      while (places.length < from) places.push(next++)
      const isOne = to - from === 1 && end - start === 1
      const isLine = [given[from], now[start]].some(node => node && this.isLine(node))
      while (places.length < to) places.push(isOne && !isLine ? start : undefined)
      next = end
    }
    while (places.length < given.length) places.push(next++)
    return images.map(image => {
      const own = places.splice(0, image.length).filter(place => place !== undefined)
      const [start, last] = [own[0], own.at(-1)]
      return start === undefined || last === undefined ? undefined : { start, end: last + 1 }
    })
  }

  // By what the assistant read of them: they may stand elsewhere now.
  private withoutHeirs(
    stored: readonly Node[],
    images: Images,
    heirs: readonly (Stretch | undefined)[],
  ): Map<string, Node> {
    const nodes = new Map<string, Node>()
    for (const [index, node] of stored.entries()) {
      const [image, ...more] = images[index] ?? []
      if (image && more.length === 0 && !heirs[index]) nodes.set(this.keyOf(image), node)
    }
    return nodes
  }

  private readonly keyOf = (node: Node): string => this.parts.signOf(node) ?? writeBlock(node)

  heir(stored: Node, images: readonly Node[], now: readonly Node[]): Node[] {
    const isSame =
      images.length === now.length &&
      images.every((node, index) => this.keyOf(node) === this.keyOf(now[index] as Node))
    if (isSame) return [stored]
    const [[given, ...more], [next, ...others]] = [images, now]
    const isOne = given && next && more.length === 0 && others.length === 0
    const heirs = isOne ? this.changed(stored, given, next) : [...now]
    return [...heirs, ...this.missing(stored, heirs)]
  }

  private changed(stored: Node, given: Node, now: Node): Node[] {
    const type = now.type === given.type ? stored.type : now.type
    const attrs = changedAttrs(type, stored, given, now)
    if (stored.isTextblock && given.isTextblock && now.isTextblock) {
      return [type.create(attrs, rewrittenLine(stored, given, now))]
    }
    const role = stored.type.spec.tableRole
    if (role?.endsWith('cell')) return rewrittenCell(this, attrs, [stored, given, now])
    if (stored.type !== given.type || stored.type !== now.type) return [now]
    if (role === 'table') return rewrittenTable(this, attrs, [stored, given, now])
    if (role === 'row') return rewrittenRow(this, stored, given, now)
    if (stored.isLeaf) return [type.create(attrs)]
    if (!/list$/.test(type.name)) {
      return fitted(type, attrs, this.blocks(stored.children, given.children, now.children))
    }
    // Some of its items were taken for another list.
    if (stored.childCount !== given.childCount) return [now]
    const items = this.list(
      stored.children,
      given.children.map(item => [item]),
      now.children,
    )
    const list = type.create(
      attrs,
      items.filter(item => !this.isLine(item)),
    )
    return [list, ...items.filter(this.isLine)]
  }

  // Lines of parts that the assistant left out: he can't delete what he hasn't seen.
  private missing(stored: Node, heirs: readonly Node[] = []): Node[] {
    const lines = this.parts.linesIn(stored).filter(line => !this.isKept(line))
    if (lines.length === 0) return []
    const there = new Set(heirs.flatMap(node => this.parts.linesIn(node)))
    return lines.filter(line => !there.has(line))
  }

  private imagesOf(stored: readonly Node[], given: readonly Node[]): Images {
    const isEmpty = (node: Node) => node.type.name === 'paragraph' && node.textContent.trim() === ''
    const written = stored.filter(node => !isEmpty(node))
    const isEven =
      written.length === given.length &&
      written.every(
        (node, index) =>
          node.type === given[index]?.type || (node.isTextblock && given[index]?.isTextblock),
      )
    if (!isEven) return stored.map(node => this.readBack([node]))
    let next = 0
    return stored.map(node => (isEmpty(node) ? [] : [given[next++] as Node]))
  }
}

// What the assistant changed, and of the rest what is stored.
function changedAttrs(type: NodeType, stored: Node, given: Node, now: Node): Attrs {
  const names = Object.keys(type.spec.attrs ?? {})
  return Object.fromEntries(
    names.map(name => {
      const isSame = now.attrs[name] === given.attrs[name] && name in stored.attrs
      return [name, (isSame ? stored : now).attrs[name]]
    }),
  )
}
