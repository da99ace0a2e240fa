import { isUtf8 } from 'node:buffer'
import PostalMime, { type Email } from 'postal-mime'

// Older programs wrote e-mails in the letters of their system, without a word about it: subjects and
// names of files everywhere, and texts that name no charset, or one without such letters.
export async function parseMail(bytes: Buffer): Promise<Email> {
  const mail = await PostalMime.parse(isUtf8(bytes) ? bytes : withNamedLetters(bytes, false))
  if (!isMisread(mail)) return mail
  const other = await PostalMime.parse(withNamedLetters(bytes, true))
  return isMisread(other) ? mail : other
}

// In no western language four such letters follow each other.
function isMisread({ html = '', text = '' }: Email): boolean {
  return /\ufffd|[À-ÿ]{4}/.test(`${text} ${html}`)
}

function withNamedLetters(bytes: Buffer, areTextsMisread: boolean): Buffer {
  const mail = bytes.toString('latin1')
  const charset = charsetOf(mail)
  const decoder = new TextDecoder(charset)
  const named = mail.replace(HEADERS, headers => {
    const raw = Buffer.from(headers, 'latin1')
    const readable = isUtf8(raw) ? headers : Buffer.from(decoder.decode(raw)).toString('latin1')
    return areTextsMisread ? withCharset(readable, charset) : readable
  })
  return Buffer.from(named, 'latin1')
}

// Those of the e-mail, and of each of its parts.
const HEADERS = /(?:^|\n--[^\r\n]+\r?\n(?=Content-))[\s\S]*?(?=\r?\n\r?\n|$)/gi

function charsetOf(mail: string): string {
  const named = /charset="?(koi8-r|windows-1251)/i.exec(mail)?.[1]
  if (named) return named
  // Most letters are small ones. They lie where the other one has its capitals.
  const beginning = mail.slice(0, 100_000)
  const count = (letters: RegExp) => beginning.match(letters)?.length ?? 0
  return count(/[\xc0-\xdf]/g) > count(/[\xe0-\xff]/g) ? 'koi8-r' : 'windows-1251'
}

function withCharset(headers: string, charset: string): string {
  if (!/^content-type:/im.test(headers)) {
    return `${headers}\r\nContent-Type: text/plain; charset=${charset}`
  }
  if (!/charset=/i.test(headers)) {
    return headers.replace(/^content-type:\s*text\/[\w-]+/im, `$&; charset=${charset}`)
  }
  return headers.replace(WITHOUT_LETTERS, `charset=${charset}`)
}

const WITHOUT_LETTERS =
  /charset="?(?:us-ascii|ascii|iso-8859-1|latin1|windows-1252|unknown-8bit|x-unknown)\b"?/i
