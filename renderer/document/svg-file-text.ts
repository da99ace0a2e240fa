// As the text of a file, which is XML: that knows no names such as "&nbsp;", and no text may hold
// the signs that come along with some programs' line breaks.
export function svgFileText(svg: SVGSVGElement): string {
  return new XMLSerializer().serializeToString(svg).replace(NOT_IN_XML, ' ')
}

const NOT_IN_XML = /[^\t\n\r\u{20}-\u{d7ff}\u{e000}-\u{fffd}\u{10000}-\u{10ffff}]/gu
