import { fenceLanguage } from '../../../shared/code/languages'
import { parseHtmlPayload } from '../../../shared/editor/html-payload'
import { CODE_BLOCK_CLASS } from '../../../shared/editor/schema/code-block'

// Code copied in another program becomes a block of code: as paragraphs it would lose its
// indentation.
export function settleForeignCode(html: string): string {
  if (!/<pre|white-space/i.test(html)) return html
  const { body } = parseHtmlPayload(html, new DOMParser())
  for (const element of body.querySelectorAll<HTMLElement>('pre, div[style*="white-space"]')) {
    const isCode = element.nodeName === 'PRE' || element.style.whiteSpace === 'pre'
    if (isCode && body.contains(element)) settleCode(element, body)
  }
  return body.innerHTML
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
