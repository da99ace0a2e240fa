import { Fragment, type Mark, type Node } from 'prosemirror-model'
import { cssColor } from '../css-value'
import { rgbaOf } from '../ink'

// Programs copy the look of their paper along with the words: black on white, in their own
// size. On our paper every word would be marked with it, and black can't be read on dark.
export function withoutPaperLook(foreign: Fragment): Fragment {
  const paperSize = commonSize(foreign)
  const isKept = ({ type, attrs }: Mark, marks: readonly Mark[], isHeading: boolean) => {
    // A heading's size is told by its level.
    if (type.name === 'fontSize') return !isHeading && attrs.size !== paperSize
    // Other programs draw links blue and underlined, in another way than ours.
    const isLook = type.name === 'textColor' || type.name === 'underline'
    const isLink = isLook && marks.some(mark => mark.type.name === 'link')
    const isColor = type.name === 'textColor' || type.name === 'highlight'
    return !isLink && !(isColor && isColorless(String(attrs.color)))
  }
  const cleaned = (content: Fragment, isHeading: boolean): Fragment =>
    Fragment.from(
      content.content.map(node =>
        node.isInline
          ? node.mark(node.marks.filter(mark => isKept(mark, node.marks, isHeading)))
          : withoutPaper(node, cleaned(node.content, node.type.name === 'heading')),
      ),
    )
  return cleaned(foreign, false)
}

function withoutPaper(node: Node, content: Fragment): Node {
  const { background } = node.attrs
  return background && !safeColor(background)
    ? node.type.create({ ...node.attrs, background: null }, content)
    : node.copy(content)
}

// The size that most letters have.
function commonSize(content: Fragment): string | undefined {
  const letters = new Map<string | undefined, number>()
  const count = (node: Node) => {
    if (!node.isText) return
    const size = node.marks.find(({ type }) => type.name === 'fontSize')?.attrs.size
    letters.set(size, (letters.get(size) ?? 0) + node.nodeSize)
  }
  content.descendants(count)
  return [...letters].sort(([, a], [, b]) => b - a)[0]?.[0]
}

const HUE_MIN = 24
const INK_MAX = 95

// Black, white and the greys between them are paper and ink, and so is what is nearly black;
// a colour is meant.
function isColorless(css: string): boolean {
  const text = css.trim().toLowerCase()
  if (['windowtext', 'transparent', 'inherit', 'initial'].includes(text)) return true
  const color = rgbaOf(text)
  if (!color) return false
  const [red, green, blue, alpha] = color
  const brightest = Math.max(red, green, blue)
  const hue = brightest - Math.min(red, green, blue)
  return alpha === 0 || brightest <= INK_MAX || hue < HUE_MIN
}

// White is the colour of a page that has none.
export function safeColor(text: string | null | undefined): string | null {
  const color = cssColor(text)
  const plain = color?.toLowerCase().replace(/\s/g, '')
  const isWhite = plain && /^(?:#fff|#ffffff|#ffffffff|white|rgb\(255,255,255\))$/.test(plain)
  return isWhite ? null : color
}
