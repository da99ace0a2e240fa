// Previewed markup leads nowhere. The policy already refuses what lies elsewhere, but a
// browser may look up the address and connect before it asks the policy: enough to tell
// others that the page was read.

const TARGETS: ReadonlyMap<string, readonly string[]> = new Map([
  ['a', ['href', 'xlink:href']],
  ['area', ['href']],
  ['link', ['href']],
  // Redirects the frame.
  ['meta', ['http-equiv']],
  ['iframe', ['src']],
  ['frame', ['src']],
  ['embed', ['src']],
  ['object', ['data']],
  // An animation would give a link its address later.
  ['animate', ['attributename']],
  ['set', ['attributename']],
])

const TAG_START = new RegExp(`<(${[...TARGETS.keys()].join('|')})\\b`, 'gi')

// Read as browsers do: after a quoted value the next attribute may follow without a gap,
// and a quote inside an unquoted value is a character like any other.
const ATTRIBUTE =
  /([\t\n\f\r /]*)(=?[^\t\n\f\r />=]*)(?:[\t\n\f\r ]*=[\t\n\f\r ]*(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|[^\t\n\f\r >"'][^\t\n\f\r >]*)?)?/y

// Takes the targets out of the text and leaves all else as it is written.
export function neutralizeMarkup(html: string): string {
  let kept = ''
  let at = 0
  TAG_START.lastIndex = 0
  for (let tag = TAG_START.exec(html); tag; tag = TAG_START.exec(html)) {
    const targets = TARGETS.get(tag[1]?.toLowerCase() ?? '')
    kept += html.slice(at, TAG_START.lastIndex)
    at = TAG_START.lastIndex
    for (;;) {
      ATTRIBUTE.lastIndex = at
      const [attribute = '', gap = '', name = ''] = ATTRIBUTE.exec(html) ?? []
      if (attribute === '') break
      kept += targets?.includes(name.toLowerCase()) ? gap.slice(0, -1) : attribute
      at += attribute.length
    }
    TAG_START.lastIndex = at
  }
  return kept + html.slice(at)
}

// For markup from anywhere. Comments, scripts and the like can hide a tag from a reading of
// the text alone, so a parser has the last word; only what fooled the text is written anew.
export function withoutTargets(html: string): string {
  // Whether scripts are on decides how browsers read what this element holds.
  let text = neutralizeMarkup(html.replace(/<(\/?)noscript\b/gi, '<$1x-noscript'))
  for (let round = 0; round < 5; round++) {
    const { head, body } = new DOMParser().parseFromString(text, 'text/html')
    if (!removeTargets(head) && !removeTargets(body)) return text
    text = head.innerHTML + body.innerHTML
  }
  // The address was made to read differently each time.
  return ''
}

// Answers whether there were any.
function removeTargets(root: ParentNode): boolean {
  let hasRemoved = false
  for (const element of root.querySelectorAll([...TARGETS.keys(), 'template'].join(','))) {
    // A template may open up as a part of the page.
    if (element instanceof HTMLTemplateElement && removeTargets(element.content)) hasRemoved = true
    const targets = TARGETS.get(element.localName) ?? []
    for (const { name } of [...element.attributes]) {
      if (!targets.includes(name.toLowerCase())) continue
      element.removeAttribute(name)
      hasRemoved = true
    }
  }
  return hasRemoved
}
