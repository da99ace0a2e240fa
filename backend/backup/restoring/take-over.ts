import type { Home } from '../../home'
import { openStore, StoreError } from '../../store/open'
import type { Store } from '../../store/store'
import { noteBroughtBack } from '../../sync/restored'
import { IMAGES_PROTECTED } from '../secrets/protect-image'
import { keepChosen, remembered } from './chosen-here'
import { keepAccess } from './keep-access'
import { schemaOf } from './restore-image'

interface Code {
  type: string
  name: string
  sql: string
}

// For a restored store that only its password could open: what is looked at before others take
// their place is made up for now. A trigger of somebody else's would run with every write, and who
// had access to the store when it was backed up may have lost it since.
export function takeOver(store: Store, home: Home): void {
  const empty = openStore(':memory:')
  try {
    store.write(() => {
      const wanted = codeOf(empty)
      for (const { type, name, sql } of codeOf(store)) {
        if (wanted.some(own => own.name === name && own.sql === sql)) continue
        store.run(`DROP ${type} "${name.replaceAll('"', '""')}"`)
      }
      const present = new Set(codeOf(store).map(({ name }) => name))
      for (const { name, sql } of wanted) if (!present.has(name)) store.run(sql)
      // What a column is by default, or follows in another table, can write as well as a trigger.
      if (schemaOf(store) !== schemaOf(empty)) throw new StoreError('damaged', home.database)
      keepAccess(empty, store)
      keepChosen(store, remembered(home))
      noteBroughtBack(store)
      // Others can have been made without a password since.
      store.run('DELETE FROM meta WHERE key = ?', IMAGES_PROTECTED)
    })
  } finally {
    empty.close()
  }
}

function codeOf(store: Store): Code[] {
  return store.all<Code>(
    "SELECT type, name, sql FROM sqlite_schema WHERE type IN ('trigger', 'view')",
  )
}
