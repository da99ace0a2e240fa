const PART = /\n--([^\r\n]+?)[ \t]*\r?\n((?:[^\r\n]+\r?\n){1,100})(?=\r?\n)/g
const ENCODING = /^content-transfer-encoding:\s*(.*)\r?\n/im

// The parser reads an e-mail by lines. A file that lies in it as it is would lose the ends of its own.
export function withWholeFiles(bytes: Buffer): Buffer {
  return exchangeFiles(bytes, (headers, content) => {
    if (/base64|quoted-printable/i.test(ENCODING.exec(headers)?.[1] ?? '')) return null
    const encoded = Buffer.from(content, 'latin1').toString('base64')
    return `${headers.replace(ENCODING, '')}Content-Transfer-Encoding: base64\r\n\r\n${encoded}`
  })
}

// For whoever wants its words alone: files are nearly all of a large e-mail.
export function withoutFiles(bytes: Buffer): Buffer {
  return exchangeFiles(bytes, headers => `${headers}\r\n`)
}

// Null: the file stays.
function exchangeFiles(
  bytes: Buffer,
  exchanged: (headers: string, content: string) => string | null,
): Buffer {
  const mail = bytes.toString('latin1')
  const parts: string[] = []
  let written = 0
  for (const { 0: head, 1: border, 2: headers = '', index } of mail.matchAll(PART)) {
    if (index < written || !IS_FILE.test(headers)) continue
    const start = mail.indexOf('\n', index + head.length) + 1
    const end = mail.indexOf(`\n--${border}`, start - 1)
    const content = mail.slice(start, end < 0 ? undefined : end).replace(/\r$/, '')
    const file = exchanged(headers, content)
    if (file === null) continue
    parts.push(mail.slice(written, index + head.length - headers.length), file)
    written = start + content.length
  }
  return parts.length > 0 ? Buffer.from(parts.join('') + mail.slice(written), 'latin1') : bytes
}

const IS_FILE = /^content-type:(?!\s*(?:text|multipart|message)\/)/im
