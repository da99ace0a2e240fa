import type { NodeSpec } from 'prosemirror-model'
import { wholeNumber } from './atom-nodes'

// A container without a body of its own, as older and simpler HTML has it, is its body.
function bodyOf(className: string) {
  // The parser takes the content from the element returned here, so an icon or header beside the
  // body is not read as text of the block.
  return (element: HTMLElement) => element.querySelector<HTMLElement>(`.${className}`) ?? element
}

const callout: NodeSpec = {
  group: 'block',
  content: 'paragraph+',
  defining: true,
  traits: { isFrame: true, hasFixedPart: true },
  attrs: { kind: { default: 'info' } },
  parseDOM: [
    {
      tag: 'div.note-callout',
      getAttrs: element => ({ kind: element.getAttribute('data-kind') ?? 'info' }),
      contentElement: bodyOf('note-callout-body'),
    },
  ],
  toDOM: ({ attrs }) => [
    'div',
    { class: 'note-callout', 'data-kind': attrs.kind },
    // Drawn by the style sheet from the kind, never by a letter in the content.
    ['div', { class: 'note-callout-icon', contenteditable: 'false' }],
    ['div', { class: 'note-callout-body' }, 0],
  ],
}

const section: NodeSpec = {
  group: 'block',
  content: 'paragraph+',
  defining: true,
  traits: { isFrame: true, hasFixedPart: true, toldAs: 'раздел', namedBy: ['title'] },
  attrs: { collapsed: { default: false }, title: { default: '' } },
  parseDOM: [
    {
      tag: 'div.note-section',
      // The title is an attribute, not content, so any markup inside it is reduced to its text.
      // Only the exact word "true" reads as collapsed.
      getAttrs: element => ({
        collapsed: element.getAttribute('data-collapsed') === 'true',
        title: element.querySelector('.note-section-title')?.textContent ?? '',
      }),
      contentElement: bodyOf('note-section-body'),
    },
  ],
  toDOM: ({ attrs }) => [
    'div',
    { class: 'note-section', 'data-collapsed': String(attrs.collapsed) },
    [
      'div',
      { class: 'note-section-header' },
      ['span', { class: 'note-section-title' }, attrs.title],
    ],
    ['div', { class: 'note-section-body' }, 0],
  ],
}

// Weights of the columns of the whole layout. One bad entry makes the list none.
function parseLayoutColSizes(text: string | null | undefined): number[] | null {
  // Null lets the `??` of the callers go on to their next source.
  if (!text?.trim()) return null
  // `parseFloat` ignores what follows a number, so "50%,50%" gives 50 and 50, while "1,,2" has a
  // NaN in the middle and gives null.
  const sizes = text.split(',').map(part => Number.parseFloat(part))
  return sizes.every(size => Number.isFinite(size) && size > 0) ? sizes : null
}

const layout: NodeSpec = {
  group: 'block',
  content: 'layout_row+',
  defining: true,
  isolating: true,
  traits: { isGrid: true, isOutlined: true },
  attrs: {
    layout: { default: 'two-equal' },
    noBorders: { default: false },
    colSizes: { default: null },
  },
  parseDOM: [
    {
      tag: 'div.note-layout',
      getAttrs: element => {
        // Only direct children are looked at, so a layout nested in a column can't lend its sizes
        // to the outer one.
        const firstRow = [...element.children].find(child => child.matches('.note-layout-row'))
        return {
          layout: element.getAttribute('data-layout') ?? 'two-equal',
          noBorders: element.getAttribute('data-no-borders') === 'true',
          colSizes:
            parseLayoutColSizes(element.getAttribute('data-col-sizes')) ??
            parseLayoutColSizes(firstRow?.getAttribute('data-cols')),
        }
      },
    },
  ],
  toDOM: ({ attrs }) => [
    'div',
    {
      class: 'note-layout',
      'data-layout': attrs.layout,
      'data-no-borders': attrs.noBorders ? 'true' : null,
      'data-col-sizes': attrs.colSizes?.length ? writeSizes(attrs.colSizes) : null,
    },
    0,
  ],
}

/**
 * Rounds to hundredths but never below 0.01, because a written 0 would make `parseLayoutColSizes`
 * drop the whole list. So 33.333 becomes "33.33" and 0.001 becomes "0.01".
 */
function writeSizes(sizes: readonly number[]): string {
  return sizes.map(size => String(Math.max(1, Math.round(size * 100)) / 100)).join(',')
}

const layoutRow: NodeSpec = {
  content: 'layout_column+',
  traits: { isGrid: true, isOutlined: true },
  // Pages of earlier times kept the sizes by row. Neither written nor drawn.
  attrs: { colSizes: { default: null } },
  parseDOM: [
    {
      tag: 'div.note-layout-row',
      getAttrs: element => ({
        colSizes:
          parseLayoutColSizes(element.getAttribute('data-cols')) ??
          parseLayoutColSizes(element.getAttribute('data-col-sizes')),
      }),
    },
  ],
  toDOM: () => ['div', { class: 'note-layout-row' }, 0],
}

const layoutColumn: NodeSpec = {
  content: 'block+',
  isolating: true,
  traits: { isOutlined: true, toldAs: 'колонка' },
  attrs: { colspan: { default: 1 }, rowspan: { default: 1 } },
  parseDOM: [
    {
      tag: 'div.note-layout-col',
      getAttrs: element => ({
        colspan: Math.max(1, wholeNumber(element, 'data-colspan') ?? 1),
        rowspan: Math.max(1, wholeNumber(element, 'data-rowspan') ?? 1),
      }),
    },
  ],
  toDOM: ({ attrs }) => {
    const { colspan, rowspan } = attrs
    // The style is derived from the spans and not read back; the data attributes carry the values.
    // A colspan of 2 with a rowspan of 1 gives just `grid-column: span 2`.
    const spans = [
      colspan > 1 && `grid-column: span ${colspan}`,
      rowspan > 1 && `grid-row: span ${rowspan}`,
    ].filter(Boolean)
    return [
      'div',
      {
        class: 'note-layout-col',
        'data-colspan': colspan > 1 ? String(colspan) : null,
        'data-rowspan': rowspan > 1 ? String(rowspan) : null,
        style: spans.length > 0 ? spans.join(';') : null,
      },
      0,
    ]
  },
}

/**
 * These keys are the node names that the content expressions above refer to, so `layout_row` and
 * `layout_column` must be renamed in both places.
 */
export const containerNodes = {
  callout,
  section,
  layout,
  layout_row: layoutRow,
  layout_column: layoutColumn,
} satisfies Record<string, NodeSpec>
