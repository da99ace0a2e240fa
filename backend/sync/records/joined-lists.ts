import { boardSettingsOf, writeBoardSettings } from '../../settings/settings'
import type { Store } from '../../store/store'
import type { Value } from '../merge'
import {
  asWritten,
  changeList,
  type Entries,
  type Entry,
  isSameList,
  type List,
  withOwnEntries,
} from '../merge-lists'
import { makeStamp } from '../self'
import { timeOf } from '../stamps'
import { earlierLists, keepEarlierList, OWN } from './earlier-lists'
import { listIn } from './lists'
import type { Local } from './news'
import { PRIORITIES, settingOf } from './settings'
import { stampRecord, writeSetting } from './stamp-changes'
import { recordState } from './state'
import { listNames, writeList } from './stored-lists'

// J6. The columns and levels of priority that somebody had made on a device before it joined. The fleet's
// take their place, and once everything is read his own come back among them: only then it shows which of
// them the fleet had before and took out. One that the others call the same is theirs from then on, and so
// is the column of what is done.

const COLUMNS = settingOf('folder')!

// Inside the write by which it joins.
export function rememberOwnLists(store: Store): void {
  for (const id of [COLUMNS, PRIORITIES]) {
    const fields = recordState(store, id)?.live?.fields ?? {}
    for (const name of listNames(id, fields)) {
      const own = listIn(store, id, fields, name)
      if (own && timeOf(own.stamp) === 0) keepEarlierList(store, id, `${OWN}${name}`, own)
    }
  }
}

// To be called when everything was read.
export function bringOwnLists(local: Local): void {
  const { store } = local
  const kept = store.all<{ record: string; field: string }>(
    `SELECT record, field FROM sync_lists WHERE field GLOB '${OWN}*'`,
  )
  if (kept.length === 0) return
  store.write(() => {
    for (const { record, field } of kept) {
      for (const { list } of earlierLists(store, record, field)) {
        bringList(local, record, field.slice(OWN.length), list)
      }
      store.run('DELETE FROM sync_lists WHERE record = ? AND field = ?', record, field)
    }
  })
}

function bringList(local: Local, record: string, name: string, own: List): void {
  const { now, store } = local
  stampRecord(local, record)
  const fields = { ...recordState(store, record)?.live?.fields }
  const before = listIn(store, record, fields, name)
  if (!before) return
  local.news.items()
  const theirs = before.list.entries
  const both = withOwnEntries(before.list, own)
  for (const [id, entry] of both) {
    const twin = theirs.has(id) ? null : twinOf(record, id, entry, own.entries, theirs)
    if (!twin) continue
    both.delete(id)
    replaceInItems(store, record, id, twin)
  }
  const stamp = makeStamp(store, now().getTime())
  const entries = record === COLUMNS ? withEndsOf(theirs, both) : both
  const list = asWritten(changeList(before.list, entries, stamp), stamp)
  if (timeOf(before.stamp) > 0 && isSameList(list, before.list)) return
  writeList(record, fields, name, list, stamp)
  writeSetting(store, record, fields)
}

function twinOf(
  record: string,
  id: string,
  { label }: Entry,
  own: Entries,
  theirs: Entries,
): string | undefined {
  if (record === COLUMNS && id === lastOf(own)) return lastOf(theirs)
  const nameOf = (value: Value | undefined) => String(value).trim().toLowerCase()
  return [...theirs].find(([, entry]) => nameOf(entry.label) === nameOf(label))?.[0]
}

const lastOf = (entries: Entries) => [...entries.keys()].at(-1)

// What stood in the one stands in the other from now on.
function replaceInItems(store: Store, record: string, id: string, twin: string): void {
  const field = record === COLUMNS ? 'status' : 'priority'
  store.run(`UPDATE items SET ${field} = ? WHERE ${field} = ?`, twin, id)
  const chosen = Object.entries(boardSettingsOf(store).kanbanColumnsByProject ?? {})
  if (record !== COLUMNS || chosen.length === 0) return
  const replaced = chosen.map(([project, ids]) => {
    const columns = new Set(ids.map(each => (each === id ? twin : each)))
    return [project, [...columns]]
  })
  writeBoardSettings(store, { kanbanColumnsByProject: Object.fromEntries(replaced) })
}

// The first column takes what is new, and the last one what is done.
function withEndsOf(before: Entries, entries: Entries): Entries {
  const ids = [...before.keys()]
  const [first, last] = [ids[0], lastOf(before)]
  const place = (id: string) => (id === last ? 2 : id === first ? 0 : 1)
  return new Map([...entries].sort(([one], [other]) => place(one) - place(other)))
}
