/*
 * Reads one e-mail file as a single page. The mail is parsed once and kept, so that listing,
 * preview and reading share it. Reading stores the attachments first, then takes the first text of
 * the mail that shows something and puts stored pictures in the place of its images. Attachments
 * that were not shown that way follow below the text as file chips.
 */
import { readFileSync, statSync } from 'node:fs'
import { basename } from 'node:path'
import type { Address, Attachment, Email } from 'postal-mime'
import { attachmentFilenameFor, attachmentUrl } from '../../../shared/attachments/names'
import { drawnText } from '../../../shared/editor/foreign/drawn-text'
import { escapeText } from '../../../shared/editor/html-text'
import { fileChipHtml } from '../../../shared/editor/panel-html'
import type { Locale } from '../../../shared/settings/record'
import { withKeptBlanks } from '../../../shared/text/kept-blanks'
import { dateTag, t } from '../../../shared/translate'
import { ImportRefusal } from '../refusal'
import type { Contents, ReadEntry, ReadFile, ReadJob, Source, SourceReader } from '../source'
import { ContentStore, fileOf, type StoredContent } from '../store-content'
import { figureOf, htmlTools, stripOutside, unwrapLayoutTables } from './outside-html'
import { nameOfUnnamed } from './unnamed-file'

const MAX_MAIL_BYTES = 200 * 1024 * 1024
const MAX_TEXT_CHARS = 10 * 1024 * 1024

// One e-mail, which becomes one page.
export class EmlReader implements SourceReader {
  constructor(private readonly source: Source) {}

  private mail: Email | null = null

  async list(): Promise<Contents> {
    const title = await this.title()
    const name = basename(this.source.path)
    return {
      name: title,
      folders: [],
      entries: [{ path: name, folder: null, name: title, kind: 'page' }],
    }
  }

  /**
   * Unlike the title of the page, the subject stays empty here when the mail has none.
   */
  async preview(): Promise<{ subject: string; from: string; attachments: number }> {
    const { attachments, from, subject = '' } = await this.parse()
    return {
      subject: subject.trim(),
      from: from ? nameOf(from) : '',
      attachments: attachments.length,
    }
  }

  async *read({ items }: ReadJob): AsyncGenerator<ReadEntry> {
    const { locale, path } = this.source
    const mail = await this.parse()
    // The listing has a single entry, so the first target is taken for its page.
    const [{ itemId } = { itemId: '' }] = items.values()
    const contents = new ContentStore(this.source.incoming)
    const files: ReadFile[] = []
    const shown = new Set<Attachment>()
    const chips: string[] = []
    const stored: [Attachment, StoredContent][] = []
    // Stored before the text is looked at, because images in it refer to attachments by their
    // content ids.
    for (const attachment of mail.attachments) {
      stored.push([attachment, await contents.add([bytesOf(attachment)])])
    }

    const { parse, toPage } = await htmlTools(locale)
    // HTML comes first, plain text second. When one of them is too long the other still serves;
    // only when neither is left does the whole mail become a file.
    const texts = [mail.html, mail.text && textHtml(mail.text)].filter(text => text !== undefined)
    const readable = texts.filter(text => text.length <= MAX_TEXT_CHARS)
    const warnings: string[] = []
    if (readable.length === 0 && texts.length > 0) {
      // Too long for a page: the whole e-mail goes along as a file.
      const file = fileOf(basename(path), await contents.add([readFileSync(path)]))
      files.push(file)
      chips.push(fileChipHtml({ ...file, kind: 'copy' }))
      warnings.push(t(locale, 'import.mailCut', { page: basename(path) }))
    }
    // Stays empty when no text is readable: the page is then the head of the mail and its chips.
    let body = parse('')
    // Stops at the first text with words or with a picture that the mail itself carries; if none
    // has them, the last one stays. HTML with nothing but a picture from the web gives way to the
    // plain text.
    for (const text of readable) {
      body = parse(text)
      // Both attributes are still needed below: one finds the picture, the other describes it.
      stripOutside(body, new Set(['src', 'alt']))
      // Some e-mails say everything in plain text, beside an empty page.
      if (
        body.textContent?.trim() ||
        body.querySelector('img:is([src^="cid:" i], [src^="data:" i])')
      )
        break
    }
    // querySelectorAll returns a fixed list, so images can be replaced while it is walked.
    for (const image of body.querySelectorAll('img')) {
      const source = image.getAttribute('src') ?? ''
      const name = /^cid:(.*)$/i.exec(source)?.[1]
      const written = /^data:image\/[^,]*;base64,(.*)$/is.exec(source)?.[1]
      // The mail has the id in angle brackets, the HTML has it bare and perhaps percent-encoded:
      // "cid:part%2B1" finds "<part+1>".
      const [attachment, attached] =
        stored.find(([{ contentId }]) => name && contentId === `<${decoded(name)}>`) ?? []
      const content = written ? await contents.add([Buffer.from(written, 'base64')]) : attached
      // Pictures on the web, unknown ids and contents of no picture type end here. Nothing is
      // fetched: words take the place of the image, or it goes.
      if (!content?.pictureMime) {
        // Many buttons are pictures that say in words what they lead to.
        const button = image.closest('a[href]') && image.getAttribute('alt')
        image.replaceWith(drawnText(image) ?? button ?? '')
        continue
      }
      // Marked only once it stands in the text as a picture. An attachment that an image names but
      // that is no picture keeps its chip below.
      if (attachment) shown.add(attachment)
      const url = attachmentUrl(itemId, attachmentFilenameFor(content.hash, content.pictureMime))
      image.replaceWith(figureOf(body, url, content.hash, image.getAttribute('alt') ?? ''))
    }
    unwrapLayoutTables(body)
    for (const [attachment, content] of stored) {
      if (shown.has(attachment)) continue
      // A name of nothing but blanks counts as none.
      const name = attachment.filename?.trim() || nameOfUnnamed(attachment.mimeType, locale)
      const file = fileOf(name, content, attachment.mimeType)
      files.push(file)
      chips.push(fileChipHtml({ ...file, kind: 'copy' }))
    }
    yield {
      ...{ path: basename(path), type: 'note', title: await this.title(), isText: false, tags: [] },
      body: headOf(mail, locale) + toPage(body) + chips.join(''),
      ...{ files, parts: contents.takeParts(), assets: [], links: [], warnings },
    }
  }

  close(): void {}

  private async title(): Promise<string> {
    const { subject = '' } = await this.parse()
    return subject.trim() || t(this.source.locale, 'import.mail')
  }

  private async parse(): Promise<Email> {
    if (this.mail) return this.mail
    const { path } = this.source
    // Asked of the disk first, as the file is then read into memory as a whole.
    if (statSync(path).size > MAX_MAIL_BYTES) throw new ImportRefusal('import.mailTooLarge')
    // Loaded outside of the `try`, so that a failure to load it isn't reported as a bad mail.
    const { parseMail } = await import('./mail-letters')
    try {
      this.mail = await parseMail(readFileSync(path))
    } catch {
      throw new ImportRefusal('import.notMail')
    }
    // Any text at all reads as a mail without headers.
    const { from, headers, subject } = this.mail
    if (!from && !subject && !headers.some(({ key }) => key === 'received' || key === 'date')) {
      throw new ImportRefusal('import.notMail')
    }
    return this.mail
  }
}

function headOf({ cc = [], date, from, to = [] }: Email, locale: Locale): string {
  const time = date ? new Date(date) : null
  // An unreadable date gives NaN as its time. Its line is left out, as it would say "Invalid
  // Date".
  const isKnown = time !== null && !Number.isNaN(time.getTime())
  const lines = [
    from && t(locale, 'import.mailFrom', { names: nameOf(from) }),
    to.length > 0 && t(locale, 'import.mailTo', { names: to.map(nameOf).join(', ') }),
    cc.length > 0 && t(locale, 'import.mailCopy', { names: cc.map(nameOf).join(', ') }),
    isKnown &&
      t(locale, 'import.mailDate', {
        date: time.toLocaleString(dateTag(locale), { dateStyle: 'long', timeStyle: 'short' }),
      }),
  ].filter(line => typeof line === 'string')
  // Addresses stand in angle brackets, which would be read as tags if they were not escaped.
  return lines.length > 0 ? `<p>${lines.map(escapeText).join('<br>')}</p>` : ''
}

function nameOf({ address, group, name }: Address): string {
  // A group has members in place of an address: "Team" with Ann and Bob becomes "Team: Ann, Bob".
  if (group) return `${name}: ${group.map(nameOf).join(', ')}`
  return name && address ? `${name} <${address}>` : name || (address ?? '')
}

function bytesOf({ content }: Attachment): Uint8Array {
  return typeof content === 'string' ? Buffer.from(content) : new Uint8Array(content)
}

/**
 * Empty lines become paragraphs, too: "a", an empty line and "b" make three.
 */
function textHtml(text: string): string {
  return text
    .split(/\r?\n/)
    .map(line => `<p>${withKeptBlanks(escapeText(line))}</p>`)
    .join('')
}

function decoded(name: string): string {
  try {
    // Throws for a stray percent sign, as in "100%"; such a name is compared as it stands.
    return decodeURIComponent(name)
  } catch {
    return name
  }
}
