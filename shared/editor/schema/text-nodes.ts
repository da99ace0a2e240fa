import type { DOMOutputSpec, Node, NodeSpec } from 'prosemirror-model'
import { styleOf } from '../css-value'

type BlockAlign = 'center' | 'right' | 'justify' | null

const ALIGN_VALUES: ReadonlySet<string> = new Set(['center', 'right', 'justify'])

// Left is no alignment.
export function readBlockAlign(element: Element): BlockAlign {
  const align = styleOf(element).get('text-align')?.toLowerCase() ?? ''
  return ALIGN_VALUES.has(align) ? (align as BlockAlign) : null
}

export function alignBlockDOM(tag: string, node: Node): DOMOutputSpec {
  const { align } = node.attrs
  return align ? [tag, { style: `text-align: ${align}` }, 0] : [tag, 0]
}

const paragraph: NodeSpec = {
  group: 'block',
  content: 'inline*',
  attrs: { align: { default: null } },
  parseDOM: [{ tag: 'p', getAttrs: element => ({ align: readBlockAlign(element) }) }],
  toDOM: node => alignBlockDOM('p', node),
}

const heading: NodeSpec = {
  group: 'block',
  content: 'inline*',
  defining: true,
  attrs: { level: { default: 1 }, align: { default: null } },
  parseDOM: [1, 2, 3].map(level => ({
    tag: `h${level}`,
    getAttrs: element => ({ level, align: readBlockAlign(element) }),
  })),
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
    { tag: 'br', ignore: true, getAttrs: element => (isOnlyContent(element) ? null : false) },
    { tag: 'br' },
  ],
  toDOM: () => ['br'],
}

function isOnlyContent(element: Element): boolean {
  for (let inner = element; inner.parentElement; inner = inner.parentElement) {
    const parent = inner.parentElement
    if (parent.childNodes.length !== 1) return false
    if (parent.nodeName === 'P') return true
  }
  return false
}

export const textNodes = {
  paragraph,
  heading,
  blockquote,
  horizontal_rule: horizontalRule,
  text: { group: 'inline' },
  hard_break: hardBreak,
} satisfies Record<string, NodeSpec>
