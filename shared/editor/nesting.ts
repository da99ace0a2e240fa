// Markup that nests without end (thousands of tags, none of them closed) overflows the
// stack of whatever reads it, and is slow long before. It is settled in the text, before
// there is a tree.

// Far more than people write, and less than where browsers stop nesting (512 levels).
const MAX_DEPTH = 300

export function nestsTooDeeply(html: string): boolean {
  const open: string[] = []
  for (const { name, isEnd } of tagsOf(html)) {
    if (FLAT_TAG.test(name)) continue
    const tag = name.toLowerCase()
    if (isEnd) {
      // With an element ends what was left open in it, as the lines of a drawing are.
      const start = open.lastIndexOf(tag)
      if (start >= 0) open.length = start
    } else if (open.push(tag) > MAX_DEPTH) return true
  }
  return false
}

// Nobody wrote such a page by hand. What remains is its text, line by line.
export function withoutNesting(html: string): string {
  let flat = ''
  let from = 0
  for (const { name, start, end } of tagsOf(html)) {
    if (LINE_TAG.test(name)) continue
    flat += `${html.slice(from, start)} `
    from = end
  }
  return flat + html.slice(from)
}

// Elements that have no end tag, or that the next one ends.
const FLAT_TAG =
  /^(?:a|area|base|body|br|col|dd|dt|embed|head|hr|html|img|input|li|link|meta|option|p|source|tbody|td|tfoot|th|thead|tr|track|wbr)$/i
const LINE_TAG = /^(?:br|h[1-3]|hr|img|li|p)$/i

interface Tag {
  name: string
  isEnd: boolean
  start: number
  end: number
}

// Comments and elements whose content is plain text are passed over: "a<b" in a script
// is no tag.
function* tagsOf(html: string): Generator<Tag> {
  const next =
    /<!--[\s\S]*?(?:-->|$)|<(script|style|textarea|title|iframe|noembed|noframes|xmp)\b[\s\S]*?(?:<\/\1|$)|<(\/?)([a-z][^\s/>]*)/gi
  for (let found = next.exec(html); found; found = next.exec(html)) {
    const [, , slash, name] = found
    if (!name) continue
    const end = tagEnd(html, next.lastIndex)
    yield { name, isEnd: slash === '/', start: found.index, end }
    next.lastIndex = end
  }
}

// A ">" in a quoted value does not end the tag.
function tagEnd(html: string, from: number): number {
  const next = /[^\s=/>]\s*=\s*(["'])|>/g
  next.lastIndex = from
  for (let found = next.exec(html); found; found = next.exec(html)) {
    const [, quote] = found
    if (!quote) return next.lastIndex
    const close = html.indexOf(quote, next.lastIndex)
    if (close < 0) break
    next.lastIndex = close + 1
  }
  return html.length
}
