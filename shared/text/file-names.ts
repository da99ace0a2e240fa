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
  const letters = [...sanitizeFileName(title, unnamed)].slice(0, 100).join('')
  return shortFileName(letters, 200).trim()
}

// Systems count up to 255 bytes, with what is added to make a name of its own.
export function shortFileName(name: string, maxBytes = 180): string {
  if (name.length * 3 <= maxBytes) return name
  let bytes = 0
  let length = 0
  for (const letter of name) {
    bytes += new TextEncoder().encode(letter).length
    if (bytes > maxBytes) return name.slice(0, length).replace(/[. ]+$/, '')
    length += letter.length
  }
  return name
}
