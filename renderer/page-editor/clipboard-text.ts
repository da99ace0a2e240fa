import { Fragment, type Node, Slice } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import { comparedCode } from '../../shared/editor/schema/html-block'
import { zelkoraSchema } from '../../shared/editor/schema/schema'
import { boxSign, numberSign } from '../../shared/text/list-signs'
import { readBlockText } from './search/block-texts'
import { isCovered } from './tables/contents/cells'
import { isNoteTable } from './tables/contents/table-attrs'

// What is copied, as it stands in the page, for programs that take nothing but text.
export function plainTextOf(slice: Slice): string {
  const { content } = slice
  // A range of cells comes without its table.
  if (content.firstChild?.type.spec.tableRole === 'row') {
    return tabbedRows(zelkoraSchema.node('zelkora_table', null, content))
  }
  let lineCount = 0
  content.descendants(({ isTextblock }) => {
    if (isTextblock) lineCount += 1
    return lineCount < 2
  })
  // Words out of one entry are no list.
  return blocksOf(slice, lineCount > 1 ? LISTS : []).join('\n\n')
}

const LISTS = ['bullet_list', 'ordered_list', 'checklist']

// `signed`: the lists that have their numbers, dots and ticks.
function blocksOf({ content, openStart }: Slice, signed: readonly string[]): string[] {
  // The selection begins in them, behind their titles.
  const entered = new Set<Node>()
  for (let node = content.firstChild; node && entered.size < openStart; node = node.firstChild) {
    entered.add(node)
  }
  const blocks: string[] = []
  content.nodesBetween(0, content.size, node => {
    if (signed.includes(node.type.name)) {
      blocks.push(listLines(node).join('\n'))
      return false
    }
    const isGrid = isNoteTable(node) && TableMap.get(node).map.length > 1
    const text = entered.has(node) ? '' : ownText(node)
    if (isGrid) blocks.push(tabbedRows(node))
    else if (node.isTextblock) blocks.push(node.textBetween(0, node.content.size, '', '\n'))
    else if (node.isBlock && text) blocks.push(text)
    return !isGrid && !node.isTextblock
  })
  return blocks
}

// What a block writes for itself, like the title of a section or the lines of code.
function ownText(node: Node): string {
  if (node.type.name !== 'html_block') return readBlockText(node)?.text ?? ''
  return comparedCode(node.attrs.html)
    .map(({ source }) => source)
    .join('\n\n')
}

function isList({ type }: Node): boolean {
  return LISTS.includes(type.name)
}

// As the export to text writes them.
function listLines(list: Node, indent = ''): string[] {
  const { order, letters } = list.attrs
  return list.children.flatMap((entry, index) => {
    const { done } = entry.attrs
    const number = list.type.name === 'ordered_list' && numberSign(order + index, letters)
    const sign = number || (done === undefined ? '-' : boxSign(done))
    const blocks = entry.isTextblock ? [entry] : entry.children
    const lines = blocks.flatMap(block =>
      isList(block)
        ? listLines(block, `${indent}  `)
        : blocksOf(new Slice(Fragment.from(block), 0, 0), LISTS).join('\n'),
    )
    // A selection can begin below the text of an entry.
    const [first, ...others] = blocks[0] && isList(blocks[0]) ? [] : lines
    return first === undefined ? lines : [`${indent}${sign} ${first}`, ...others]
  })
}

// `write` tells how the text of a cell is written.
export function tabbedRows(table: Node, write = (text: string) => text): string {
  return tableGrid(table, cellLines)
    .map(row => row.map(lines => write(lines.join(' ').replace(/[\t\r\n]+/g, ' '))).join('\t'))
    .join('\r\n')
}

// Row by row, what stands in each place. A merged cell stands in its first one, the others that it
// covers are empty.
export function tableGrid<Content>(table: Node, read: (cell: Node | null) => Content): Content[][] {
  const map = TableMap.get(table)
  return Array.from({ length: map.height }, (_, row) =>
    Array.from({ length: map.width }, (_, column) => {
      // A selection that ends inside a table leaves its last row short.
      const pos = map.map[row * map.width + column]
      return read(!pos || isCovered(map, row, column) ? null : table.nodeAt(pos))
    }),
  )
}

// Entries of a list are lines too, with their ticks, and a file is its name.
export function cellLines(cell: Node | null): string[] {
  return blocksOf(new Slice(cell?.content ?? Fragment.empty, 0, 0), ['checklist'])
    .join('\n')
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
}
