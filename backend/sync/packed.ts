/*
 * Turns record states into JSON text and back. On the way out the fields are split into values by
 * name and names grouped by stamp; on the way in each stamped name fetches its value again. Text
 * that this device kept is only parsed, while a line of a segment must also pass the schema.
 */
import { z } from 'zod'
import type { LiveState, RecordState, Tombstone, Value } from './merge'
import type { Stamps } from './stamps'

// A record as it is kept and sent: each stamp stands once, with the names of its fields.

const StampSchema = z.string().regex(/^[0-9a-z]{15}\.[0-9a-z]+$/)
const GroupedSchema = z.record(StampSchema, z.array(z.string()))
const SeenSchema = z.record(z.string(), StampSchema)
const ValueSchema = z.json()

const PackedSchema = z.object({
  live: z
    .object({
      values: z.record(z.string(), ValueSchema),
      stamps: GroupedSchema,
      text: z.object({ stamp: StampSchema, value: ValueSchema, seen: SeenSchema }).nullable(),
    })
    .nullable(),
  tombstone: z.object({ stamps: GroupedSchema, seen: SeenSchema }).nullable(),
})
type Packed = z.infer<typeof PackedSchema>

const LineSchema = z.tuple([z.string(), PackedSchema])

export function packState({ live, tombstone }: RecordState): string {
  return JSON.stringify({
    live: live && packLive(live),
    tombstone: tombstone && { stamps: grouped(tombstone.fields), seen: tombstone.seen },
  } satisfies Packed)
}

// What this device kept itself.
export function unpackState(text: string): RecordState {
  return unpack(JSON.parse(text) as Packed)
}

// One line of a segment. Its state is packed already.
export function recordLine(id: string, packedState: string): string {
  // The state goes in as it is, so it has to be what packState returned: JSON without line breaks,
  // which keeps each record on one line.
  return `[${JSON.stringify(id)},${packedState}]\n`
}

export function readRecordLine(line: string): { id: string; state: RecordState } {
  // Throws when the JSON or its shape is wrong, before anything is unpacked.
  const [id, packed] = LineSchema.parse(JSON.parse(line))
  return { id, state: unpack(packed) }
}

function packLive({ fields, text }: LiveState): Packed['live'] {
  const values: Record<string, Value> = {}
  const stamps: Stamps = {}
  for (const [name, field] of Object.entries(fields)) {
    values[name] = field.value
    stamps[name] = field.stamp
  }
  return { values, stamps: grouped(stamps), text }
}

function unpack({ live, tombstone }: Packed): RecordState {
  return {
    live: live && { fields: unpackFields(live), text: live.text },
    tombstone: tombstone && unpackTombstone(tombstone),
  }
}

function unpackFields({ values, stamps }: NonNullable<Packed['live']>): LiveState['fields'] {
  const fields: LiveState['fields'] = {}
  // The stamps decide which fields exist: a value without one is dropped, and a stamped name
  // without a value becomes null.
  for (const [name, stamp] of Object.entries(ungrouped(stamps))) {
    fields[name] = { stamp, value: values[name] ?? null }
  }
  return fields
}

function unpackTombstone({ stamps, seen }: NonNullable<Packed['tombstone']>): Tombstone {
  return { fields: ungrouped(stamps), seen }
}

/**
 * Fields changed together share a stamp: title and project under s1 and home under s2 give s1 with
 * two names and s2 with one.
 */
function grouped(stamps: Stamps): Record<string, string[]> {
  const groups: Record<string, string[]> = {}
  for (const [name, stamp] of Object.entries(stamps)) {
    groups[stamp] ??= []
    groups[stamp].push(name)
  }
  return groups
}

function ungrouped(groups: Record<string, string[]>): Stamps {
  // Were a name in two groups, the later one would win; grouped puts each name in just one.
  return Object.fromEntries(
    Object.entries(groups).flatMap(([stamp, names]) => names.map(name => [name, stamp])),
  )
}
