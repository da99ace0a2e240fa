import { blockLanguage } from '../../code/languages'
import { styleOf } from '../css-value'
import { CODE_BLOCK_CLASS } from '../schema/code-block'

// Code copied in another program becomes a block of code: as paragraphs it would lose its
// indentation.
export function settleForeignCode(root: Element, isPasted: boolean): void {
  const found = root.querySelectorAll('pre, div[style*="white-space"]')
  const blocks = [...found].filter(
    element => element.nodeName === 'PRE' || styleOf(element).get('white-space') === 'pre',
  )
  if (blocks.length === 0) return
  // A few words out of a line of code belong into the line where they are pasted.
  const isAlone = isPasted && root.textContent?.trim() === blocks[0]?.textContent?.trim()
  for (const element of blocks) if (root.contains(element)) settleCode(element, isAlone)
}

function settleCode(element: Element, isAlone: boolean): void {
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

function linesOf(element: Element): string {
  const copy = element.cloneNode(true) as Element
  for (const lineBreak of copy.querySelectorAll('br')) lineBreak.replaceWith('\n')
  for (const line of copy.querySelectorAll(`${LINE}, [style*="display"], [style*="display"] > *`)) {
    const isOwnLine = line.matches(LINE)
    const next = isOwnLine || isStacked(line) ? line.nextSibling : null
    const isParted = !isOwnLine && next?.textContent?.startsWith('\n')
    if (next && !isParted && !line.textContent?.endsWith('\n')) line.append('\n')
  }
  // Above the code can stand a head whose words nobody can select: its empty boxes come along.
  return (copy.textContent ?? '').replace(/\r\n?/g, '\n').replace(/^\n+|\n+$/g, '')
}

// Some programs write each line of code as an element, and some make one of it by its style.
const LINE = 'div, p, li'

function isStacked(element: Element): boolean {
  if (/^(?:block|flex|grid|table)/.test(styleOf(element).get('display') ?? '')) return true
  const around = element.parentElement && styleOf(element.parentElement)
  return around?.get('display') === 'grid' && !around.has('grid-template-columns')
}
