// The user's list of programs for types of files: groups of lines "type=entry;entry;". It holds
// choices of his own, so all that isn't ours stays as it is.

const GROUP = '[Added Associations]'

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

// Out of every group: the program is no choice any more.
export function withoutEntry(list: string, entry: string): string {
  return linesOf(list)
    .flatMap(({ text, type, entries }) => {
      if (!entries.includes(entry)) return text
      const others = entries.filter(other => other !== entry)
      return others.length > 0 ? `${type}=${others.join(';')};` : []
    })
    .join('\n')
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
