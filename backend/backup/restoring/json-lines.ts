import type { z } from 'zod'
import { parseSimpleJson } from '../../texts/simple-json'
import type { Archive } from '../read-archive'
import { Refusal } from '../refusal'

// The longest body is 64 million characters.
const MAX_LINE_BYTES = 400 * 1024 * 1024

// Only this sign ends a line: texts hold the others.
const LINE_END = 10

export async function* readLines(parts: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  let begun: Uint8Array[] = []
  let bytes = 0
  for await (const part of parts) {
    let from = 0
    for (let end = part.indexOf(LINE_END); end >= 0; end = part.indexOf(LINE_END, from)) {
      yield Buffer.concat([...begun, part.subarray(from, end)]).toString()
      begun = []
      bytes = 0
      from = end + 1
    }
    begun.push(part.subarray(from))
    bytes += part.length - from
    if (bytes > MAX_LINE_BYTES) throw new Refusal('backupRestore.tooLarge')
  }
  if (bytes > 0) yield Buffer.concat(begun).toString()
}

// Long ones hold long texts, and little else.
export const parseRecord = (line: string): unknown => parseSimpleJson(line, 1_000_000)

// All records of one kind, which fit into the memory. Those that are none are counted.
export async function readRecords<Schema extends z.ZodType>(
  archive: Archive,
  name: string,
  schema: Schema,
): Promise<{ records: z.output<Schema>[]; skipped: number }> {
  const records: z.output<Schema>[] = []
  let skipped = 0
  for await (const line of readLines(archive.read(name))) {
    try {
      records.push(schema.parse(parseRecord(line)))
    } catch {
      skipped += 1
    }
  }
  return { records, skipped }
}
