import { fenceLanguage } from '../../../shared/code-languages'
import { CODE_BLOCK_CLASS } from '../../../shared/editor'
import { parseHtmlPayload } from '../../../shared/editor/html-payload'

// HTML copied in another program. Browsers write into it how the text looked there: its
// surroundings come along as colours and sizes that nobody gave it.
export function settleForeignHtml(html: string): string {
  const { body } = parseHtmlPayload(html, new DOMParser())
  for (const element of body.querySelectorAll<HTMLElement>('[style]')) settleStyle(element)
  for (const element of body.querySelectorAll<HTMLElement>('pre, div[style*="white-space"]')) {
    const isCode = element.nodeName === 'PRE' || element.style.whiteSpace === 'pre'
    if (isCode && body.contains(element)) settleCode(element, body)
  }
  return body.innerHTML
}

// Black on white is what other pages have, and unreadable in a dark window.
function settleStyle({ style }: HTMLElement): void {
  if (isNeutral(style.color)) style.removeProperty('color')
  if (isNeutral(style.backgroundColor)) {
    style.removeProperty('background')
    style.removeProperty('background-color')
  }
  // Only a browser that writes down all that it computed names this.
  if (style.getPropertyValue('-webkit-text-stroke-width')) style.removeProperty('font-size')
}

// White, black, what lies between them with a slight tint, and no colour at all.
function isNeutral(color: string): boolean {
  if (/^(?:white|black|transparent|windowtext)$/i.test(color)) return true
  if (!/^rgba?\(/i.test(color)) return false
  const [red = 0, green = 0, blue = 0, opacity = 1] = (color.match(/[\d.]+/g) ?? []).map(Number)
  return opacity === 0 || Math.max(red, green, blue) - Math.min(red, green, blue) < 60
}

function settleCode(element: HTMLElement, body: HTMLElement): void {
  const source = linesOf(element)
  // A few words out of a line of code belong into the line where they are pasted.
  const isWhole = body.textContent?.trim() === element.textContent?.trim()
  if (element.classList.contains(CODE_BLOCK_CLASS) || (isWhole && !source.includes('\n'))) return
  const classes = [element.parentElement, element, element.querySelector('code')]
    .map(each => each?.getAttribute('class') ?? '')
    .join(' ')
  const name = /(?:^|[\s-])(?:language|lang|source)-([\w+#]+)/.exec(classes)?.[1] ?? ''
  const block = element.ownerDocument.createElement('div')
  block.className = CODE_BLOCK_CLASS
  block.setAttribute('data-lang', fenceLanguage(name) ?? 'plaintext')
  block.setAttribute('data-source', source)
  element.replaceWith(block)
}

// Some programs write each line of code as an element.
function linesOf(element: HTMLElement): string {
  const copy = element.cloneNode(true) as HTMLElement
  for (const lineBreak of copy.querySelectorAll('br')) lineBreak.replaceWith('\n')
  for (const line of copy.querySelectorAll('div, p, li')) {
    if (line.nextSibling && !line.textContent?.endsWith('\n')) line.append('\n')
  }
  return (copy.textContent ?? '').replace(/\r\n?/g, '\n').replace(/\n+$/, '')
}
