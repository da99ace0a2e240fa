// Whether a link may stand in a page. The address is read as a browser reads its
// beginning: it ignores blanks, tabs and line breaks that hide the scheme.
export function isAllowedHref(href: string): boolean {
  const start = href
    .slice(0, 2048)
    .replace(/^[\u0000-\u0020]+/, '')
    .replace(/[\t\n\r]/g, '')
    .toLowerCase()
  return !/^(?:javascript|vbscript):/.test(start) && !start.startsWith('data:text/html')
}
