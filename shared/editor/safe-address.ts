// Which addresses outside text may bring into a page.

// A link may lead anywhere but to a script, which would run as a part of the program.
export function isAllowedHref(href: string): boolean {
  return !isScriptAddress(href) && !SCRIPTABLE_DATA.test(schemeForm(href))
}

export function isScriptAddress(address: string): boolean {
  return /^(?:javascript|vbscript):/.test(schemeForm(address))
}

// Every kind of HTML and XML, pictures in SVG among them, runs scripts once it is opened.
const SCRIPTABLE_DATA = /^data:[^,;]*(?:html|xml)/

export function isAllowedSrc(src: string): boolean {
  return /^\s*(?:https?:\/\/|data:image\/|zelkora-attachment:\/\/)/i.test(src)
}

// As browsers read the beginning of an address: blanks and control characters around
// it do not count, nor do tabs and line breaks anywhere, however many. Behind the first comma
// stands the content of pictures, which is long.
function schemeForm(address: string): string {
  const [beginning = ''] = address.split(',', 1)
  return beginning
    .replace(/^[\u0000- ]+/, '')
    .replace(/[\t\n\r]/g, '')
    .toLowerCase()
}
