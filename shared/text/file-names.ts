// One step of a path that every system takes as a name. `unnamed` stands in when nothing
// of the text is left.
export function sanitizeFileName(name: string, unnamed: string): string {
  const safe = name
    .replace(/\s+/g, ' ')
    .replace(/[\\/:*?"<>|\x00-\x1f]/g, '-')
    .trim()
    .replace(/^\.+|\.+$/g, '')
  return safe || unnamed
}
