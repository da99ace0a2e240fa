import { escapeText } from '../html-text'

// A callout is a quote in Markdown, which begins with its name, as most programs know it.
export const CALLOUT_NAMES: Readonly<Record<string, string>> = {
  info: 'note',
  warning: 'warning',
  tip: 'tip',
  quote: 'quote',
}

// In a cell it begins with a sign, and so it did everywhere once.
export const CALLOUT_ICONS: Readonly<Record<string, string>> = {
  info: 'ℹ',
  warning: '⚠',
  tip: '💡',
  quote: '❝',
}

const KINDS: Readonly<Record<string, string>> = {
  ...{ warning: 'warning', caution: 'warning', danger: 'warning', failure: 'warning' },
  ...{ tip: 'tip', important: 'tip', success: 'tip', quote: 'quote', cite: 'quote' },
}

const BEGINNING = /^<p>(?:<strong>(ℹ|⚠|💡|❝)<\/strong>|\[!([\w-]+)\][+-]?)(?:\s|<br>)*/u
const OTHER_BLOCKS = /<(?:h[1-3]|hr|[uo]l|blockquote|div|figure|table)\b/

// Of what stands in a quote. Null: it is a mere quote. A callout holds lines of text: what follows
// them stays a quote, below it.
export function calloutHtml(quote: string): string | null {
  const [beginning, icon, name = ''] = BEGINNING.exec(quote) ?? []
  const end = quote.search(OTHER_BLOCKS)
  if (!beginning || (icon && end >= 0)) return null
  const kind = icon
    ? Object.keys(CALLOUT_ICONS).find(each => CALLOUT_ICONS[each] === icon)
    : (KINDS[name.toLowerCase()] ?? 'info')
  const [lines, rest] = end < 0 ? [quote, ''] : [quote.slice(0, end), quote.slice(end)]
  // A title beside the name is a line of its own.
  const hasTitle = name && !/(?:\n|<br>)$/.test(beginning)
  const content = lines.slice(beginning.length)
  const text = hasTitle ? content.replace('\n', '<br>') : content
  const title = rest && text === '</p>' ? escapeText(titleOf(name)) : ''
  return (
    `<div class="note-callout" data-kind="${kind}"><div class="note-callout-icon"></div>` +
    `<div class="note-callout-body"><p>${title}${text}</div></div>` +
    (rest && `<blockquote>${rest}</blockquote>`)
  )
}

// As other programs show it.
function titleOf(name: string): string {
  return name.charAt(0).toUpperCase() + name.slice(1).toLowerCase()
}
