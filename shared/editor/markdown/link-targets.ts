// What links, pictures and wikilinks of Markdown lead to.

const ALLOWED_SCHEMES = new Set(['http:', 'https:', 'mailto:', 'tel:'])

export function isSafeBodyLinkHref(href: string): boolean {
  // A browser passes over blanks and control characters that hide a scheme.
  const target = href
    .replace(/[\u0000-\u0020\u007f-\u00a0\u200b-\u200f\u2028-\u202f\ufeff]/g, '')
    .toLowerCase()
  if (target === '' || target === '#' || /^[\\/]{2}/.test(target)) return false
  const scheme = /^[a-z][a-z0-9+.-]*:/.exec(target)?.[0]
  return scheme === undefined || ALLOWED_SCHEMES.has(scheme)
}

const IMAGE_EXTENSIONS = new Set(['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg', 'bmp', 'avif'])

export function isImageFileName(name: string): boolean {
  const dot = name.lastIndexOf('.')
  return dot >= 0 && IMAGE_EXTENSIONS.has(name.slice(dot + 1).toLowerCase())
}

// Behind "#" stands the place in the page, but the sign can also belong to its name: "C# заметки". The
// usual one comes last.
export function wikilinkTargets(inner: string): string[] {
  const [name = ''] = inner.split('|')
  const [start = ''] = name.split('#')
  const ends = name === start ? [] : [name.length, name.lastIndexOf('#')]
  return [...ends.map(end => name.slice(0, end)), start].map(target => target.trim())
}

export function wikilinkAlias(inner: string): string {
  return (inner.includes('|') ? (inner.split('|')[1] ?? '') : inner).trim()
}

// The path of a link that leads to another Markdown document.
export function documentPath(href: string): string | null {
  const path = relativePath(href)
  return path !== null && /\.(?:md|markdown)$/i.test(path) ? path : null
}

// The path of a link that leads to a file beside the text.
export function relativePath(href: string): string | null {
  if (href === '' || href.startsWith('#') || /^[a-z][\w+.-]*:/i.test(href)) return null
  return decodePercent(href.split('#')[0]?.split('?')[0] ?? '')
}

// Some programs write pictures into the text itself.
export function isInnerFile(address: string): boolean {
  return /^data:/i.test(address)
}

export function decodePercent(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
