// Style values that come from a page's own text or from outside. A value is kept only
// when the whole of it is a colour or a size: written back into a `style` attribute it
// must not bring declarations of its own.

const COLOR =
  /^(?:#[0-9a-f]{3,8}|[a-z]+|(?:rgba?|hsla?|hwb|lab|lch|oklab|oklch|color)\([\w\s.,%/+-]*\))$/i
const SIZE =
  /^(?:\d*\.?\d+(?:px|pt|pc|em|rem|ex|ch|vw|vh|cm|mm|in|%)|xx-small|x-small|small|medium|large|x-large|xx-large|xxx-large|smaller|larger)$/i

// These say something about the surroundings, not a colour of the text's own.
const NO_COLOR = new Set([
  'inherit',
  'initial',
  'unset',
  'revert',
  'currentcolor',
  'transparent',
  'none',
])

export function cssColor(text: string | null | undefined): string | null {
  const value = text?.trim() ?? ''
  return COLOR.test(value) && !NO_COLOR.has(value.toLowerCase()) ? value : null
}

// Office programs write the short form.
export function cssBackground(style: ReadonlyMap<string, string>): string | null {
  return cssColor(style.get('background-color')) ?? cssColor(style.get('background'))
}

export function cssSize(text: string | null | undefined): string | null {
  const value = text?.trim() ?? ''
  return SIZE.test(value) ? value : null
}

// The declarations as they are written. The element's own `style` object would give
// "#ff0000" back as "rgb(255, 0, 0)", and the page would change without an edit.
export function styleOf(element: Element): ReadonlyMap<string, string> {
  const text = element.getAttribute('style') ?? ''
  if (text !== lastText) {
    lastText = text
    lastStyle = parseStyle(text)
  }
  return lastStyle
}

// Several rules ask one element after another.
let lastText = ''
let lastStyle: ReadonlyMap<string, string> = new Map()

function parseStyle(text: string): ReadonlyMap<string, string> {
  const style = new Map<string, string>()
  // A semicolon inside quotes or brackets belongs to the value.
  for (const [declaration] of text.matchAll(/(?:[^;"'(]+|"[^"]*"?|'[^']*'?|\([^)]*\)?)+/g)) {
    const colon = declaration.indexOf(':')
    if (colon < 0) continue
    const value = declaration.slice(colon + 1).replace(/\s*!important\s*$/i, '')
    style.set(declaration.slice(0, colon).trim().toLowerCase(), value.trim())
  }
  return style
}
