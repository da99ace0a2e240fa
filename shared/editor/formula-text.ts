import { fraction, root, withScripts } from '../text/formula'

// Formulas of web pages as text.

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

function textOf(element: Element): string {
  const parts = [...element.children].map(textOf)
  const [first = '', second = '', third = ''] = parts
  switch (element.localName) {
    case 'mfrac':
      return fraction(first, second)
    case 'msup':
      return withScripts(first, '', second)
    case 'mover':
      // A line or an arrow over a letter is a part of it.
      return ACCENTS[second] ? first + ACCENTS[second] : withScripts(first, '', second)
    case 'msub':
    case 'msubsup':
      return withScripts(first, second, third) + (SUMS.test(first) ? ' ' : '')
    // What a sum is of stands behind it.
    case 'munder':
    case 'munderover':
      return `${withScripts(first, second, third)} `
    case 'msqrt':
      return root(parts.join(''))
    case 'mroot':
      return root(first, second)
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

const SUMS = /^[∏-∑∫-∳]$/
