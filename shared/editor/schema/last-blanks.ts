import type { TagParseRule } from 'prosemirror-model'
import { KEPT_STYLE } from '../../text/kept-blanks'

// The parser takes blanks off the end of a line, kept ones too. So a line that ends with these is
// read by a rule that leaves all of its blanks alone.
export function keepingLastBlanks(rules: readonly TagParseRule[]): TagParseRule[] {
  return rules.flatMap(rule => [
    {
      ...rule,
      preserveWhitespace: true,
      getAttrs: element =>
        endsWithKeptBlanks(element) && (rule.getAttrs ? rule.getAttrs(element) : null),
    },
    rule,
  ])
}

function endsWithKeptBlanks(line: Element): boolean {
  let last = line.lastElementChild
  while (last && !last.nextSibling) {
    if (last.getAttribute('style') === KEPT_STYLE) return !last.textContent?.trim()
    last = last.lastElementChild
  }
  return false
}
