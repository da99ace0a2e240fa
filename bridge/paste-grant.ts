// The web addresses of the pictures in pasted HTML, each once. Pages keep the
// real address of a picture that loads late in `data-src`, so both count.
export function extractPasteImageUrls(html: string): string[] {
  const urls = new Set<string>()
  for (const [tag] of html.matchAll(imageTag)) {
    for (const [, doubleQuoted, singleQuoted] of tag.matchAll(quotedSrc)) {
      const url = unescapeAttr(doubleQuoted ?? singleQuoted ?? '')
      if (/^https?:\/\//i.test(url)) urls.add(url)
    }
  }
  return [...urls]
}

// A ">" inside a quoted value does not end the tag.
const imageTag = /<img\b(?:[^>"']+|"[^"]*"|'[^']*')*/gi
const quotedSrc = /\bsrc\s*=\s*(?:"([^"]*)"|'([^']*)')/gi

const namedReferences: Record<string, string> = { amp: '&', quot: '"', apos: "'", lt: '<', gt: '>' }

function unescapeAttr(text: string): string {
  return text.replace(
    /&(?:#x([0-9a-f]{1,6})|#(\d{1,7})|(amp|quot|apos|lt|gt));/gi,
    (all, ...match) => {
      const [hex, decimal, name] = match as (string | undefined)[]
      if (name) return namedReferences[name.toLowerCase()] ?? all
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
      return code <= 0x10ffff ? String.fromCodePoint(code) : all
    },
  )
}
