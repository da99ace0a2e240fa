import {
  charactersAfter,
  charactersBefore,
  type Encoding,
  MAX_CHARACTER_BYTES,
  Matcher,
  unitOf,
} from './encodings'
import type { Findings } from './findings'
import type { ScanJob } from './scan-file'

// Each is given the file piece by piece. It answers from which place on it needs the piece
// again, before the next one. `base` is the place of a piece in the file.
export interface FileScan {
  readonly matches: number
  readonly totalRecords?: number
  readonly firstMatchedRecordBytes?: number | undefined
  push(bytes: string, isLast: boolean): number
}

// From `start` to some characters behind its last match; `parts` hold it as far as `end`.
interface Fragment {
  start: number
  matchEnd: number
  end: number
  size: number
  parts: string[]
}

// The text around each match. What overlaps is one fragment.
export class WindowScan implements FileScan {
  matches = 0
  private base = 0
  private fragment: Fragment | null = null
  private searchFrom: number
  // Where the last fragment ended.
  private takenTo: number
  private readonly encoding: Encoding
  private readonly windowChars: number
  private readonly margin: number
  private readonly matcher: Matcher

  constructor(
    { query, caseSensitive, encoding, windowChars }: ScanJob,
    private readonly findings: Findings,
    start: number,
  ) {
    this.encoding = encoding
    this.windowChars = windowChars
    this.searchFrom = start
    this.takenTo = start
    this.margin = windowChars * MAX_CHARACTER_BYTES
    this.matcher = new Matcher(query, encoding, caseSensitive)
  }

  push(bytes: string, isLast: boolean): number {
    const { matcher, margin } = this
    let from = this.searchFrom
    for (;;) {
      const at = matcher.find(bytes, from)
      if (at < 0) {
        from = Math.max(from, bytes.length - matcher.maxLength)
        break
      }
      if (!isLast && matcher.end + margin > bytes.length) {
        // What follows it comes with the next piece.
        from = at
        break
      }
      this.matches += 1
      from = matcher.end
      if (!this.findings.isFull) this.takeAround(bytes, at, from)
    }
    this.takeText(bytes)
    if (isLast) this.endFragment()
    const near = Math.max(0, from - margin)
    const neededFrom = near - (near % unitOf(this.encoding))
    this.base += neededFrom
    this.searchFrom = from - neededFrom
    return neededFrom
  }

  private takeAround(bytes: string, at: number, matchEnd: number): void {
    const { fragment, base, encoding, windowChars } = this
    // Quick where matches stand close together: no character is shorter than a byte.
    if (fragment && base + at <= fragment.matchEnd + windowChars) {
      fragment.matchEnd = base + matchEnd
      return
    }
    this.takeText(bytes)
    const before = base + charactersBefore(bytes, at, windowChars, encoding)
    if (this.fragment && before <= this.fragment.end) {
      this.fragment.matchEnd = base + matchEnd
      return
    }
    this.endFragment()
    const start = Math.max(before, this.takenTo)
    this.fragment = { start, matchEnd: base + matchEnd, end: start, size: 0, parts: [] }
  }

  private takeText(bytes: string): void {
    const { fragment, base, findings } = this
    if (!fragment) return
    const matchEnd = fragment.matchEnd - base
    // This text was taken in an earlier piece.
    if (matchEnd < 0) return
    const end = base + charactersAfter(bytes, matchEnd, this.windowChars, this.encoding)
    if (end <= fragment.end) return
    fragment.parts.push(bytes.slice(fragment.end - base, end - base))
    fragment.size += end - fragment.end
    fragment.end = end
    // Matches that stand close together join all of a file.
    if (fragment.size > findings.maxBytes) this.endFragment()
  }

  private endFragment(): void {
    if (!this.fragment) return
    const { start, end, parts } = this.fragment
    this.findings.addPart(start, parts.join(''))
    this.takenTo = end
    this.fragment = null
  }
}

export class RecordTooLong extends Error {}

// Whole records, each from one delimiter to the next.
export class RecordScan implements FileScan {
  matches = 0
  totalRecords = 0
  firstMatchedRecordBytes: number | undefined
  private base = 0
  private searchFrom = 0
  // The record that goes on: where it begins, and what earlier pieces held of it. Before the
  // first delimiter there is none.
  private recordAt = -1
  private parts: string[] = []
  private readonly recordBytes: number
  private readonly delimiter: Matcher
  private readonly wanted: Matcher[]

  constructor(
    { query, caseSensitive, allWords, delimiter, encoding, recordBytes }: ScanJob,
    private readonly findings: Findings,
  ) {
    this.recordBytes = recordBytes
    // Whoever asks for records names it.
    this.delimiter = new Matcher(delimiter!, encoding)
    const wanted = allWords ? query.split(/\s+/).filter(Boolean) : query === '' ? [] : [query]
    this.wanted = wanted.map(text => new Matcher(text, encoding, caseSensitive))
  }

  push(bytes: string, isLast: boolean): number {
    const { delimiter, base } = this
    let start = 0
    let from = this.searchFrom
    for (;;) {
      const at = delimiter.find(bytes, from)
      if (at < 0) break
      this.endRecord(bytes.slice(start, at))
      this.recordAt = base + at
      start = at
      from = delimiter.end
    }
    if (isLast) this.endRecord(bytes.slice(start))
    const near = Math.max(from, bytes.length - delimiter.maxLength)
    const neededFrom = near - (near % delimiter.unit)
    this.parts.push(bytes.slice(start, neededFrom))
    this.base = base + neededFrom
    this.searchFrom = near - neededFrom
    if (this.recordAt >= 0) this.checkLength(this.base - this.recordAt)
    else this.parts = []
    return neededFrom
  }

  private endRecord(rest: string): void {
    if (this.recordAt < 0) return
    const record = this.parts.length > 0 ? this.parts.join('') + rest : rest
    this.parts = []
    this.checkLength(record.length)
    this.totalRecords += 1
    if (!this.wanted.every(text => text.find(record, 0) >= 0)) return
    this.matches += 1
    this.firstMatchedRecordBytes ??= record.length
    this.findings.addWhole(this.recordAt, record)
  }

  private checkLength(length: number): void {
    if (length > this.recordBytes) throw new RecordTooLong()
  }
}

// The beginning of the file, as much of it as a page holds.
export class HeadScan implements FileScan {
  readonly matches = 0

  constructor(
    _job: ScanJob,
    private readonly findings: Findings,
    private readonly start: number,
  ) {}

  push(bytes: string, isLast: boolean): number {
    if (isLast) this.findings.addPart(this.start, bytes.slice(this.start))
    return 0
  }
}
