import type { z } from 'zod'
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
    return schema.parse(JSON.parse(Buffer.from(file.subarray(HEADER_BYTES)).toString()))
  } catch {
    return null
  }
}
