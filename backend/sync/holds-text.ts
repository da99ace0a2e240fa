import { commonEnds } from '../../shared/text/common-ends'
import { partsOf } from '../../shared/text/html-parts'
import { endOfTag, nameOfTag, VOID_TAGS } from '../../shared/text/html-tags'

// Whether all that one text holds stands in another too, in the same order and looks: nobody would
// miss it there. One word can be half typed.
export function holdsText(whole: string, part: string, format: 'html' | 'text'): boolean {
  if (whole === part) return true
  // Mostly little has changed, and of a page as long as a book only that has to be read.
  const [begin, finish] = format === 'html' ? (['<p>', '</p>'] as const) : (['\n', '\n'] as const)
  const ends = commonEnds(whole, part)
  const from = Math.max(0, part.lastIndexOf(begin, Math.max(0, ends.start - 1)))
  const to = part.indexOf(finish, part.length - ends.end)
  const tail = to < 0 ? 0 : part.length - to - finish.length
  const [now, old] = [whole, part].map(text => text.slice(from, text.length - tail)) as [
    string,
    string,
  ]
  const isApart = format === 'text' || (hasWholeElements(now) && hasWholeElements(old))
  return (isApart && holds(now, old, format)) || holds(whole, part, format)
}

function hasWholeElements(html: string): boolean {
  return partsOf(html)?.every(element => !element.startsWith('</')) ?? false
}

function holds(whole: string, part: string, format: 'html' | 'text'): boolean {
  const read = format === 'html' ? unitsOf : (text: string) => wordUnits(text, '')
  const [all, wanted] = [read(whole), read(part)]
  // Behind each wanted unit, as early as it can be found; and before each, as late as it can be.
  const ends: number[] = [0]
  for (const unit of wanted) {
    const at = findUnit(all, unit, ends.at(-1) as number)
    if (at < 0) break
    ends.push(at + 1)
  }
  if (ends.length > wanted.length) return true
  const starts: number[] = [all.length]
  for (const unit of wanted.toReversed()) {
    const at = findUnitBefore(all, unit, starts.at(-1) as number)
    if (at < 0) break
    starts.push(at)
  }
  const first = Math.max(0, wanted.length - starts.length)
  for (let half = ends.length - 1; half >= first && half > ends.length - MAX_TRIES; half--) {
    const between = all.slice(ends[half], starts[wanted.length - 1 - half])
    if (between.some(unit => isBegun(wanted[half] as Unit, unit))) return true
  }
  return false
}

const MAX_TRIES = 100

// A word, or something without words, and the tags around it.
interface Unit {
  word: string
  around: string
}

function findUnit(all: readonly Unit[], unit: Unit, from: number): number {
  for (let at = from; at < all.length; at++) if (isSame(all[at] as Unit, unit)) return at
  return -1
}

function findUnitBefore(all: readonly Unit[], unit: Unit, to: number): number {
  for (let at = to - 1; at >= 0; at--) if (isSame(all[at] as Unit, unit)) return at
  return -1
}

function isSame(one: Unit, other: Unit): boolean {
  return one.word === other.word && one.around === other.around
}

function isBegun(half: Unit, whole: Unit): boolean {
  return (
    /^\p{L}+$/u.test(half.word) && whole.word.startsWith(half.word) && half.around === whole.around
  )
}

function wordUnits(text: string, around: string): Unit[] {
  return (text.match(/&#?\w+;|[\p{L}\p{N}]+|\S/gu) ?? []).map(word => ({ word, around }))
}

function unitsOf(html: string): Unit[] {
  const units: Unit[] = []
  const open: { tag: string; around: string; before: number }[] = []
  const around = () => open.at(-1)?.around ?? ''
  for (let at = 0; at < html.length; ) {
    const start = html.indexOf('<', at)
    const end = start < 0 ? -1 : endOfTag(html, start)
    const text = html.slice(at, end < 0 ? html.length : start)
    for (const unit of wordUnits(text, around())) units.push(unit)
    if (end < 0) break
    at = end
    const tag = withoutText(html.slice(start, end), html, end)
    const name = nameOfTag(html, start) ?? ''
    if (tag.startsWith('</')) {
      const closed = open.pop()
      // A picture, an empty cell, a diagram in the page.
      const isEmpty = closed && closed.tag !== '<p>' && closed.before === units.length
      if (isEmpty) units.push({ word: closed.tag, around: around() })
    } else if (VOID_TAGS.has(name)) {
      if (name !== 'br') units.push({ word: tag, around: around() })
    } else {
      open.push({ tag, around: tag === '<p>' ? around() : around() + tag, before: units.length })
    }
  }
  return units
}

// A block of code says in its tag once more what stands in it.
function withoutText(tag: string, html: string, end: number): string {
  if (!tag.includes('="')) return tag
  let text = end
  while (html[text] === '<') text = endOfTag(html, text)
  return tag.replace(/ [\w-]+="([^"]+)"/g, (attribute, value: string) =>
    html.startsWith(`${value.replaceAll('&quot;', '"')}<`, text) ? '' : attribute,
  )
}
