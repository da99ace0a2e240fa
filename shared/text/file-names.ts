// One step of a path that every system takes as a name. `unnamed` stands in when nothing
// of the text is left.
export function sanitizeFileName(name: string, unnamed: string): string {
  const safe = name
    .replace(/\s+/g, ' ')
    .replace(/[\\/:*?"<>|\x00-\x1f]/g, '-')
    .replace(/^[. ]+|[. ]+$/g, '')
    // Windows takes these for devices, with any ending.
    .replace(/^(?:con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i, '$&_')
  return safe || unnamed
}

// For a file that the user names himself by it, or drags out: as much as one reads of a name.
export function shownFileName(title: string, unnamed: string): string {
  return shortFileName(sanitizeFileName(title, unnamed), { bytes: 200, letters: 100 })
}

// Systems count up to 255 bytes, with what is added to make a name of its own. The ending stays:
// by it alone programs know what is theirs.
export function shortFileName(name: string, most = { bytes: 180, letters: 180 }): string {
  if (fits(name, most)) return name
  const ending = /(?<=.)\.[^. ]{1,12}$/.exec(name)?.[0] ?? ''
  let start = ''
  for (const letter of name) {
    if (!fits(start + letter + ending, most)) break
    start += letter
  }
  return start.replace(/[. ]+$/, '') + ending
}

function fits(name: string, most: { bytes: number; letters: number }): boolean {
  // No letter takes more than three bytes for each of its units.
  if (name.length * 3 <= most.bytes && name.length <= most.letters) return true
  return new TextEncoder().encode(name).length <= most.bytes && [...name].length <= most.letters
}
