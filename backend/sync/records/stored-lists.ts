import { DEFAULT_KANBAN_SETTINGS } from '../../../shared/board/columns'
import { normalizePrioritySettings } from '../../../shared/board/priorities'
import { normalizeLabelPalette } from '../../../shared/projects/label-palette'
import { readLayout, spaceColumns } from '../../kanban/boards'
import { boardSettingsOf } from '../../settings/settings'
import type { Store } from '../../store/store'
import { type EntryKey, kindNamed } from '../../store/synced-tables'
import { grouped, ungrouped } from '../log/packed'
import type { LiveState, Value } from '../merge'
import type { Entries, Entry, List } from '../merge-lists'
import type { Stamp, Stamps } from '../stamps'
import { kindOf, ownId } from './kinds'
import { isSetting, isStampsField, stampsField } from './settings'

// How lists stand in records (docs/sync.md: E1). In a column's value the stamps of the entries stand
// beside the list: so a lock seals both. The value of a setting is what the program reads: there they
// are a field of their own, which counts as long as it has the stamp of the list.

export type Fields = LiveState['fields']

export interface StoredList {
  entries: Entries
  // null: a program wrote it that knows none.
  stamps: Stamps | null
}

interface Form {
  key: EntryKey
  // Nothing: it is sealed, or a newer program wrote it.
  entriesIn(value: Value): readonly Entry[] | undefined
  valueOf(entries: Entry[]): Value
}

const settings: Readonly<Record<string, Form>> = {
  kanbanBySpace: {
    key: 'id',
    entriesIn: value => (value as { columns?: Entry[] }).columns,
    valueOf: columns => ({ columns }),
  },
  kanbanColumnsByProject: {
    key: 'id',
    entriesIn: value => (value as string[]).map(id => ({ id })),
    valueOf: columns => columns.map(({ id }) => id!),
  },
  priorities: {
    key: 'id',
    entriesIn: value => (value as { levels?: Entry[] }).levels,
    valueOf: levels => ({ levels }),
  },
}

function formOf(id: string, name: string): Form | undefined {
  if (isSetting(id)) return settings[ownId(id)]
  const kind = kindOf(id)
  const key = kind && kindNamed(kind).lists?.[name]
  if (!key) return undefined
  return {
    key,
    entriesIn: value => {
      const text = (value as Columns)[name]
      return typeof text === 'string' ? JSON.parse(text) : undefined
    },
    valueOf: entries => ({ [name]: JSON.stringify(entries) }),
  }
}

type Columns = Record<string, Value>

// What is shown as long as nobody has changed the list.
const unchanged: Readonly<Record<string, (store: Store, name: string) => readonly object[]>> = {
  label_palette: () => normalizeLabelPalette(null),
  kanbanBySpace: () => DEFAULT_KANBAN_SETTINGS.columns,
  priorities: () => normalizePrioritySettings(null).levels,
  kanbanColumnsByProject: (store, project) => {
    const layout = readLayout({ store, settings: { get: () => boardSettingsOf(store) } })
    return spaceColumns(layout, project).columns.map(({ id }) => ({ id }))
  },
}

export function listNames(id: string, fields: Fields): string[] {
  if (isSetting(id)) return Object.keys(fields).filter(name => !isStampsField(name))
  const kind = kindOf(id)
  return kind ? Object.keys(kindNamed(kind).lists ?? {}) : []
}

// null: it is no list, or none that this program can read.
export function readList(id: string, fields: Fields, name: string): StoredList | null {
  const { stamp, value = null } = fields[name] ?? {}
  const form = formOf(id, name)
  const entries = value === null ? undefined : form?.entriesIn(value)
  if (!form || !entries) return null
  const beside = fields[stampsField(name)]
  const stamps = isSetting(id)
    ? beside?.stamp === stamp && beside?.value
    : (value as Columns).stamps
  return {
    entries: entriesById(form.key, entries),
    stamps: stamps ? ungrouped(stamps as Record<Stamp, string[]>) : null,
  }
}

export function writeList(
  id: string,
  fields: Fields,
  name: string,
  list: List,
  stamp: Stamp,
): void {
  // The same stamps give the same text on every device.
  const sorted = Object.entries(list.stamps).sort(([one], [other]) => (one < other ? -1 : 1))
  const stamps = { ...grouped(Object.fromEntries(sorted)) }
  const value = formOf(id, name)!.valueOf([...list.entries.values()])
  if (isSetting(id)) {
    fields[name] = { stamp, value }
    fields[stampsField(name)] = { stamp, value: stamps }
  } else fields[name] = { stamp, value: { ...(value as Columns), stamps } }
}

// Nothing is stored. Of the columns that a project shows that says: all of them, and somebody chose it.
export function isUnchanged(id: string, fields: Fields, name: string): boolean {
  const value = fields[name]?.value
  if (isSetting(id)) return value === null && ownId(id) !== 'kanbanColumnsByProject'
  return (value as Columns | undefined)?.[name] === null
}

// null: it begins empty.
export function unchangedList(store: Store, id: string, name: string): Entries | null {
  const entries = unchanged[isSetting(id) ? ownId(id) : name]?.(store, name)
  const form = formOf(id, name)
  return form && entries ? entriesById(form.key, entries as Entry[]) : null
}

const idOf: Record<EntryKey, (entry: Entry) => string> = {
  id: ({ id }) => String(id),
  name: ({ name }) => String(name).trim().toLowerCase(),
}

function entriesById(key: EntryKey, entries: readonly Entry[]): Entries {
  const byId = new Map<string, Entry>()
  for (const entry of entries) {
    let id = idOf[key](entry)
    // Old lists can hold one twice.
    while (byId.has(id)) id += '+'
    byId.set(id, entry)
  }
  return byId
}
