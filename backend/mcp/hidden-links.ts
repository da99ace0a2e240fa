import { endOfTag } from '../../shared/text/html-tags'

// Takes the links out of a text that lead to what its reader may not know of. Anybody can have
// written the text: each way goes over it once.

const HIDDEN = '…'

// `isVisible` gets the id of an item, or its address.
export function withoutHiddenLinks(html: string, isVisible: (ref: string) => boolean): string {
  let shown = ''
  let copied = 0
  let hiddenFrom = -1
  for (let open = html.indexOf('<'); open >= 0; ) {
    const end = endOfTag(html, open)
    if (end < 0) break
    if (html.startsWith('<a ', open)) {
      const ref = itemRefIn(html.slice(open, end))
      hiddenFrom = ref === undefined || isVisible(ref) ? -1 : open
    } else if (html.startsWith('</a', open) && hiddenFrom >= 0) {
      shown += html.slice(copied, hiddenFrom) + HIDDEN
      copied = end
      hiddenFrom = -1
    }
    open = html.indexOf('<', end)
  }
  return shown + html.slice(copied)
}

function itemRefIn(tag: string): string | undefined {
  const id = / data-zelkora-item-id="([^"]*)"/.exec(tag)?.[1]
  return id || / href="(zelkora:[^"]*)"/i.exec(tag)?.[1] || id
}

// An address is made of the title, so it tells that also where it stands alone.
const ADDRESS = /zelkora:[^\s"'<>&()[\]]*[^\s"'<>&()[\].,:;!?…]/gi

export function withoutHiddenAddresses(text: string, isVisible: (ref: string) => boolean): string {
  return text.replace(ADDRESS, address => (isVisible(address) ? address : HIDDEN))
}

// What is escaped, line breaks and brackets, with the address behind the closing one.
const MARKS = /\\.|[\n[]|\](?:\(<?(zelkora:[^)\s>]*)[^)\n]*\)?)?/gi

export function withoutHiddenMarkdownLinks(
  text: string,
  isVisible: (ref: string) => boolean,
): string {
  let shown = ''
  let copied = 0
  let open: number[] = []
  for (const { 0: mark, 1: address, index } of text.matchAll(MARKS)) {
    if (mark === '[') open.push(index)
    else if (mark === '\n') open = []
    else if (mark.startsWith(']')) {
      const start = open.pop() ?? index
      if (address === undefined || isVisible(address)) continue
      shown += text.slice(copied, Math.max(copied, start)) + HIDDEN
      copied = index + mark.length
    }
  }
  return shown + text.slice(copied)
}
