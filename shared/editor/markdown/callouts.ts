// A callout is a quote in Markdown, which begins with its sign.
export const CALLOUT_ICONS: Readonly<Record<string, string>> = {
  info: 'ℹ',
  warning: '⚠',
  tip: '💡',
  quote: '❝',
}

// Other programs begin it with a name.
const NAMED: Readonly<Record<string, string>> = {
  ...{ warning: 'warning', caution: 'warning', danger: 'warning', failure: 'warning' },
  ...{ tip: 'tip', important: 'tip', success: 'tip', quote: 'quote', cite: 'quote' },
}

const BEGINNING = /^<p>(?:<strong>(ℹ|⚠|💡|❝)<\/strong>|\[!([\w-]+)\][+-]?)(?: |<br>)*/u
const OTHER_BLOCKS = /<(?:h[1-3]|hr|[uo]l|blockquote|div|figure|table)\b/

// Of what stands in a quote. Null: it is a mere quote, or holds what no callout can.
export function calloutHtml(quote: string): string | null {
  const [beginning, icon, name = ''] = BEGINNING.exec(quote) ?? []
  if (!beginning || OTHER_BLOCKS.test(quote)) return null
  const kind = icon
    ? Object.keys(CALLOUT_ICONS).find(each => CALLOUT_ICONS[each] === icon)
    : (NAMED[name.toLowerCase()] ?? 'info')
  const content = `<p>${quote.slice(beginning.length)}`
  return `<div class="note-callout" data-kind="${kind}"><div class="note-callout-body">${content}</div></div>`
}
