/*
 * Tells ProseMirror how plain text blocks and line breaks are read from HTML and drawn back.
 * Paragraphs and headings share one reader and one writer for their alignment. A br is the
 * delicate case: depending on what surrounds it, it becomes an empty paragraph, is dropped or
 * stays a break, and one helper decides this for both node types.
 */
import type { DOMOutputSpec, Node, NodeSpec } from 'prosemirror-model'
import { styleOf } from '../css-value'
import { keepingLastBlanks } from './last-blanks'
import { CHECKLIST_CLASS } from './list-nodes'

type BlockAlign = 'center' | 'right' | 'justify' | null

const ALIGN_VALUES: ReadonlySet<string> = new Set(['center', 'right', 'justify'])

// Left is no alignment.
function readBlockAlign(element: Element): BlockAlign {
  const align = styleOf(element).get('text-align')?.toLowerCase() ?? ''
  return ALIGN_VALUES.has(align) ? (align as BlockAlign) : null
}

function alignBlockDOM(tag: string, node: Node): DOMOutputSpec {
  const { align } = node.attrs
  return align ? [tag, { style: `text-align: ${align}` }, 0] : [tag, 0]
}

const paragraph: NodeSpec = {
  group: 'block',
  content: 'inline*',
  attrs: { align: { default: null } },
  parseDOM: [
    ...keepingLastBlanks([{ tag: 'p', getAttrs: element => ({ align: readBlockAlign(element) }) }]),
    // Other editors' empty line, cell or list item.
    { tag: 'br', getAttrs: element => (isOnlyContentOf(BLANK_BLOCK, element) ? null : false) },
  ],
  toDOM: node => alignBlockDOM('p', node),
}

const heading: NodeSpec = {
  group: 'block',
  content: 'inline*',
  defining: true,
  attrs: { level: { default: 1 }, align: { default: null } },
  parseDOM: keepingLastBlanks(
    [1, 2, 3].map(level => ({
      tag: `h${level}`,
      // The level comes from the tag that matched, so an h2 gives 2. No rule here takes h4 to h6.
      getAttrs: element => ({ level, align: readBlockAlign(element) }),
    })),
  ),
  toDOM: node => alignBlockDOM(`h${node.attrs.level}`, node),
}

const blockquote: NodeSpec = {
  group: 'block',
  content: 'block+',
  defining: true,
  parseDOM: [{ tag: 'blockquote' }],
  toDOM: () => ['blockquote', 0],
}

const horizontalRule: NodeSpec = {
  group: 'block',
  parseDOM: [{ tag: 'hr' }],
  toDOM: () => ['hr'],
}

const hardBreak: NodeSpec = {
  group: 'inline',
  inline: true,
  selectable: false,
  linebreakReplacement: true,
  parseDOM: [
    // An empty line is stored with a break in it, which is what gives it a height; the
    // paragraph itself is empty.
    {
      tag: 'br',
      ignore: true,
      // False passes the br on to the plain rule below, which would take every br if it came
      // first.
      getAttrs: element => (isOnlyContentOf(/^P$/, element) ? null : false),
    },
    { tag: 'br' },
  ],
  toDOM: () => ['br'],
}

const BLANK_BLOCK = /^(?:DIV|LI|TD|TH|BLOCKQUOTE)$/

// Whether nothing but this element, and marks around it, stands in a block so named.
function isOnlyContentOf(block: RegExp, element: Element): boolean {
  // Climbs outwards: from a br in a b in a td, the b is passed as a mark and the td matches.
  let inner = element
  for (let parent = inner.parentElement; parent; parent = inner.parentElement) {
    // Text nodes count too, so even a blank beside the br gives false.
    if (parent.firstChild !== inner || parent.lastChild !== inner) return false
    // Inside a checklist the answer is false for either pattern, which leaves the br to other
    // rules.
    if (block.test(parent.nodeName)) return !parent.closest(`.${CHECKLIST_CLASS}`)
    if (!MARK.test(parent.nodeName)) return false
    inner = parent
  }
  return false
}

const MARK = /^(?:A|B|CODE|DEL|EM|FONT|I|MARK|S|SPAN|STRIKE|STRONG|U)$/

export const textNodes = {
  paragraph,
  heading,
  blockquote,
  horizontal_rule: horizontalRule,
  text: { group: 'inline' },
  hard_break: hardBreak,
} satisfies Record<string, NodeSpec>
