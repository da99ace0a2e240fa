import type { ExtractFragment } from '../../shared/channels/extract'
import { decode } from './encodings'
import type { ScanJob } from './scan-file'

const PREVIEW_FRAGMENTS = 20
const PREVIEW_CHARS = 2000

// What was found, as the text of the page that it can become. It never grows beyond a page.
export class Findings {
  text = ''
  written = 0
  replacedChars = 0
  truncated = false
  // Nothing more is taken.
  isFull = false
  readonly preview: ExtractFragment[] = []
  readonly maxBytes: number
  private size = 0

  constructor(private readonly job: ScanJob) {
    this.maxBytes = job.pageBytes
  }

  // What doesn't fit is left out. Smaller ones may come after one that no page could hold.
  addWhole(offset: number, bytes: string): void {
    if (this.isFull) return
    const text = this.read(bytes)
    const lead = this.leadTo(offset)
    const size = Buffer.byteLength(text)
    if (this.size + Buffer.byteLength(lead) + size <= this.maxBytes) {
      this.add(offset, lead, text, false)
      return
    }
    this.truncated = true
    this.isFull = size <= this.maxBytes && this.written > 0
  }

  // What doesn't fit is cut.
  addPart(offset: number, bytes: string): void {
    if (this.isFull) return
    const lead = this.leadTo(offset)
    const room = this.maxBytes - this.size - Buffer.byteLength(lead)
    // A little more than there is room for, in whole units of each encoding.
    const text = this.read(bytes.slice(0, Math.max(0, room + 4 - (room % 2))))
    const isCut = Buffer.byteLength(text) > room
    if (isCut) {
      this.truncated = true
      this.isFull = true
      if (room <= 0) return
    }
    this.add(offset, lead, isCut ? cutToBytes(text, room) : text, isCut)
  }

  private add(offset: number, lead: string, text: string, isCut: boolean): void {
    this.text += lead + text
    this.size += Buffer.byteLength(lead) + Buffer.byteLength(text)
    this.written += 1
    this.replacedChars += countOf(text, REPLACED)
    if (this.preview.length >= PREVIEW_FRAGMENTS) return
    const shown = text.slice(0, PREVIEW_CHARS).replace(/[\ud800-\udbff]$/, '')
    this.preview.push({ offset, text: shown, clipped: isCut || shown.length < text.length })
  }

  private leadTo(offset: number): string {
    const { offsetLine } = this.job
    const separator = this.written > 0 ? this.job.separator : ''
    return offsetLine === null
      ? separator
      : `${separator}${offsetLine.replace('{offset}', String(offset))}\n`
  }

  // A text page can't hold zero bytes.
  private read(bytes: string): string {
    return decode(bytes, this.job.encoding).replaceAll('\0', REPLACED)
  }
}

const REPLACED = '\ufffd'

function cutToBytes(text: string, size: number): string {
  // Streaming leaves out the character that the cut goes through.
  return new TextDecoder('utf-8', { ignoreBOM: true }).decode(Buffer.from(text).subarray(0, size), {
    stream: true,
  })
}

function countOf(text: string, part: string): number {
  let count = 0
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + part.length)) count += 1
  return count
}
