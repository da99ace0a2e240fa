import { blockLanguage } from '../../../shared/code/languages'
import { CODE_BLOCK_CLASS } from '../../../shared/editor/schema/code-block'

// Code copied in another program becomes a block of code: as paragraphs it would lose its
// indentation.
export function settleForeignCode(root: Element): void {
  const found = root.querySelectorAll<HTMLElement>('pre, div[style*="white-space"]')
  const blocks = [...found].filter(
    element => element.nodeName === 'PRE' || element.style.whiteSpace === 'pre',
  )
  if (blocks.length === 0) return
  // A few words out of a line of code belong into the line where they are pasted.
  const isAlone = root.textContent?.trim() === blocks[0]?.textContent?.trim()
  for (const element of blocks) if (root.contains(element)) settleCode(element, isAlone)
}

function settleCode(element: HTMLElement, isAlone: boolean): void {
  const source = linesOf(element)
  const isOurs = element.classList.contains(CODE_BLOCK_CLASS)
  if (isOurs || (isAlone && !source.includes('\n'))) return
  const classes = [element.parentElement, element, element.querySelector('code')]
    .map(each => each?.getAttribute('class') ?? '')
    .join(' ')
  const name = /(?:^|[\s-])(?:language|lang|source)-([\w+#]+)/.exec(classes)?.[1] ?? ''
  const block = element.ownerDocument.createElement('div')
  block.className = CODE_BLOCK_CLASS
  block.setAttribute('data-lang', blockLanguage(name))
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
