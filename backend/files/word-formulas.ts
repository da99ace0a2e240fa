/*
 * Turns the XML of a formula into text in one pass. Tags open and close elements on a stack. An
 * element that closes becomes text and joins the parts of the one around it, so inner parts are
 * finished before the outer ones arrange them.
 */
import { fraction, root, withScripts } from '../../shared/text/formula'

/**
 * Text tags are barred from the second branch, so they never go on the stack.
 */
const PARTS = /<[mw]:t(?:\s[^>]*)?>([^<]*)|<(\/?)m:(?!t[\s/>])(\w+)((?:\s[^>]*?)?)(\/?)>/g

interface Element {
  name: string
  parts: { name?: string; text: string }[]
  signs: Record<string, string>
}

// A formula of Word as text.
export function formulaText(xml: string): string {
  const whole: Element = { name: '', parts: [], signs: {} }
  const open = [whole]
  for (const [, text, slash, name, attributes = '', isEmpty] of xml.matchAll(PARTS)) {
    if (text !== undefined) open.at(-1)?.parts.push({ text })
    if (name && !slash) {
      // Some signs stand in attributes, in an element of what they belong to.
      const sign = /\sm:val="([^"]*)"/.exec(attributes)?.[1]
      // With nary and naryPr open, the val of chr goes to nary, where textOf looks for it.
      const owner = open.at(-2)
      if (owner && sign !== undefined) owner.signs[name] = sign
      open.push({ name, parts: [], signs: {} })
    }
    // The outermost element is never popped, as the result is read from it.
    const element = (slash || isEmpty) && open.length > 1 ? open.pop() : null
    if (element) {
      open.at(-1)?.parts.push({ name: element.name, text: textOf(element) })
    }
  }
  return textOf(whole)
}

function textOf({ name, parts, signs }: Element): string {
  const textsOf = (part: string) => parts.filter(each => each.name === part).map(({ text }) => text)
  const [content = '', sub = '', sup = '', limit = ''] = ['e', 'sub', 'sup', 'lim'].map(part =>
    textsOf(part).join(''),
  )
  switch (name) {
    case 'f':
      return fraction(textsOf('num').join(''), textsOf('den').join(''))
    case 'sSup':
    case 'sSub':
    case 'sSubSup':
      return withScripts(content, sub, sup)
    case 'nary':
      return `${withScripts(signs.chr ?? '∫', sub, sup)} ${content}`
    case 'd': {
      // Defaults replace only a missing sign. An empty one stays empty, as for a bracket on one
      // side alone.
      const { begChr = '(', sepChr = '|', endChr = ')' } = signs
      return begChr + textsOf('e').join(sepChr) + endChr
    }
    case 'rad':
      return root(content, textsOf('deg').join(''))
    case 'acc':
      return content + (signs.chr ?? '\u0302')
    case 'bar':
      return content + (signs.pos === 'top' ? '\u0304' : '\u0332')
    case 'limLow':
      return withScripts(content, limit, '')
    case 'limUpp':
      return withScripts(content, '', limit)
    case 'func':
      return textsOf('fName') + (content.startsWith('(') ? '' : ' ') + content
    case 'mr':
      return textsOf('e').join(' ')
    case 'm':
      return textsOf('mr').join('; ')
    case 'eqArr':
      return textsOf('e').join('; ')
    default:
      // Elements without a case, such as num and e, keep all their text in order.
      return parts.map(({ text }) => text).join('')
  }
}
