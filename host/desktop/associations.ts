// The user's list of programs for types of files: groups of lines "type=entry;entry;". It holds
// choices of his own, so all that isn't ours stays as it is.

const GROUP = '[Added Associations]'
const DEFAULTS = '[Default Applications]'

export function hasAssociation(list: string, entry: string, type: string): boolean {
  return linesOf(list).some(
    line => line.group === GROUP && line.type === type && line.entries.includes(entry),
  )
}

// Behind what is there: the first one of a type can become the one that opens it.
export function withAssociation(list: string, entry: string, type: string): string {
  if (hasAssociation(list, entry, type)) return list
  const lines = linesOf(list)
  const present = lines.find(line => line.group === GROUP && line.type === type)
  if (present) {
    const added = `${type}=${[...present.entries, entry].join(';')};`
    return lines.map(line => (line === present ? added : line.text)).join('\n')
  }
  const added = `${GROUP}\n${type}=${entry};`
  if (lines.some(({ text }) => text.trim() === GROUP)) {
    return lines.map(({ text }) => (text.trim() === GROUP ? added : text)).join('\n')
  }
  return list.trim() === '' ? `${added}\n` : `${list.trimEnd()}\n\n${added}\n`
}

// Out of every group: the program is no choice any more. `kept` is what the user's double click
// opened before, if that had to be written down because of it.
export function withoutEntry(list: string, entry: string, type: string, kept: string): string {
  const before = linesOf(list)
  const after = before.flatMap(line => {
    const isDefault = line.group === DEFAULTS && line.type === type
    if (isDefault && kept && line.entries.join() === kept) return []
    if (!line.entries.includes(entry)) return line
    const entries = line.entries.filter(other => other !== entry)
    return entries.length > 0 ? { ...line, text: `${line.type}=${entries.join(';')};` } : []
  })
  // A group that held nothing else goes, too.
  const holds = (lines: Line[], group: string) =>
    lines.some(line => line.group === group && !['', group].includes(line.text.trim()))
  const left = after.filter(({ group }) => holds(after, group) || !holds(before, group))
  const text = left.map(line => line.text).join('\n')
  return left.length === after.length ? text : `${text.trimEnd()}\n`.trimStart()
}

interface Line {
  text: string
  group: string
  type: string
  entries: string[]
}

function linesOf(list: string): Line[] {
  let group = ''
  return list.split('\n').map(text => {
    if (text.startsWith('[')) group = text.trim()
    const [type = '', value = ''] = text.split('=')
    const entries = value.split(';').flatMap(entry => entry.trim() || [])
    return { text, group, type: type.trim(), entries }
  })
}
