import { z } from 'zod'
import { FleetKeySchema } from '../roster/keys'
import { filesOf, type Knowledge } from '../roster/knowledge'
import { SignedSchema } from '../roster/statements'
import type { Self } from '../self'
import { openSealed, sealFor } from './boxes'
import { parseOpen } from './plain-files'
import {
  formOf,
  HEADER_BYTES,
  headerOf,
  openFile,
  sealFile,
  signFile,
  withoutSignature,
} from './sealed-files'

// What a device has written so far, and what it has read of the others. Around it, who can open
// it: a head alone is enough to read on.

// As many heads before it does a head name, and a device remember of its own.
export const HEADS_BEFORE = 100

export const HeadNameSchema = z.object({ number: z.int().positive(), name: z.string() })
export type HeadName = z.infer<typeof HeadNameSchema>

const HeadSchema = HeadNameSchema.extend({
  time: z.number(),
  before: z.array(HeadNameSchema),
  // Their names become paths.
  segments: z.array(
    z.object({ name: z.string().regex(/^[0-9a-z]+$/), length: z.int(), hash: z.string() }),
  ),
  read: z.record(z.string(), HeadNameSchema),
  // Files of others that it can't read (F5). Missing in older heads.
  unreadable: z.array(z.string()).optional(),
})
export type Head = z.infer<typeof HeadSchema>

const ContentSchema = HeadSchema.extend({
  statements: z.array(SignedSchema),
  keys: z.array(FleetKeySchema),
})
export type HeadContent = z.infer<typeof ContentSchema>

const EnvelopeSchema = z.object({
  // The key that the head is written under, sealed for each member.
  boxes: z.record(z.string(), z.base64()),
  // The statements of their additions, for those who can't open it any more.
  revoked: z.array(z.string()),
  // Whom these had added and who stays. Missing in older heads.
  staying: z.array(z.string()).optional(),
})
type Envelope = z.infer<typeof EnvelopeSchema>

export type ReadHead =
  | { kind: 'whole'; head: HeadContent }
  // Half written, damaged, foreign, or for others than this device.
  | { kind: 'broken' }
  // Written by a newer version of this program.
  | { kind: 'newer' }

const LENGTH_BYTES = 4

export function headPath(node: string): string {
  return `heads/${node}`
}

export function logFolder(node: string): string {
  return `logs/${node}`
}

export function sealHead(known: Knowledge, self: Self, head: Head): Buffer {
  const { fleet, statements, keys, roster } = known
  const path = headPath(self.node)
  const files = filesOf(known)
  const members = [...roster.members.values()].filter(({ isRevoked }) => !isRevoked)
  const boxes = members.map(({ node, keys }) => {
    const box = sealFor(keys.sealing, boxPurpose(fleet, path, node), files.keys[0]!)
    return [node, box.toString('base64')]
  })
  const envelope: Envelope = {
    boxes: Object.fromEntries(boxes),
    revoked: [...roster.revokedAdditions],
    staying: [...new Set(roster.stayingAdditions)],
  }
  const content: HeadContent = {
    ...head,
    statements: statements.map(({ text, signature }) => ({ text, signature })),
    keys,
  }
  const outside = Buffer.from(JSON.stringify(envelope))
  const length = Buffer.alloc(LENGTH_BYTES)
  length.writeUInt32BE(outside.length)
  const inside = sealFile(files, 'head', path, Buffer.from(JSON.stringify(content)))
  const file = Buffer.concat([headerOf('head'), length, outside, inside])
  return signFile(fleet, path, file, self.signingKey)
}

// Whose it is has to be checked by `isSignedBy`.
export function openHead(known: Knowledge, self: Self, node: string, signed: Uint8Array): ReadHead {
  const form = formOf('head', signed)
  if (form !== 'known') return { kind: form }
  const parts = headParts(signed)
  if (!parts) return { kind: 'broken' }
  const path = headPath(node)
  const files = filesOf(known)
  const box = parts.envelope.boxes[self.node]
  const purpose = boxPurpose(known.fleet, path, self.node)
  const key = box && openSealed(self.sealingKey, purpose, Buffer.from(box, 'base64'))
  if (key) files.keys.push(key)
  const opened = openFile(files, 'head', path, parts.inside)
  if (opened.kind !== 'whole') return opened
  try {
    return { kind: 'whole', head: ContentSchema.parse(JSON.parse(opened.content.toString())) }
  } catch {
    // Another program than this one wrote it: the logs of the others are read all the same.
    return { kind: 'broken' }
  }
}

// The additions that don't hold for the head's author, as far as somebody who can't open it can tell.
export function revokedBy({ statements }: Knowledge, signed: Uint8Array): string[] {
  const { revoked = [], staying } = headParts(signed)?.envelope ?? {}
  if (!staying) return revoked
  const fallen = statements.filter(
    ({ id, said }) =>
      said.kind === 'added' && said.by && revoked.includes(said.by) && !staying.includes(id),
  )
  return [...revoked, ...fallen.map(({ id }) => id)]
}

function headParts(signed: Uint8Array): { envelope: Envelope; inside: Uint8Array } | null {
  const file = Buffer.from(withoutSignature(signed))
  const start = HEADER_BYTES + LENGTH_BYTES
  if (file.length < start) return null
  const end = start + file.readUInt32BE(HEADER_BYTES)
  try {
    const envelope = EnvelopeSchema.parse(parseOpen(file.subarray(start, end)))
    return { envelope, inside: file.subarray(end) }
  } catch {
    return null
  }
}

function boxPurpose(fleet: string, path: string, node: string): string {
  return JSON.stringify(['zelkora head key', fleet, path, node])
}
