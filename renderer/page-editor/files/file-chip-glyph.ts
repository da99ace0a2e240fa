import { FOLDER_MIME } from '../../../shared/channels/files'

interface Glyph {
  // Read aloud, and shown where the style is missing. The page draws a line icon of this name:
  // not every system has these signs.
  sign: string
  name: 'folder' | 'pdf' | 'word' | 'sheet' | 'text' | 'archive' | 'file'
}

export function fileChipGlyph(mime: string, filename: string): Glyph {
  const extension = filename.slice(filename.lastIndexOf('.') + 1).toLowerCase()
  const is = (...extensions: string[]) => extensions.includes(extension)
  if (mime === FOLDER_MIME) return { sign: '\u{1f4c1}', name: 'folder' }
  if (mime.includes('pdf') || is('pdf')) return { sign: '\u{1f4d5}', name: 'pdf' }
  if (mime.includes('word') || is('doc', 'docx')) return { sign: '\u{1f4d8}', name: 'word' }
  if (/sheet|excel/.test(mime) || is('xls', 'xlsx', 'csv')) {
    return { sign: '\u{1f4d7}', name: 'sheet' }
  }
  if (mime.startsWith('text/') || is('txt', 'md')) return { sign: '\u{1f4c4}', name: 'text' }
  if (mime.includes('zip') || is('zip')) return { sign: '\u{1f5dc}\ufe0f', name: 'archive' }
  return { sign: '\u{1f4ce}', name: 'file' }
}
