import { MAX_URL_CHARS } from '../../../shared/limits'
import { isDataImageTooLarge, isDataImageUrl } from './data-image'

// Where the picture behind a placeholder comes from. All of one paste share the operation.
export type PendingPastedImage = { operationId: string } & (
  | { kind: 'data'; dataUrl: string }
  | { kind: 'remote'; url: string }
)

export interface PastedImages {
  html: string
  tokens: string[]
  refusals: ('too-large' | 'url')[]
}

// Chats draw their emoji: as pictures these would tear the sentence apart.
const EMOJI_RE =
  /^(?:[\p{Extended_Pictographic}\p{Regional_Indicator}]|[\d#*]\ufe0f?\u20e3)[\p{Emoji_Component}\p{Extended_Pictographic}]*$/u

// Tokens of placeholders whose pictures are still to come on this page.
const liveTokens = new Set<string>()

export function isPendingTokenLive(token: string): boolean {
  return liveTokens.has(token)
}

export function unmarkTokenLive(token: string): void {
  liveTokens.delete(token)
}

// Puts a placeholder where pasted HTML has a picture that is not stored yet. `stash` gets
// what is needed to store it.
export function transformPastedImagesHtml(
  html: string,
  stash: Map<string, PendingPastedImage>,
): PastedImages {
  if (!/<img[\s>]/i.test(html)) return { html, tokens: [], refusals: [] }
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const operationId = crypto.randomUUID()
  const tokens: string[] = []
  const refusals: PastedImages['refusals'] = []

  function hold(image: Element, source: PendingPastedImage): void {
    const token = crypto.randomUUID()
    stash.set(token, source)
    liveTokens.add(token)
    tokens.push(token)
    image.removeAttribute('src')
    // It came with the HTML and names another picture.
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

  for (const image of body.querySelectorAll('img')) {
    const src = image.getAttribute('src') ?? ''
    // The mark of an item of a list.
    if (image.closest('[style*="mso-list:ignore" i]')) {
      image.remove()
      continue
    }
    if (EMOJI_RE.test(image.alt)) {
      image.replaceWith(image.alt)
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
      // Office programs name a picture on their disk, which no page may read. Better told
      // than lost.
      refuse(image, 'url')
    }
  }
  return { html: body.innerHTML, tokens, refusals }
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
