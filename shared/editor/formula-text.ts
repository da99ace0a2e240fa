// Formulas of web pages in one line, as one would type them: "(a+b)/2".

export function settleFormulas(root: Element): void {
  if (!root.querySelector('math')) return
  // Its source, where it comes along, and beside it the same once or twice as it is drawn.
  for (const source of root.querySelectorAll('annotation[encoding="application/x-tex"]')) {
    const formula = source.closest('.katex') ?? source.closest('math')
    formula?.replaceWith(source.textContent?.trim() ?? '')
  }
  for (const formula of root.querySelectorAll('math')) {
    const drawn = formula.closest('span.MathJax, mjx-container') ?? formula
    drawn.replaceWith(textOf(formula))
  }
}

const POWERS: Readonly<Record<string, string>> = { 1: '¹', 2: '²', 3: '³', n: 'ⁿ' }

function textOf(element: Element): string {
  const parts = [...element.children].map(textOf)
  const [first = '', second = '', third = ''] = parts
  const below = (text: string) => text && `_${inBrackets(text)}`
  const above = (text: string) => text && (POWERS[text] ?? `^${inBrackets(text)}`)
  switch (element.localName) {
    case 'mfrac':
      return `${inBrackets(first)}/${inBrackets(second)}`
    case 'msup':
      return first + above(second)
    case 'mover':
      // A line or an arrow over a letter is a part of it.
      return first + (ACCENTS[second] ?? above(second))
    case 'msub':
      return first + below(second)
    case 'msubsup':
      return first + below(second) + above(third)
    // What a sum is of stands behind it.
    case 'munder':
    case 'munderover':
      return `${first}${below(second)}${above(third)} `
    case 'msqrt':
      return `√${inBrackets(parts.join(''))}`
    case 'mroot':
      return `${above(second)}√${inBrackets(first)}`
    case 'mtr':
      return parts.join(' ')
    case 'mtable':
      return parts.join('; ')
    // Words between signs have their blanks.
    case 'mtext':
      return element.textContent ?? ''
    case 'annotation':
    case 'annotation-xml':
      return ''
    default:
      return parts.length > 0 ? parts.join('') : (element.textContent ?? '').trim()
  }
}

const ACCENTS: Readonly<Record<string, string>> = {
  ...{ '¯': '\u0304', '‾': '\u0304', _: '\u0304', '^': '\u0302', '~': '\u0303' },
  ...{ '→': '\u20d7', '˙': '\u0307', '¨': '\u0308' },
}

function inBrackets(text: string): string {
  return /^[\p{L}\p{N}\p{M}]*$/u.test(text) ? text : `(${text})`
}
