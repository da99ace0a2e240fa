import type { Element } from '../text/html-parts'
import { Unmergeable } from './merge-sequences'
import { numbersLines } from './merge-traits'

// The opening tag of an element that both changed, attribute by attribute: one can have ticked what
// the other made wider. What both set differently is as one of them says, the same on each device.
export function mergeTags(old: Element, one: Element, other: Element, content: string): string {
  const sides = [one, other].sort((mine, theirs) => (mine.open < theirs.open ? -1 : 1))
  const [before, mine, theirs] = [old, ...sides].map(attributesOf)
  if (!before || !mine || !theirs) throw new Unmergeable()
  let tag = ''
  for (const name of new Set([...mine.keys(), ...theirs.keys()])) {
    const isChanged = [mine, theirs].some(side => side.get(name) !== before.get(name))
    const isRepeated = isChanged && [old, one, other].every(element => repeatsText(element, name))
    // What was folded stands in other lines by now.
    if (numbersLines(name) && content !== old.content) continue
    const isTheirs = mine.get(name) === before.get(name)
    const value = isRepeated ? asAttribute(content) : (isTheirs ? theirs : mine).get(name)
    if (value !== undefined) tag += name ? ` ${name}="${value}"` : value
  }
  return `${tag}>`
}

// Under no name: what comes before them. Null: it isn't as the editor writes it.
function attributesOf({ open }: Element): ReadonlyMap<string, string> | null {
  const [begin = ''] = /^<\w+/.exec(open) ?? []
  const found = [...open.matchAll(/ ([\w-]+)="([^"]*)"/g)]
  const isWhole = open === `${begin}${found.map(([whole]) => whole).join('')}>`
  return isWhole
    ? new Map([['', begin], ...found.map(([, name = '', value = '']) => [name, value] as const)])
    : null
}

// A block of code holds its text, and an attribute of it holds that once more.
function repeatsText({ content, open }: Element, name: string): boolean {
  return name !== '' && open.includes(` ${name}="${asAttribute(content)}"`)
}

function asAttribute(content: string): string {
  return content.replace(/<[^<>]*>/g, '').replaceAll('"', '&quot;')
}
