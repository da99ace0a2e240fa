const STYLE = /<style[\s>][\s\S]*?<\/style>/gi
const CELL_RULE = /(?<=^|[}/>]|<!--)\s*(?:table|tr|td|col|br)\s*\{[^}]*\}/g

// The editor writes the rules of style sheets into the elements they are for.
export function settleStyleSheets(html: string): string {
  if (!/<style/i.test(html)) return html
  // Browsers drop what they don't know from a style that is written anew, and Word's lists
  // are known by nothing else. The sheets say how its paper looks.
  const bare = html.replace(STYLE, '')
  if (/mso-list/i.test(bare)) return bare
  // What spreadsheets say of every cell is the look of theirs, and long to write.
  return html.replace(STYLE, sheet => sheet.replace(CELL_RULE, ''))
}
