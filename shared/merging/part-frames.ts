import type { PagePart } from './page-part'

// A frame without the blocks in it, but with its title.
export function frameOf(part: PagePart): string {
  if (part.flows) return part.open
  return part.open + part.kids.map(kid => (isFrameless(kid) ? kid.html : frameOf(kid))).join('')
}

function isFrameless({ flows, kids }: PagePart): boolean {
  return !flows && !kids.some(kid => kid.flows)
}

// That stand in a list, section, callout, quote or columns.
export function blocksIn(part: PagePart): string[] {
  if (part.kind === 'table') return [part.html]
  const holdsBlocks = part.flows && part.kind !== 'list' && !part.open.includes('"note-layout"')
  if (!holdsBlocks) return part.kids.flatMap(blocksIn)
  return part.kids.filter(({ isBlank }) => !isBlank).map(({ html }) => html)
}
