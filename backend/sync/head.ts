import type { KeyObject } from 'node:crypto'
import { z } from 'zod'
import type { Exchange } from './fleet'
import { type Opened, openSigned, sealFile, signFile } from './sealed-files'

// What a device has written so far, and what it has read of the others.

// As many heads before it does a head name, and a device remember of its own.
export const HEADS_BEFORE = 100

const HeadNameSchema = z.object({ number: z.int().positive(), name: z.string() })
export type HeadName = z.infer<typeof HeadNameSchema>

const HeadSchema = HeadNameSchema.extend({
  time: z.number(),
  before: z.array(HeadNameSchema),
  // Their names become paths.
  segments: z.array(
    z.object({ name: z.string().regex(/^[0-9a-z]+$/), length: z.int(), hash: z.string() }),
  ),
  read: z.record(z.string(), HeadNameSchema),
})
export type Head = z.infer<typeof HeadSchema>

export function headPath(node: string): string {
  return `heads/${node}`
}

export function logFolder(node: string): string {
  return `logs/${node}`
}

export function sealHead({ fleet }: Exchange, node: string, head: Head, key: KeyObject): Buffer {
  const path = headPath(node)
  const content = Buffer.from(JSON.stringify(head))
  return signFile(fleet, path, sealFile(fleet, 'head', path, content), key)
}

export type ReadHead = { kind: 'whole'; head: Head } | Exclude<Opened, { kind: 'whole' }>

export async function readHead(
  { fleet, storage }: Exchange,
  node: string,
  publicKey: KeyObject,
): Promise<ReadHead | { kind: 'missing' }> {
  const path = headPath(node)
  const file = await storage.read(path)
  if (!file) return { kind: 'missing' }
  const opened = openSigned(fleet, 'head', path, file, publicKey)
  if (opened.kind !== 'whole') return opened
  try {
    return { kind: 'whole', head: HeadSchema.parse(JSON.parse(opened.content.toString())) }
  } catch {
    // Another program than this one wrote it: the logs of the others are read all the same.
    return { kind: 'broken' }
  }
}
