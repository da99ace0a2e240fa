import { drawnText } from '../../../shared/editor/foreign/drawn-text'
import { pictureAddress } from '../../../shared/editor/foreign/picture-address'
import { MAX_COPY_BYTES, MAX_URL_CHARS } from '../../../shared/limits'
import { isDataImageTooLarge, isDataImageUrl } from '../../workspace'
import { picturesInRtf, type RtfPicture } from './rtf-pictures'

// Where the picture behind a placeholder comes from. All of one paste share the operation.
export type PendingPastedImage = { operationId: string } & (
  | { kind: 'data'; dataUrl: string }
  | { kind: 'digits'; digits: string }
  | { kind: 'remote'; url: string }
)

export interface PastedImages {
  html: string
  tokens: string[]
  refusals: ('too-large' | 'url')[]
}

// Puts a placeholder where pasted HTML has a picture that is not stored yet. `stash` gets
// what is needed to store it. `readRtf`: the same text as RTF, which is long.
export function transformPastedImagesHtml(
  html: string,
  stash: Map<string, PendingPastedImage>,
  readRtf: () => string = () => '',
): PastedImages {
  if (!/<(?:img|v:imagedata)[\s>]/i.test(html)) return { html, tokens: [], refusals: [] }
  const { body, head } = new DOMParser().parseFromString(html, 'text/html')
  const operationId = crypto.randomUUID()
  const tokens: string[] = []
  const refusals: PastedImages['refusals'] = []

  function hold(image: Element, source: PendingPastedImage): void {
    const token = crypto.randomUUID()
    stash.set(token, source)
    tokens.push(token)
    image.removeAttribute('src')
    // This id came with the HTML and names another picture.
    image.removeAttribute('data-attachment-id')
    image.setAttribute('data-pending-token', token)
    if (source.kind === 'remote') image.setAttribute('data-pending-url', source.url)
  }

  function refuse(image: Element, reason: 'too-large' | 'url'): void {
    const line = image.closest('p')
    image.remove()
    // Nobody wrote that line: it was the picture's.
    if (line && !line.textContent?.trim() && !line.querySelector('img, br')) line.remove()
    refusals.push(reason)
  }

  showVectorPictures(body)
  // The marks of items of lists.
  const marks = 'img[aria-roledescription="checkbox"], [style*="mso-list:ignore" i] img'
  for (const mark of body.querySelectorAll(marks)) mark.remove()
  const digits = digitsOf(body.querySelectorAll('img[src^="file:" i]'), readRtf)
  for (const image of body.querySelectorAll('img')) {
    const src = pictureAddress(image)
    const text = drawnText(image)
    if (text !== null) {
      image.replaceWith(text)
      continue
    }
    if (image.hasAttribute('data-pending-token') || isStored(image, src)) continue
    if (isDataImageUrl(src)) {
      if (isDataImageTooLarge(src)) refuse(image, 'too-large')
      else hold(image, { kind: 'data', dataUrl: src, operationId })
    } else if (/^https?:\/\//i.test(src)) {
      if (vetRemoteImageUrl(src).ok) hold(image, { kind: 'remote', url: src, operationId })
      else refuse(image, 'url')
    } else if (/^file:/i.test(src)) {
      const own = digits.get(image)
      // Better told than lost.
      if (!own) refuse(image, 'url')
      else if (own.length / 2 > MAX_COPY_BYTES) refuse(image, 'too-large')
      else hold(image, { kind: 'digits', digits: own, operationId })
    } else if (src !== (image.getAttribute('src') ?? '')) refuse(image, 'url')
  }
  const sheets = Array.from(head.querySelectorAll('style'), ({ outerHTML }) => outerHTML)
  return { html: sheets.join('') + body.innerHTML, tokens, refusals }
}

// Only their order tells which is which. A drawn shape is a picture in the HTML alone: then each has
// to be as large as its own. One that was turned is not, and is known by its neighbours.
function digitsOf(
  images: ArrayLike<Element>,
  readRtf: () => string,
): ReadonlyMap<Element, string | null> {
  const pictures = images.length > 0 ? picturesInRtf(readRtf()) : []
  const shown = Array.from(images)
  const digits = (at: number | null) => (at === null ? null : (pictures[at]?.digits ?? null))
  if (pictures.length === images.length) {
    return new Map(shown.map((image, at) => [image, digits(at)]))
  }
  const fromStart = placesBySize(shown, pictures)
  const fromEnd = placesBySize(shown.toReversed(), pictures.toReversed())
    .map(at => at !== null && pictures.length - 1 - at)
    .toReversed()
  // Where the two ways differ, one could only guess.
  const sure = fromStart.map((place, at) => (place === fromEnd[at] ? place : null))
  const places = withGapsFilled(sure, pictures.length)
  return new Map(shown.map((image, at) => [image, digits(places[at] ?? null)]))
}

// Between two that are known, as many images as pictures are those.
function withGapsFilled(places: readonly (number | null)[], count: number): (number | null)[] {
  const filled = [...places]
  let start = 0
  for (const [at, place] of [...places, count].entries()) {
    if (place === null) continue
    const first = start === 0 ? 0 : (places[start - 1] ?? 0) + 1
    if (place - first === at - start)
      for (let gap = start; gap < at; gap++) filled[gap] = first + gap - start
    start = at + 1
  }
  return filled
}

// For each image the next picture of its size.
function placesBySize(
  images: readonly Element[],
  pictures: readonly RtfPicture[],
): (number | null)[] {
  let next = 0
  return images.map(image => {
    const isSide = (name: string, side: number) =>
      side > 0 && Math.abs(Number(image.getAttribute(name)) - side) <= 1.5
    const at = pictures.findIndex(
      ({ width, height }, index) =>
        index >= next && isSide('width', width) && isSide('height', height),
    )
    if (at < 0) return null
    next = at + 1
    return at
  })
}

const VECTOR_SHAPE =
  /<v:shape\s([^>]*)>(?:(?!<\/v:shape>)[\s\S])*?<v:imagedata\s[^>]*?src="([^"]*)"/g

// Office programs can say a picture only in a language of their own (VML), in a comment that no
// browser reads. Most write it once more as HTML does.
function showVectorPictures(body: HTMLElement): void {
  const shown = new Set(
    [...body.querySelectorAll('img')].flatMap(image =>
      (image.getAttribute('v:shapes') ?? '').split(' '),
    ),
  )
  const walker = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_COMMENT)
  const comments: Comment[] = []
  while (walker.nextNode()) comments.push(walker.currentNode as Comment)
  for (const comment of comments) {
    for (const [, said = '', src = ''] of comment.data.matchAll(VECTOR_SHAPE)) {
      const attribute = (name: string) =>
        new RegExp(`(?:^|\\s)${name}=(["'])([\\s\\S]*?)\\1`).exec(said)?.[2] ?? ''
      if (shown.has(attribute('id'))) continue
      const image = body.ownerDocument.createElement('img')
      image.setAttribute('src', src)
      image.alt = attribute('alt')
      for (const side of ['width', 'height']) {
        const points = new RegExp(`(?:^|;)\\s*${side}:([\\d.]+)pt`).exec(attribute('style'))?.[1]
        if (points) image.setAttribute(side, String(Math.round((Number(points) * 4) / 3)))
      }
      comment.before(image)
    }
  }
}

function isStored(image: Element, src: string): boolean {
  return [src, image.getAttribute('data-zelkora-src') ?? ''].some(address =>
    address.startsWith('zelkora-attachment://'),
  )
}

// Whether it leads into a private network is judged by the backend, which connects.
export function vetRemoteImageUrl(
  address: string,
): { ok: true; url: URL } | { ok: false; refused: 'url' } {
  const url = address.length <= MAX_URL_CHARS && URL.canParse(address) ? new URL(address) : null
  const isWeb = url?.protocol === 'http:' || url?.protocol === 'https:'
  return isWeb && !url.username && !url.password ? { ok: true, url } : { ok: false, refused: 'url' }
}

// "https://example.org:8080", null when there is no address.
export function describeRemoteOrigin(address: string): string | null {
  if (!URL.canParse(address)) return null
  const { protocol, host } = new URL(address)
  return `${protocol}//${host}`
}
