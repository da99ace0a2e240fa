import { isUtf8 } from 'node:buffer'
import PostalMime, { type Email } from 'postal-mime'
import { withWesternSigns } from '../../texts/western-signs'
import { withoutFiles, withWholeFiles } from './mail-files'

// Older programs wrote e-mails in the letters of their system, without a word about it: subjects and
// names of files everywhere, and texts that name no charset, or one without such letters.
export async function parseMail(file: Buffer): Promise<Email> {
  const bytes = withWholeFiles(file)
  const mail = await PostalMime.parse(bytes)
  const charset = MISREAD.test(textsOf(mail)) ? await betterCharset(mail, bytes) : null
  return withSigns(charset ? await PostalMime.parse(withNamedLetters(bytes, charset)) : mail)
}

// Null: none makes more sense than what the e-mail says itself.
async function betterCharset(mail: Email, bytes: Buffer): Promise<string | null> {
  const words = withoutFiles(bytes)
  let best = { charset: null as string | null, readability: readability(mail) }
  for (const charset of CHARSETS) {
    const other = readability(await PostalMime.parse(withNamedLetters(words, charset)))
    if (other > best.readability) best = { charset, readability: other }
  }
  return best.charset
}

const CHARSETS = ['utf-8', 'windows-1252', 'windows-1251', 'koi8-r']
const MISREAD = /\ufffd|[À-ÿ]{4}|[ÂÃÐÑ][\x80-\xbf]/
// What no word holds in any language: letters of two alphabets, and those of UTF-8 taken one by one.
const ODD = /\ufffd|[A-Za-z](?=[А-яё])|[А-яё](?=[A-Za-z])|[ÂÃÐÑ][\x80-\xbf]/g
// The most frequent ones, half of any Russian text. French has single letters too.
const RUSSIAN = /(?<=[а-яё])[оеаинт]/gi
const LOOKED_AT_CHARS = 200_000

function readability(mail: Email): number {
  const words = textsOf(mail)
  const count = (letters: RegExp) => words.match(letters)?.length ?? 0
  return count(RUSSIAN) - 5 * count(ODD)
}

function textsOf({ attachments, html = '', subject = '', text = '' }: Email): string {
  const names = attachments.map(({ filename }) => filename)
  return [subject, ...names, text, html].map(each => each?.slice(0, LOOKED_AT_CHARS)).join('\n')
}

function withNamedLetters(bytes: Buffer, charset: string): Buffer {
  const decoder = new TextDecoder(charset)
  const named = bytes.toString('latin1').replace(HEADERS, headers => {
    const raw = Buffer.from(headers, 'latin1')
    const readable = isUtf8(raw) ? headers : Buffer.from(decoder.decode(raw)).toString('latin1')
    return withCharset(readable, charset)
  })
  return Buffer.from(named, 'latin1')
}

// Those of the e-mail, and of each of its parts.
const HEADERS = /(?:^|\n--[^\r\n]+\r?\n(?=Content-))[\s\S]*?(?=\r?\n\r?\n|$)/gi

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

function withSigns<Part>(part: Part): Part {
  // Each part keeps its form.
  if (typeof part === 'string') return withWesternSigns(part) as Part
  if (Array.isArray(part)) return part.map(withSigns) as Part
  if (part?.constructor !== Object) return part
  return Object.fromEntries(
    Object.entries(part).map(([name, inner]) => [name, withSigns(inner)]),
  ) as Part
}
