// Browsers join blanks, and leave them out at both ends of a line. Where a page shows tabs or more
// blanks, its HTML has an element around them that keeps them, as other programs know it.

export const KEPT_STYLE = 'white-space: pre-wrap'
export const KEPT_BLANKS = `<span style="${KEPT_STYLE}">`

// Of a line, or of a run in it. The runs beside it tell whether a blank stands between words. Null: a break,
// before which a blank stays; none: the line ends.
export function withKeptBlanks(
  html: string,
  previous?: string | null,
  next?: string | null,
): string {
  if (!MAY_BE_LOST.test(html)) return html
  const before = previous?.at(-1) ?? ''
  const after = next === null ? '|' : (next?.[0] ?? '')
  return html.replace(/[ \t\f]+/g, (blanks, start: number) => {
    const around = (html[start - 1] ?? before) + (html[start + blanks.length] ?? after)
    const isBetweenWords = /^[^ \t\f]{2}$/.test(around)
    return blanks === ' ' && isBetweenWords ? ' ' : `${KEPT_BLANKS}${blanks}</span>`
  })
}

// The blank typed last in a line isn't seen, nor is it stored: pages would change with each word.
export function withoutLastBlank<Run extends { text: string | null }>(runs: Run[]): Run[] {
  const last = runs.at(-1)
  if (!last?.text?.endsWith(' ')) return runs
  const before = last.text.at(-2) ?? runs.at(-2)?.text?.at(-1)
  if (before && /[ \t\f]/.test(before)) return runs
  const text = last.text.slice(0, -1)
  return [...runs.slice(0, -1), ...(text ? [{ ...last, text }] : [])]
}

const MAY_BE_LOST = /^ | $| {2}|[\t\f]/

// Of a text in which blanks are neither joined nor left out.
export function withAllBlanks(html: string): string {
  return html.replace(/ *\t[ \t]*| {2,}/g, blanks => `${KEPT_BLANKS}${blanks}</span>`)
}

export function withoutLastBlanks(html: string): string {
  const start = html.endsWith('</span>') ? html.lastIndexOf('<') : -1
  return start < 0 || html.lastIndexOf(KEPT_BLANKS, start) < 0 ? html : html.replace(LAST, '')
}

const LAST = new RegExp(` *${KEPT_BLANKS}[ \\t]*</span>$`)
