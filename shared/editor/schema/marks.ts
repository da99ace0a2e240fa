/*
 * Defines the marks that text can carry and how each is read from HTML and written back. Most are
 * recognised in two ways: by a tag of their own, and by an inline style through `styleRule`, which
 * lets several marks come from one element. Colours and sizes read from HTML pass through the
 * helpers of `css-value` first, and a value they refuse gives no mark, or the default in the case
 * of `mark`. Links are checked both on reading and on writing.
 */
import type { MarkSpec, TagParseRule } from 'prosemirror-model'
import { cssBackground, cssColor, cssSize, styleOf } from '../css-value'
import { isAllowedHref } from '../safe-address'

export const ZELKORA_ITEM_LINK_CLASS = 'zelkora-item-link'
export const DATA_ZELKORA_ITEM_ID = 'data-zelkora-item-id'
/**
 * Serves a highlight set without a colour as well as a `mark` element whose background can't be
 * read.
 */
const DEFAULT_HIGHLIGHT = '#fef08a'

// A mark that an element's own style gives. The element itself is then read on: it can
// be a paragraph or carry further marks.
function styleRule(
  read: (style: ReadonlyMap<string, string>, element: HTMLElement) => object | null,
): TagParseRule {
  // With `consuming: false` the parser goes on to the other rules for the same element, so a span
  // with both a colour and a font size gets both marks.
  return {
    tag: '[style]',
    consuming: false,
    // For the parser null means a match without attributes and only false means no match, so the
    // null of `read` has to be turned into false.
    getAttrs: element => read(styleOf(element), element) ?? false,
  }
}

const PLAIN_WEIGHT = /^(?:normal|400)$/i

const bold: MarkSpec = {
  parseDOM: [
    // Some programs wrap everything they copy into such an element.
    {
      tag: 'b, strong',
      // Here null accepts the tag and false refuses it. A `b` with `font-weight: normal` is
      // therefore read as if the tag weren't there.
      getAttrs: element =>
        PLAIN_WEIGHT.test(styleOf(element).get('font-weight') ?? '') ? false : null,
    },
    styleRule(style =>
      /^(?:bold(?:er)?|[5-9]\d{2,})$/i.test(style.get('font-weight') ?? '') ? {} : null,
    ),
    {
      style: 'font-weight',
      // A match takes bold away instead of adding it: in a `strong` that holds a span of weight
      // 400, the words of the span come out plain.
      getAttrs: weight => (PLAIN_WEIGHT.test(weight) ? null : false),
      clearMark: mark => mark.type.name === 'bold',
    },
  ],
  toDOM: () => ['strong', 0],
}

const italic: MarkSpec = {
  parseDOM: [
    {
      tag: 'i, em',
      // An `i` or `em` whose own style says normal gives no mark, as with bold above.
      getAttrs: element => (styleOf(element).get('font-style') === 'normal' ? false : null),
    },
    styleRule(style => (style.get('font-style')?.toLowerCase() === 'italic' ? {} : null)),
    { style: 'font-style=normal', clearMark: mark => mark.type.name === 'italic' },
  ],
  toDOM: () => ['em', 0],
}

/**
 * Whole words are compared, as one declaration can name several things: "underline line-through"
 * answers for both lines, and "underline dotted red" still counts as an underline.
 */
function hasLine(style: ReadonlyMap<string, string>, name: string): boolean {
  const lines = [style.get('text-decoration'), style.get('text-decoration-line')]
  return lines.some(line => line?.toLowerCase().split(/\s+/).includes(name))
}

const underline: MarkSpec = {
  attrs: { color: { default: null } },
  parseDOM: [
    { tag: 'u' },
    styleRule(style => {
      const color = cssColor(style.get('text-decoration-color'))
      return color || hasLine(style, 'underline') ? { color } : null
    }),
  ],
  toDOM: ({ attrs }) =>
    attrs.color
      ? ['span', { style: `text-decoration: underline; text-decoration-color: ${attrs.color}` }, 0]
      : ['u', 0],
}

const strike: MarkSpec = {
  parseDOM: [
    { tag: 's' },
    { tag: 'strike' },
    { tag: 'del' },
    styleRule(style => (hasLine(style, 'line-through') ? {} : null)),
  ],
  toDOM: () => ['s', 0],
}

const code: MarkSpec = { parseDOM: [{ tag: 'code' }], toDOM: () => ['code', 0] }

/**
 * Not inclusive, so text typed right after a link doesn't become part of it.
 */
const link: MarkSpec = {
  attrs: { href: { default: null }, title: { default: null }, zelkoraItemId: { default: null } },
  inclusive: false,
  parseDOM: [
    {
      tag: 'a[href]',
      getAttrs: element => {
        const href = element.getAttribute('href') ?? ''
        // Refusing the rule drops only the link; the text inside the element is still read.
        if (!isAllowedHref(href)) return false
        return {
          href,
          title: element.getAttribute('data-tip') || element.getAttribute('title') || null,
          zelkoraItemId: element.getAttribute(DATA_ZELKORA_ITEM_ID) || null,
        }
      },
    },
  ],
  toDOM: ({ attrs }) => {
    // Commands set links too, not only the reader.
    const target: string = attrs.href ?? ''
    // A refused address is written as an empty `href`, so the element and its text stay.
    const href = isAllowedHref(target) ? target : ''
    // Either sign will do: the scheme in the address, in capitals or not, or a stored item id.
    const isItemLink = /^zelkora:\/\//i.test(href) || attrs.zelkoraItemId
    return [
      'a',
      {
        href,
        'data-tip': attrs.title || null,
        [DATA_ZELKORA_ITEM_ID]: attrs.zelkoraItemId || null,
        class: isItemLink ? ZELKORA_ITEM_LINK_CLASS : null,
      },
      0,
    ]
  },
}

const textColor: MarkSpec = {
  attrs: { color: { default: null } },
  parseDOM: [
    styleRule(style => {
      const color = cssColor(style.get('color'))
      return color ? { color } : null
    }),
  ],
  toDOM: ({ attrs }) => ['span', { style: `color: ${attrs.color}` }, 0],
}

const highlight: MarkSpec = {
  attrs: { color: { default: DEFAULT_HIGHLIGHT } },
  parseDOM: [
    {
      tag: 'mark',
      getAttrs: element => ({
        color: cssBackground(styleOf(element)) ?? DEFAULT_HIGHLIGHT,
      }),
    },
    styleRule((style, element) => {
      // A table's colours are its own, and `mark` was read above.
      if (/^(?:TABLE|TBODY|THEAD|TR|TD|TH|MARK)$/.test(element.nodeName)) return null
      // There is no default here, unlike for `mark`: an element without a readable background is
      // not highlighted.
      const color = cssBackground(style)
      return color ? { color } : null
    }),
  ],
  toDOM: ({ attrs }) => ['mark', { style: `background-color: ${attrs.color}` }, 0],
}

const fontSize: MarkSpec = {
  attrs: { size: { default: null } },
  parseDOM: [
    styleRule(style => {
      const size = cssSize(style.get('font-size'))
      return size ? { size } : null
    }),
  ],
  toDOM: ({ attrs }) => ['span', { style: `font-size: ${attrs.size}` }, 0],
}

/**
 * The label is kept in the attribute apart from the marked text, and typing at the end doesn't
 * extend the mention.
 */
const mention: MarkSpec = {
  attrs: { label: { default: '' } },
  inclusive: false,
  parseDOM: [
    {
      tag: 'span.zelkora-mention[data-mention]',
      getAttrs: element => ({ label: element.getAttribute('data-mention') }),
    },
  ],
  toDOM: ({ attrs }) => ['span', { class: 'zelkora-mention', 'data-mention': attrs.label }, 0],
}

// The order is that of the written elements, outermost first.
export const zelkoraMarks = {
  bold,
  italic,
  underline,
  strike,
  code,
  link,
  textColor,
  highlight,
  fontSize,
  mention,
} satisfies Record<string, MarkSpec>
