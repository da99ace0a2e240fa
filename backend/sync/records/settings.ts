import { DEFAULT_SPACE_ID } from '../../../shared/projects/spaces'
import type { Store } from '../../store/store'
import { type KindName, kindNamed, syncedSettings } from '../../store/synced-tables'
import { isSameValue, type LiveState, type Value } from '../merge'
import { ownId } from './kinds'
import { isInTable } from './state'

// The settings of the board that belong to the data. In two of them each space or project is a
// field of its own; the third is one.

const SETTING = 'setting/'
export const WHOLE = 'value'
const maps: ReadonlyMap<string, KindName> = new Map([
  ['kanbanBySpace', 'folder'],
  ['kanbanColumnsByProject', 'project'],
])

export const PRIORITIES = `${SETTING}priorities`

export const settingIds = syncedSettings.map(key => `${SETTING}${key}`)

// The one with a field for each place of this kind.
export function settingOf(kind: KindName): string | null {
  for (const [key, each] of maps) if (each === kind) return `${SETTING}${key}`
  return null
}

// Of all fields that it can have here, also where nobody has changed any.
export function fieldNames(store: Store, id: string): string[] {
  const kind = maps.get(ownId(id))
  if (!kind) return [WHOLE]
  const places = store.all<{ id: string }>(`SELECT id FROM ${kindNamed(kind).table}`)
  return [...(kind === 'folder' ? [DEFAULT_SPACE_ID] : []), ...places.map(place => place.id)]
}

// D2. The columns of a space or project are shown while it stands, and come back with it.
export function isShown(store: Store, id: string, name: string): boolean {
  const kind = maps.get(ownId(id))
  return !kind || name === DEFAULT_SPACE_ID || isInTable(store, `${kind}/${name}`)
}

// Beside the list in the field `name` those of its entries (docs/sync.md: E1).
const STAMPS = '/stamps'

export function stampsField(name: string): string {
  return `${name}${STAMPS}`
}

export function isStampsField(name: string): boolean {
  return name.endsWith(STAMPS)
}

const FIELD = 'field:'

// One of its fields, among what `sync_changes` notes of a setting.
export function fieldNote(name: string): string {
  return FIELD + encodeURIComponent(name)
}

export function fieldsIn(notes: ReadonlySet<string>): string[] {
  return [...notes].flatMap(note =>
    note.startsWith(FIELD) ? [decodeURIComponent(note.slice(FIELD.length))] : [],
  )
}

export function isSetting(id: string): boolean {
  return id.startsWith(SETTING)
}

export function readSetting(store: Store, id: string): Record<string, Value> {
  const key = ownId(id)
  const row = store.get<{ value: string }>('SELECT value FROM store_settings WHERE key = ?', key)
  if (!row) return {}
  const value: Value = JSON.parse(row.value)
  // Only a map is ever stored under the names of the maps.
  return maps.has(key) ? (value as Record<string, Value>) : { [WHOLE]: value }
}

export function showSetting(store: Store, id: string, { fields }: LiveState): void {
  const key = ownId(id)
  const values = Object.entries(fields).flatMap(([name, { value }]) =>
    value === null || isStampsField(name) || !isShown(store, id, name)
      ? []
      : [[name, value] as const],
  )
  if (isSameValue(readSetting(store, id), Object.fromEntries(values))) return
  const setting: Value | undefined = maps.has(key)
    ? Object.fromEntries(values)
    : fields[WHOLE]?.value
  if (values.length === 0) store.run('DELETE FROM store_settings WHERE key = ?', key)
  else {
    store.run(
      `INSERT INTO store_settings (key, value) VALUES (?, ?)
       ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
      key,
      JSON.stringify(setting),
    )
  }
}
