import { elementsOf, settingOf } from './word-numbers'

// The library knows only what letters say of themselves. Most documents have bold and slanted ones
// from the style of their paragraph, and some strike out by a style what no longer holds.

const RAISED = ['superscript', 'subscript'].map(place => `<w:vertAlign w:val="${place}"/>`)
const LOOKS = ['<w:b/>', '<w:i/>', '<w:strike/>', ...RAISED]

const PARTS =
  /<w:p(?: [^>]*)?(?<!\/)>|<\/w:p>|<w:pStyle w:val="([^"]*)"|(<w:r(?: [^>]*)?>)(?:<w:rPr>((?:(?!<\/w:rPr>)[\s\S])*)<\/w:rPr>)?/g

export function withStyledLetters(xml: string, styles: string): string {
  const document = withOneStrike(xml)
  const looks = looksOf(withOneStrike(styles))
  if ([...looks.values()].every(look => look === '')) return document
  // Text boxes have paragraphs within one.
  const around: string[] = []
  let look = ''
  return document.replace(PARTS, (part, style?: string, run?: string, own = '') => {
    if (part === '</w:p>') look = around.pop() ?? ''
    else if (style !== undefined) look = looks.get(style) ?? ''
    else if (run) {
      const given = looks.get(settingOf(own, 'rStyle') ?? '') ?? ''
      const added = LOOKS.filter(
        letters => (look + given).includes(letters) && !hasOwn(own, letters),
      )
      return added.length > 0 ? `${run}<w:rPr>${own}${added.join('')}</w:rPr>` : part
    } else {
      around.push(look)
      look = ''
    }
    return part
  })
}

// The page has no second line.
function withOneStrike(xml: string): string {
  return xml.replaceAll('<w:dstrike', '<w:strike')
}

// Whether the properties say something of these letters, also that they are not so.
function hasOwn(properties: string, letters: string): boolean {
  return new RegExp(`${letters.slice(0, -2)}[ /]`).test(properties)
}

// By the id of a style, with those it is based on.
function looksOf(styles: string): Map<string, string> {
  const known = elementsOf(styles, 'style', 'styleId')
  const lookOf = (id = '', seen = new Set<string>()): string => {
    const style = known.get(id)
    if (!style || seen.has(id)) return ''
    // The page shows headings in its own way.
    if (/^(?:heading|title)/i.test(settingOf(style, 'name') ?? '')) return ''
    const [, own = ''] = /<w:rPr>([\s\S]*?)<\/w:rPr>/.exec(style) ?? []
    const outer = lookOf(settingOf(style, 'basedOn'), seen.add(id))
    return LOOKS.filter(letters => {
      const isOff = new RegExp(`${letters.slice(0, -2)} w:val="(?:0|false)"`).test(own)
      return hasOwn(own, letters) ? !isOff : outer.includes(letters)
    }).join('')
  }
  return new Map([...known.keys()].map(id => [id, lookOf(id)]))
}
