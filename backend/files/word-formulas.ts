const PARTS = /<[mw]:t(?:\s[^>]*)?>([^<]*)|<(\/?)m:(?!t[\s/>])(\w+)((?:\s[^>]*?)?)(\/?)>/g

interface Element {
  name: string
  parts: { name?: string; text: string }[]
  signs: Record<string, string>
}

// A formula of Word in one line, as one would type it: "(a+b)/2".
export function formulaText(xml: string): string {
  const whole: Element = { name: '', parts: [], signs: {} }
  const open = [whole]
  for (const [, text, slash, name, attributes = '', isEmpty] of xml.matchAll(PARTS)) {
    if (text !== undefined) open.at(-1)?.parts.push({ text })
    if (name && !slash) {
      // Some signs stand in attributes, in an element of what they belong to.
      const sign = /\sm:val="([^"]*)"/.exec(attributes)?.[1]
      const owner = open.at(-2)
      if (owner && sign !== undefined) owner.signs[name] = sign
      open.push({ name, parts: [], signs: {} })
    }
    const element = (slash || isEmpty) && open.length > 1 ? open.pop() : null
    if (element) {
      open.at(-1)?.parts.push({ name: element.name, text: textOf(element) })
    }
  }
  return textOf(whole)
}

const POWERS: Readonly<Record<string, string>> = { 2: '²', 3: '³', n: 'ⁿ' }

function textOf({ name, parts, signs }: Element): string {
  const textsOf = (part: string) => parts.filter(each => each.name === part).map(({ text }) => text)
  const [content = '', sub = '', sup = '', limit = ''] = ['e', 'sub', 'sup', 'lim'].map(part =>
    textsOf(part).join(''),
  )
  const below = sub && `_${inBrackets(sub)}`
  const above = sup && `^${inBrackets(sup)}`
  switch (name) {
    case 'f':
      return [...textsOf('num'), ...textsOf('den')].map(inBrackets).join('/')
    case 'sSup':
    case 'sSub':
    case 'sSubSup':
      return content + below + above
    case 'nary':
      return `${signs.chr ?? '∫'}${below}${above} ${content}`
    case 'd': {
      const { begChr = '(', sepChr = '|', endChr = ')' } = signs
      return begChr + textsOf('e').join(sepChr) + endChr
    }
    case 'rad': {
      const [degree] = textsOf('deg')
      const power = degree && (POWERS[degree] ?? `^${inBrackets(degree)}`)
      return `${power ?? ''}√${inBrackets(content)}`
    }
    case 'acc':
      return content + (signs.chr ?? '\u0302')
    case 'bar':
      return content + (signs.pos === 'top' ? '\u0305' : '\u0332')
    case 'limLow':
      return `${content}_${inBrackets(limit)}`
    case 'limUpp':
      return `${content}^${inBrackets(limit)}`
    case 'func':
      return textsOf('fName') + (content.startsWith('(') ? '' : ' ') + content
    case 'mr':
      return textsOf('e').join(' ')
    case 'm':
      return textsOf('mr').join('; ')
    case 'eqArr':
      return textsOf('e').join('; ')
    default:
      return parts.map(({ text }) => text).join('')
  }
}

function inBrackets(text: string): string {
  return /^[\p{L}\p{N}\p{M}]*$/u.test(text) ? text : `(${text})`
}
