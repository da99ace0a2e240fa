import type { DOMOutputSpec, NodeSpec } from 'prosemirror-model'
import { isScriptAddress } from '../safe-address'
import { codeBlock } from './code-block'

// Blocks that are edited through views of their own.

export const PAGE_EMBED_DEFAULT_HEIGHT = 320
const PAGE_EMBED_MIN_HEIGHT = 120
const PAGE_EMBED_MAX_HEIGHT = 1200

/**
 * Rounds first, then limits to 120 through 1200: 119.6 gives 120 and 5000 gives 1200. NaN would
 * pass through, so a caller that reads text has to rule it out before.
 */
export function clampPageEmbedHeight(height: number): number {
  return Math.min(PAGE_EMBED_MAX_HEIGHT, Math.max(PAGE_EMBED_MIN_HEIGHT, Math.round(height)))
}

/**
 * Missing or unreadable text gives 320, while a readable number is only limited: "90" becomes 120,
 * not the default.
 */
export function parsePageEmbedHeightAttr(text: string | null): number {
  const height = Number.parseInt(text ?? '', 10)
  return Number.isFinite(height) ? clampPageEmbedHeight(height) : PAGE_EMBED_DEFAULT_HEIGHT
}

const diagramEmbed: NodeSpec = {
  group: 'block',
  traits: { fillsWidth: true, toldAs: 'схема' },
  attrs: { diagramId: { default: '' }, height: { default: 240 }, width: { default: 420 } },
  parseDOM: [
    {
      tag: 'div.note-diagram-embed[data-diagram-id]',
      // With || a stored 0 falls back to the default just as a missing number does.
      getAttrs: element => ({
        diagramId: element.getAttribute('data-diagram-id'),
        height: wholeNumber(element, 'data-height') || 240,
        width: wholeNumber(element, 'data-width') || 420,
      }),
    },
  ],
  toDOM: ({ attrs }) => [
    'div',
    {
      class: 'note-diagram-embed',
      'data-diagram-id': attrs.diagramId,
      'data-height': String(attrs.height),
      'data-width': String(attrs.width),
    },
    ['div', { class: 'note-diagram-embed-mount' }],
  ],
}

const pageEmbed: NodeSpec = {
  group: 'block',
  traits: { fillsWidth: true, toldAs: 'страница' },
  attrs: { pageId: { default: '' }, height: { default: PAGE_EMBED_DEFAULT_HEIGHT } },
  parseDOM: [
    {
      tag: 'div.note-page-embed[data-page-id]',
      getAttrs: element => ({
        pageId: element.getAttribute('data-page-id'),
        height: parsePageEmbedHeightAttr(element.getAttribute('data-height')),
      }),
    },
  ],
  // The default height is written as null, which leaves the attribute out; reading turns its
  // absence into 320 again. Changing the default therefore changes the height of every stored
  // embed without this attribute.
  toDOM: ({ attrs }) => [
    'div',
    {
      class: 'note-page-embed',
      contenteditable: 'false',
      'data-page-id': attrs.pageId,
      // Makes the embed a link of this page.
      'data-zelkora-item-id': attrs.pageId,
      'data-height': attrs.height === PAGE_EMBED_DEFAULT_HEIGHT ? null : String(attrs.height),
    },
    ['div', { class: 'note-page-embed-mount' }],
  ],
}

/**
 * panel-html.ts spells this class out in its own markup, so a new name has to be set there as
 * well.
 */
export const FILE_CHIP_CLASS = 'note-file-chip'
const IMAGE_CLASS = 'note-img-figure'
export const CAPTION_CLASS = 'note-img-caption'
const alignClasses = { left: 'note-img-left', right: 'note-img-right', block: 'note-img-block' }

/**
 * Texts that are missing are '', sizes that are missing are null. As parsed, the rotation is 0,
 * 90, 180 or 270.
 */
export interface ImageFigureAttrs {
  attachmentId: string
  src: string
  alt: string
  width: number | null
  align: 'inline' | 'left' | 'right' | 'block'
  caption: string
  rotation: number
  pendingToken: string
  pendingUrl: string
  naturalWidth: number | null
  naturalHeight: number | null
}

/**
 * Only an image with an attachment id or a pending token is taken. A figure without one still
 * gives a full set of attributes, with empty address and sizes. The caption is plain text, so
 * markup inside it is lost.
 */
export function parseImageFigureAttrs(figure: Element): ImageFigureAttrs {
  const image = figure.querySelector('img[data-attachment-id], img[data-pending-token]')
  return {
    ...imageAttrs(image),
    align: alignOf(figure),
    caption: figure.querySelector('figcaption')?.textContent ?? '',
    rotation: parseImageRotation(figure),
  }
}

/**
 * For an image met without its figure as the match. Alignment is read from the image's own
 * classes, but the rotation stands on the figure, so it is looked up there if one surrounds the
 * image.
 */
export function parseBareImageAttrs(image: Element): ImageFigureAttrs {
  const figure = image.closest(`figure.${IMAGE_CLASS}`)
  return {
    ...imageAttrs(image),
    align: alignOf(image),
    caption: '',
    rotation: figure ? parseImageRotation(figure) : 0,
  }
}

// What is shown can be another address than what is stored.
export function imageSrcOf(image: Element): string {
  // Only an attachment address is taken from here; any other value is passed over in favour of
  // src.
  const stored = image.getAttribute('data-zelkora-src') ?? ''
  return stored.startsWith('zelkora-attachment://') ? stored : addressIn(image, 'src')
}

/**
 * A script address reads as '', the same as a missing one, so it does not get into the node and
 * from there back into the page.
 */
function addressIn(image: Element | null, name: string): string {
  const address = image?.getAttribute(name) ?? ''
  return isScriptAddress(address) ? '' : address
}

export function parseImageRotation(element: Element): number {
  const rotation = wholeNumber(element, 'data-rotation')
  // Only quarter turns count: "90" stays 90, while "45", "-90" and "450" all become 0.
  return rotation === 90 || rotation === 180 || rotation === 270 ? rotation : 0
}

/**
 * Zero and negative numbers become null, as no height can be reserved from them.
 */
export function parseNaturalSize(image: Element | null, name: string): number | null {
  const size = image ? wholeNumber(image, name) : null
  return size !== null && size > 0 ? size : null
}

export function imagePipelineAttrs(image: Element | null) {
  return {
    pendingToken: image?.getAttribute('data-pending-token') ?? '',
    pendingUrl: addressIn(image, 'data-pending-url'),
    naturalWidth: parseNaturalSize(image, 'data-natural-width'),
    naturalHeight: parseNaturalSize(image, 'data-natural-height'),
  }
}

function imageAttrs(image: Element | null) {
  return {
    attachmentId: image?.getAttribute('data-attachment-id') ?? '',
    src: image ? imageSrcOf(image) : '',
    alt: image?.getAttribute('alt') ?? '',
    width: image ? wholeNumber(image, 'width') : null,
    ...imagePipelineAttrs(image),
  }
}

/**
 * The first match wins, so an element with both the left and the right class is 'left'.
 */
function alignOf(element: Element): ImageFigureAttrs['align'] {
  const { classList } = element
  if (classList.contains(alignClasses.left)) return 'left'
  if (classList.contains(alignClasses.right)) return 'right'
  return classList.contains(alignClasses.block) ? 'block' : 'inline'
}

/**
 * As a leaf, the figure takes its image and caption along: the parser does not go on into them,
 * and the image is not read a second time by the rules for bare ones.
 */
const imageFigure: NodeSpec = {
  group: 'block',
  traits: { toldAs: 'картинка', namedBy: ['caption', 'alt'] },
  attrs: {
    attachmentId: { default: '' },
    src: { default: '' },
    alt: { default: '' },
    width: { default: null },
    align: { default: 'inline' },
    caption: { default: '' },
    rotation: { default: 0 },
    // Set while a pasted picture is still being stored.
    pendingToken: { default: '' },
    pendingUrl: { default: '' },
    // Reserve the height before the picture has loaded.
    naturalWidth: { default: null },
    naturalHeight: { default: null },
  },
  parseDOM: [
    { tag: `figure.${IMAGE_CLASS}`, getAttrs: parseImageFigureAttrs },
    { tag: 'img[data-attachment-id]', getAttrs: parseBareImageAttrs },
    { tag: 'img[data-pending-token]', getAttrs: parseBareImageAttrs },
  ],
  toDOM: ({ attrs }) => {
    const align = alignClasses[attrs.align as keyof typeof alignClasses]
    // The natural size is written as a pair or not at all, since one side alone gives no
    // proportions: 800 with null writes neither.
    const hasNaturalSize = attrs.naturalWidth !== null && attrs.naturalHeight !== null
    const form: [string, ...DOMOutputSpec[]] = [
      'figure',
      {
        class: align ? `${IMAGE_CLASS} ${align}` : IMAGE_CLASS,
        'data-rotation': Number(attrs.rotation) ? String(attrs.rotation) : null,
      } as unknown as DOMOutputSpec,
      [
        'img',
        {
          src: attrs.src,
          'data-attachment-id': attrs.attachmentId,
          alt: attrs.alt || null,
          width: attrs.width ? String(attrs.width) : null,
          'data-pending-token': attrs.pendingToken || null,
          'data-pending-url': attrs.pendingUrl || null,
          'data-natural-width': hasNaturalSize ? String(attrs.naturalWidth) : null,
          'data-natural-height': hasNaturalSize ? String(attrs.naturalHeight) : null,
        },
      ],
    ]
    // Added only when there is a caption; reading gives '' where the element is missing. The
    // string becomes a text node, so a "<" in it stays a character.
    if (attrs.caption) form.push(['figcaption', { class: CAPTION_CLASS }, attrs.caption])
    return form
  },
}

const fileAttachmentChip: NodeSpec = {
  group: 'block',
  draggable: true,
  traits: { toldAs: 'файл', namedBy: ['filename'] },
  attrs: {
    fileId: { default: '' },
    filename: { default: '' },
    mime: { default: '' },
    kind: { default: 'copy' },
  },
  parseDOM: [
    {
      tag: `div.${FILE_CHIP_CLASS}`,
      getAttrs: element => ({
        fileId: element.getAttribute('data-file-id') ?? '',
        filename: element.getAttribute('data-filename') ?? '',
        mime: element.getAttribute('data-mime') ?? '',
        kind: element.getAttribute('data-kind') === 'link' ? 'link' : 'copy',
      }),
    },
  ],
  toDOM: ({ attrs }) => [
    'div',
    {
      class: FILE_CHIP_CLASS,
      'data-file-id': attrs.fileId,
      'data-filename': attrs.filename,
      'data-mime': attrs.mime || null,
      'data-kind': attrs.kind === 'link' ? 'link' : null,
    },
    ['span', { class: 'note-file-chip-name' }, attrs.filename],
  ],
}

/**
 * The keys become the names of the node types. With satisfies each entry is checked as a NodeSpec,
 * while the type keeps the exact keys.
 */
export const atomNodes = {
  code_block: codeBlock,
  diagram_embed: diagramEmbed,
  page_embed: pageEmbed,
  image_figure: imageFigure,
  file_attachment_chip: fileAttachmentChip,
} satisfies Record<string, NodeSpec>

/**
 * Reads the leading whole number: "40px" gives 40, "12.9" gives 12, and "" or a missing attribute
 * gives null. Zero and negative numbers are returned as they are, so limits are up to the caller.
 */
export function wholeNumber(element: Element, name: string): number | null {
  const number = Number.parseInt(element.getAttribute(name) ?? '', 10)
  return Number.isFinite(number) ? number : null
}
