// Programs that copy a style sheet tell a part of the text's looks there alone, and Word some of
// its lists.

const STYLE_TAG = /<style(?=[\s>])/gi

// The editor would write the rules behind the elements' own styles, where they count more than
// these, and drop from both what browsers don't know: Word's lists are known by nothing else.
export function keepStyleSheets(html: string): string {
  return html.replace(STYLE_TAG, '<style type="text/plain"')
}

const COMMENT = /\/\*[\s\S]*?(?:\*\/|$)|<!--|-->/g
// A website's own sheet can hold tens of thousands, and each is looked up in the whole text.
const MAX_RULES = 2000
// What pages have a form for.
const LOOK =
  /(?<=^|;)\s*(?:color|background(?:-color)?|display|font-(?:size|style|weight)|mso-list|text-(?:align|decoration)|vertical-align)\s*:[^;]*/gi
// What spreadsheets say of every cell is the look of theirs, and long to write.
const CELL = /^(?:table|tr|td|col|br)$/

export function settleStyleSheets(root: Element): void {
  const looks = new Map<Element, string>()
  for (const sheet of root.querySelectorAll('style')) {
    for (const { selectors, rule } of rulesOf(sheet.textContent ?? '')) {
      const look = (rule.match(LOOK) ?? []).join(';')
      if (look === '') continue
      for (const selector of selectors.split(',')) {
        for (const element of elementsOf(root, selector.trim())) {
          looks.set(element, `${looks.get(element) ?? ''}${look};`)
        }
      }
    }
  }
  for (const [element, look] of looks) {
    // All headings of that paper are bold or blue: nobody stressed the words of this one.
    const isHeading = /^H[1-6]$/.test(element.nodeName)
    const own = isHeading ? (look.match(/text-align[^;]*;/g) ?? []).join('') : look
    element.setAttribute('style', own + (element.getAttribute('style') ?? ''))
  }
}

// Not those for some screens alone: newsletters hide their pictures and columns on small ones.
function rulesOf(sheet: string): { selectors: string; rule: string }[] {
  const rules = []
  let depth = 0
  for (const part of sheet.replace(COMMENT, '').split('}')) {
    const [selectors = '', rule, ...inner] = part.split('{')
    if (rule !== undefined) depth += 1 + inner.length
    if (rule && depth === 1) rules.push({ selectors: selectors.replace(/^.*;/s, ''), rule })
    depth = Math.max(0, depth - 1)
  }
  return rules.length > MAX_RULES ? [] : rules
}

function elementsOf(root: Element, selector: string): Iterable<Element> {
  if (CELL.test(selector)) return []
  try {
    // Styles with Russian names are classes that begin with a digit.
    return root.querySelectorAll(selector.replace(/\.(\d[\w-]*)/g, '[class~="$1"]'))
  } catch {
    return []
  }
}
