// A stored picture or copied file is named by its content: texts point at it by
// `zelkora-attachment://<item id>/<hash>.<extension>`. The item is the one it was first
// stored for; the same content can stand in any number of others.

const SCHEME = 'zelkora-attachment'

const ATTACHMENT_MIME_EXT: ReadonlyMap<string, string> = new Map([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/jpg', 'jpg'],
  ['image/gif', 'gif'],
  ['image/webp', 'webp'],
  ['image/svg+xml', 'svg'],
  ['image/bmp', 'bmp'],
  ['image/avif', 'avif'],
  ['application/pdf', 'pdf'],
  ['application/msword', 'doc'],
  ['application/vnd.openxmlformats-officedocument.wordprocessingml.document', 'docx'],
  ['application/vnd.ms-excel', 'xls'],
  ['application/vnd.openxmlformats-officedocument.spreadsheetml.sheet', 'xlsx'],
  ['text/plain', 'txt'],
  ['text/csv', 'csv'],
  ['text/markdown', 'md'],
  ['application/json', 'json'],
  ['application/zip', 'zip'],
])

export function attachmentFilenameFor(hash: string, mime: string): string {
  return `${hash}.${ATTACHMENT_MIME_EXT.get(mime) ?? 'bin'}`
}

export function attachmentMimeOf(filename: string): string {
  const extension = filename.slice(filename.lastIndexOf('.') + 1).toLowerCase()
  for (const [mime, known] of ATTACHMENT_MIME_EXT) if (known === extension) return mime
  return 'application/octet-stream'
}

export function attachmentUrl(itemId: string, filename: string): string {
  return `${SCHEME}://${itemId}/${filename}`
}

// The text itself when it is the address of an attachment.
export function attachmentUrlOf(src: string): string | null {
  return parsed(src)?.protocol === `${SCHEME}:` ? src : null
}

// Attachment ids and file names are the same when their keys are.
export function attachmentNameKey(name: string): string {
  return name.toLowerCase()
}

// The content hash in an attachment's file name, null when it is no such name.
export function attachmentHashOf(filename: string): string | null {
  return /^[0-9a-f]{64}(?=\.|$)/i.exec(filename)?.[0].toLowerCase() ?? null
}

export interface AttachmentRef {
  itemId: string
  filename: string
}

// Reads a whole attribute value; null when it is not exactly one address.
export function parseAttachmentUrl(value: string): AttachmentRef | null {
  const [, itemId, name] = /^zelkora-attachment:\/\/([^/]+)\/(.+)$/s.exec(value) ?? []
  const filename = name && decoded(name)
  return itemId && filename ? { itemId, filename } : null
}

const ATTACHMENT_REF_RE = /zelkora-attachment:\/\/([^/"'\s<>]+)\/([^"'\s)<>]+)/gi

// Every address in a longer text, in order of position.
export function extractAttachmentRefOccurrences(text: string): AttachmentRef[] {
  return [...text.matchAll(ATTACHMENT_REF_RE)].map(([address, itemId = '', filename = '']) =>
    normalizeRef(address, { itemId, filename }),
  )
}

// The same, each once.
export function extractAttachmentRefs(text: string): AttachmentRef[] {
  const refs = extractAttachmentRefOccurrences(text)
  return [...new Map(refs.map(ref => [`${ref.itemId}/${ref.filename}`, ref])).values()]
}

// A query or fragment behind the name drops away. What cannot be read so counts as found.
function normalizeRef(address: string, found: AttachmentRef): AttachmentRef {
  const [, itemId, path] = /^[^/]*\/\/([^/]*)\/([^?#]*)/.exec(parsed(address)?.href ?? '') ?? []
  const filename = path && decoded(path)
  return itemId && filename ? { itemId, filename } : found
}

function parsed(text: string): URL | null {
  try {
    return new URL(text)
  } catch {
    return null
  }
}

function decoded(text: string): string | null {
  try {
    return decodeURIComponent(text)
  } catch {
    return null
  }
}
