import { z } from 'zod'
import {
  bothEdits,
  isSameValue,
  type LiveState,
  type RecordState,
  type Tombstone,
  type Value,
} from '../merge'
import { later, madeBy, nodeOf, type Stamp, type Stamps } from '../stamps'

// A record as it is kept and sent: each stamp stands once, with the names of its fields.

const StampSchema = z.string().regex(/^[0-9a-z]{15}\.[0-9a-z]+$/)
const GroupedSchema = z.record(StampSchema, z.array(z.string()))
const SeenSchema = z.record(z.string(), StampSchema)
const EditsSchema = z.record(z.string(), z.tuple([StampSchema.or(z.literal('')), StampSchema]))
// It was JSON: nothing else can be in it.
const ValueSchema = z.custom<Value>(value => value !== undefined)

const PackedSchema = z.object({
  live: z
    .object({
      values: z.record(z.string(), ValueSchema),
      stamps: GroupedSchema,
      text: z
        .object({
          stamp: StampSchema,
          value: ValueSchema,
          seen: SeenSchema,
          without: EditsSchema.optional(),
          merges: z.number().optional(),
          isRestored: z.boolean().optional(),
        })
        .nullable(),
    })
    .nullable(),
  tombstone: z.object({ stamps: GroupedSchema, seen: SeenSchema }).nullable(),
})
type Sent = z.infer<typeof PackedSchema>
type SentLive = NonNullable<Sent['live']>
type Text = NonNullable<SentLive['text']>

// As it is kept: what stands elsewhere in the store is left out.
interface PackedLive extends Omit<SentLive, 'text'> {
  text: (Omit<Text, 'value'> & { value?: Value | undefined }) | null
}
interface Packed extends Omit<Sent, 'live'> {
  live: PackedLive | null
}

const LineSchema = z.tuple([z.string(), PackedSchema])

// What stands elsewhere in the store already, by the name of the field.
export interface KnownValues {
  fields: Record<string, Value>
  text: Value | null
}

// The known values are left out.
export function packState({ live, tombstone }: RecordState, known?: KnownValues | null): string {
  return JSON.stringify({
    live: live && packLive(live, known),
    tombstone: tombstone && { stamps: grouped(tombstone.fields), seen: tombstone.seen },
  } satisfies Packed)
}

// What this device kept itself. A value that is missing there is the known one.
export function unpackState(text: string, known?: KnownValues | null): RecordState {
  return unpack(JSON.parse(text) as Packed, known)
}

// One line of a segment.
export function recordLine(id: string, state: RecordState): string {
  return `[${JSON.stringify(id)},${packState(state)}]\n`
}

export function readRecordLine(line: string): { id: string; state: RecordState } {
  const [id, packed] = LineSchema.parse(JSON.parse(line))
  return { id, state: unpack(packed) }
}

// N2. What the old node did after `since` was done by the new one.
export function renameNode(text: string, oldNode: string, newNode: string, since: Stamp): string {
  const { live, tombstone } = JSON.parse(text) as Packed
  const renamed = (stamp: Stamp) =>
    nodeOf(stamp) === oldNode && stamp > since ? madeBy(newNode, stamp) : stamp
  const renamedKeys = (groups: Record<Stamp, string[]>) =>
    Object.fromEntries(Object.entries(groups).map(([stamp, names]) => [renamed(stamp), names]))
  const renamedSeen = ({ [oldNode]: last = '', ...seen }: Stamps): Stamps => {
    if (last <= since) return last ? { ...seen, [oldNode]: last } : seen
    // The new identity can have written already.
    const own = later(seen[newNode], renamed(last))
    return { ...seen, [newNode]: own, ...(since && { [oldNode]: since }) }
  }
  const renamedWithout = (without: Text['without']) => {
    const [, last] = without?.[oldNode] ?? []
    return last ? bothEdits(without, { [newNode]: ['', renamed(last)] }) : without
  }
  return JSON.stringify({
    live: live && {
      ...live,
      stamps: renamedKeys(live.stamps),
      text: live.text && {
        ...live.text,
        stamp: renamed(live.text.stamp),
        seen: renamedSeen(live.text.seen),
        without: renamedWithout(live.text.without),
      },
    },
    tombstone: tombstone && {
      stamps: renamedKeys(tombstone.stamps),
      seen: renamedSeen(tombstone.seen),
    },
  } satisfies Packed)
}

function packLive({ fields, text }: LiveState, known?: KnownValues | null): Packed['live'] {
  const values: Record<string, Value> = {}
  const stamps = noGroups()
  for (const [name, { stamp, value }] of Object.entries(fields)) {
    if (!known || !isSameValue(value, known.fields[name])) values[name] = value
    addTo(stamps, stamp, name)
  }
  const isKnown = text && known && isSameValue(text.value, known.text)
  return {
    values,
    stamps,
    text: isKnown ? { ...text, value: undefined } : text,
  }
}

function unpack({ live, tombstone }: Packed, known?: KnownValues | null): RecordState {
  return {
    live: live && { fields: unpackFields(live, known), text: unpackText(live, known) },
    tombstone: tombstone && unpackTombstone(tombstone),
  }
}

function unpackFields(
  { values, stamps }: PackedLive,
  known?: KnownValues | null,
): LiveState['fields'] {
  const fields: LiveState['fields'] = {}
  for (const [stamp, names] of Object.entries(stamps)) {
    for (const name of names) {
      const value = Object.hasOwn(values, name) ? values[name] : known?.fields[name]
      fields[name] = { stamp, value: value ?? null }
    }
  }
  return fields
}

function unpackText({ text }: PackedLive, known?: KnownValues | null): LiveState['text'] {
  return text && { ...text, value: text.value === undefined ? (known?.text ?? null) : text.value }
}

function unpackTombstone({ stamps, seen }: NonNullable<Packed['tombstone']>): Tombstone {
  return { fields: ungrouped(stamps), seen }
}

export function grouped(stamps: Stamps): Record<string, string[]> {
  const groups = noGroups()
  for (const [name, stamp] of Object.entries(stamps)) addTo(groups, stamp, name)
  return groups
}

// Without a prototype it is a table: otherwise the engine would make a class for each stamp.
function noGroups(): Record<Stamp, string[]> {
  return Object.create(null)
}

function addTo(groups: Record<string, string[]>, stamp: Stamp, name: string): void {
  const names = groups[stamp]
  if (names) names.push(name)
  else groups[stamp] = [name]
}

export function ungrouped(groups: Record<string, string[]>): Stamps {
  return Object.fromEntries(
    Object.entries(groups).flatMap(([stamp, names]) => names.map(name => [name, stamp])),
  )
}
