import { partWords } from './boxes'
import { SHOW_TEXT } from './lines'

const NO_TEXT = /^(?:button|checkbox|color|file|hidden|image|password|radio|range|reset|submit)$/
const AMOUNT = /^\d[\d.,/ ]*$/

// What stands in the fields of a form belongs to the text around them: a number of servings, an
// amount. Browsers copy what stood there at first. What was chosen since is told by the plain text,
// in a line of its own behind the words before the field.
export function settleFields(root: Element, plainText = ''): void {
  const fields = root.querySelectorAll<HTMLInputElement | HTMLSelectElement>('input, select')
  if (fields.length === 0) return
  let lines = ['', ...plainText.split('\n').flatMap(line => line.trim() || [])]
  for (const field of fields) {
    if (NO_TEXT.test(field.type)) continue
    const options = 'options' in field ? [...field.options] : null
    const chosen = options?.filter(({ selected }) => selected).map(({ text }) => text)
    const value = chosen?.join(', ') ?? field.value
    const canBe = (line: string) =>
      options?.some(({ text }) => text === line) ?? (AMOUNT.test(value) && AMOUNT.test(line))
    const words = wordsBefore(root, field)
    const at = lines.findIndex((line, index) => lines[index - 1]?.endsWith(words) && canBe(line))
    const text = root.ownerDocument.createTextNode(lines[at] ?? value)
    field.replaceWith(text)
    partWords(text, 'previousSibling')
    partWords(text, 'nextSibling')
    if (at > 0) lines = lines.slice(at)
  }
}

function wordsBefore(root: Element, field: Element): string {
  const texts = root.ownerDocument.createTreeWalker(root, SHOW_TEXT)
  texts.currentNode = field
  let words = ''
  while (!words && texts.previousNode()) words = texts.currentNode.nodeValue?.trim() ?? ''
  return words.replace(/\s+/g, ' ')
}
