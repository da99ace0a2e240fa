// The picture of a diagram, which a reader may also open by itself.

// Movement could give a link an address after all.
const REMOVED_TAGS = new Set(
  'script iframe object embed base meta link audio video set animate animatemotion animatetransform'.split(
    ' ',
  ),
)
const URL_ATTRS = new Set('srcset poster action formaction background ping data'.split(' '))

// Null: it is no picture.
export function sanitizeDiagramSvg(svg: string): string | null {
  const parsed = new DOMParser().parseFromString(svg, 'image/svg+xml')
  const root = parsed.documentElement
  if (parsed.querySelector('parsererror') || root.localName !== 'svg') return null
  // Names can have a prefix, which no selector sees.
  for (const element of [...root.querySelectorAll('*')]) {
    if (REMOVED_TAGS.has(element.localName.toLowerCase())) element.remove()
  }
  for (const element of [root, ...root.querySelectorAll('*')]) stripElement(element)
  return new XMLSerializer().serializeToString(root)
}

function stripElement(element: Element): void {
  for (const { name, value } of [...element.attributes]) {
    const key = name.toLowerCase()
    if (key === 'href' || key.endsWith(':href')) {
      if (!isAllowedRef(value)) element.removeAttribute(name)
    } else if (key === 'src') {
      if (!/^\s*data:/i.test(value)) element.removeAttribute(name)
    } else if (key.startsWith('on') || URL_ATTRS.has(key)) element.removeAttribute(name)
    else if (/url\s*\(/i.test(value)) element.setAttribute(name, neutralizeCssUrls(value))
  }
  if (element.localName.toLowerCase() === 'style') {
    element.textContent = neutralizeCssUrls(element.textContent)
  }
}

function isAllowedRef(value: string): boolean {
  return /^(?:#|data:)/i.test(value.trim())
}

// Nothing is loaded from outside the picture; its own fonts and colours stay.
function neutralizeCssUrls(css: string): string {
  return css
    .replace(/@import[^;]*(?:;|$)/gi, '')
    .replace(/url\s*\(([^)]*)\)?/gi, (reference, target: string) =>
      /^\s*["']?\s*(?:data:|#)/i.test(target) ? reference : 'none',
    )
}

// In the place of a picture that could not be drawn.
export function fallbackDiagramSvg(title: string, note: string): string {
  const safe = (text: string) => text.replace(/[<>&'"]/g, ' ')
  return `<svg xmlns="http://www.w3.org/2000/svg" width="480" height="72" viewBox="0 0 480 72">
<rect x="1" y="1" width="478" height="70" rx="8" fill="#f8f7f5" stroke="#d8d4ce"/>
<g font-family="system-ui, sans-serif">
<text x="16" y="32" font-size="14" fill="#20282c">${safe(title)}</text>
<text x="16" y="54" font-size="12" fill="#6b7376">${safe(note)}</text>
</g>
</svg>
`
}
