import type { z } from 'zod'
import { parseSimpleJson } from '../../texts/simple-json'
import { type FileKind, formOf, HEADER_BYTES, headerOf } from './sealed-files'

// Small files that can be read without a key of the fleet. What is secret in them is in boxes.

export function plainFile(kind: FileKind, content: unknown): Buffer {
  return Buffer.concat([headerOf(kind), Buffer.from(JSON.stringify(content))])
}

// null: not there, not whole, or of another program.
export function readPlain<Content>(
  kind: FileKind,
  schema: z.ZodType<Content>,
  file: Uint8Array | null,
): Content | null {
  if (!file || formOf(kind, file) !== 'known') return null
  try {
    return schema.parse(parseOpen(file.subarray(HEADER_BYTES)))
  } catch {
    return null
  }
}

// S6. Whoever has the storage can make it. What is long in it stands in texts.
export function parseOpen(json: Uint8Array): unknown {
  return parseSimpleJson(Buffer.from(json).toString(), MAX_SIGNS)
}

const MAX_SIGNS = 10_000
