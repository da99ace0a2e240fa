import { hasSignificantContent, parseHtmlPayload } from '../../../shared/editor/html-payload'

// Copied cells stand in a table that the library leaves again when they come back: it enters whatever is
// first. Out of a mail that can be other words, and all behind them would be lost.
export function withWordsBeside(html: string): string {
  if (!CELLS.test(html)) return html
  const { body } = parseHtmlPayload(html, new DOMParser())
  body.querySelector('[data-pm-slice]')?.remove()
  return hasSignificantContent(body) ? html.replace(SLICE, '') : html
}

const CELLS = / data-pm-slice="\d+ \d+ -\d/
const SLICE = / data-pm-slice="[^"]*"/g
