import type { ParsedPayloadOf } from '../../shared/channels/channel'
import { DRAFT_PLACES, REPORT_PLACES, type sessionChannels } from '../../shared/channels/session'
import { mergeChanges, type Sides } from '../../shared/merging/merge-changes'
import { mergeTexts } from '../../shared/merging/merge-texts'
import type { Store } from '../store/store'

type Place = ParsedPayloadOf<(typeof sessionChannels)['session:keep-place']>

// What the window remembers, as it wrote it.

const ROW = 'places'

export function readPlaces(store: Store): Record<string, string> {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', ROW)
  // Nothing but `keepPlace` writes it.
  return row ? (JSON.parse(row.value) as Record<string, string>) : {}
}

// A report about the program isn't the store's, and may be why that is replaced.
export function keepReport(present: Store, next: Store): void {
  const isReport = ([key]: [string, string]) => key.startsWith(REPORT_PLACES)
  const report = Object.fromEntries(Object.entries(readPlaces(present)).filter(isReport))
  if (Object.keys(report).length > 0) writePlaces(next, { ...readPlaces(next), ...report })
}

// Each opened page changes it, and none may wait for the disk.
export function keepPlace(store: Store, { key, text, began }: Place): void {
  store.writeBehind(() => {
    const places = readPlaces(store)
    const stored = places[key]
    const isKnown = began === undefined || !stored || stored === began
    const join = key.startsWith(DRAFT_PLACES) ? joinDrafts : joinRecords
    const next = isKnown ? text : join({ began, mine: text, stored })
    writePlaces(store, { ...places, [key]: next || undefined })
  })
}

// Most are records, of boards, pages or panels. Of any other text the later one holds.
function joinRecords({ began, mine, stored }: Sides<string>): string {
  try {
    const [before, own, other] = [began || 'null', mine, stored].map(text => JSON.parse(text))
    return JSON.stringify(mergeChanges({ began: before, mine: own, stored: other }))
  } catch {
    return mine
  }
}

// What was typed in the same field of two windows stands there line by line.
function joinDrafts({ began, mine, stored }: Sides<string>): string {
  // Its last answer was lost on the way.
  if (mine.includes(stored)) return mine
  const joined = mergeTexts(began, mine, stored, 'text') ?? `${stored}\n${mine}`
  return joined.replace(/^\n+|\n+$/g, '')
}

function writePlaces(store: Store, places: Record<string, string | undefined>): void {
  store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', ROW, JSON.stringify(places))
}
