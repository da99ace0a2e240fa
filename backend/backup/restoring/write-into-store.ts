import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Basis } from '../../basis'
import { rm } from '../../disk/own-files'
import { bringWords } from '../../search/bring-words'
import { FollowingCopy } from '../../store/following-copy'
import { openStore } from '../../store/open'
import type { ChangedRow } from '../../store/row-notes'
import type { Store } from '../../store/store'
import { kindNamed, kindNames } from '../../store/synced-tables'
import { copyDatabase } from '../archive-work'
import { Refusal } from '../refusal'
import { enterDatabase, type RestoreNeeds } from './restore-image'

// Both change a copy of the database and then use that one.

// When the present one was written to meanwhile, all is done again: an answered save must not get
// lost.
export async function replaceContent<T>(
  context: RestoreNeeds,
  path: string,
  write: (next: Basis) => Generator<void, T>,
): Promise<T> {
  const { backups, home, search, store } = context
  for (let round = 0; round < 5; round++) {
    if (!(await backups.mayReplaceStore())) throw new Refusal('backupRestore.unsaved')
    const before = changesOf(store)
    await rm(path, { force: true })
    await copyDatabase({ path: home.database, key: store.key }, path)
    const next = openStore(path, store.key)
    let written: T
    try {
      written = await inSlices(next, write({ ...context, store: next }))
    } finally {
      next.close()
    }
    // What was typed meanwhile is a change too.
    await backups.mayReplaceStore()
    await search.close()
    if (changesOf(store) !== before) continue
    enterDatabase(context, path)
    return written
  }
  throw new Refusal('backupRestore.busy')
}

export interface Merge<T> {
  // Everything but these items, and what needs items.
  writeMost(next: Basis, held: ReadonlySet<string>): Generator<void, T>
  // The rest, while everybody waits.
  writeRest(next: Basis, held: ReadonlySet<string>, most: T): Generator<void, T>
}

// Each has fewer surprises than the one before.
const ROUNDS = 20

// The copy is made once, and follows what others write in the store meanwhile. Where that are rows
// which the merge has written too, it is taken back and done again; the items that somebody is working
// on come last.
export async function mergeContent<T>(
  context: RestoreNeeds,
  path: string,
  { writeMost, writeRest }: Merge<T>,
): Promise<T> {
  const { backups, home, search, store } = context
  if (!(await backups.mayReplaceStore())) throw new Refusal('backupRestore.unsaved')
  const notes = store.noteRows()
  const late = new Set<string>()
  const noteLate = (copy: Store, changed: readonly ChangedRow[]) => {
    for (const { key, table } of changed) {
      const sql = 'SELECT id FROM items WHERE row = ?'
      const item = table === 'items' && copy.get<{ id: string }>(sql, ...key)
      if (item) late.add(item.id)
    }
  }
  const follower = (look: typeof noteLate) =>
    new FollowingCopy({ path, key: store.key }, notes, (copy, changed) => {
      look(copy, changed)
      return bringWords(copy, changed)
    })
  try {
    await copyDatabase({ path: home.database, key: store.key }, path)
    for (let round = 0; round < ROUNDS; round++) {
      // Later there are also the rows that are taken back.
      await using(follower(round === 0 ? noteLate : () => {}), async copy => {
        await catchUp(copy)
        copy.finish()
      })
      const held = new Set(late)
      const { most, rows } = await writeNoted(context, path, next => writeMost(next, held))
      let isTouched = false
      const look: typeof noteLate = (copy, changed) => {
        isTouched ||= changed.some(row => places.has(row.table) || rows.has(nameOf(row)))
        noteLate(copy, changed)
      }
      const written = await using(follower(look), async copy => {
        await catchUp(copy)
        // What was typed meanwhile is a change too.
        await backups.mayReplaceStore()
        await search.close()
        // From here on nobody else has a turn.
        copy.finish()
        if (isTouched) return null
        const rest = writeAtOnce(context, path, next => writeRest(next, held, most))
        enterDatabase(context, path)
        return { rest }
      })
      if (written) return written.rest
      await inSlices(store, notes.add(rows.values()))
    }
    throw new Refusal('backupRestore.busy')
  } finally {
    notes.end()
  }
}

// Where others write too, it is done again: what they changed there is lost otherwise.
const places = new Set(
  kindNames.flatMap(name => {
    const { isPlace, table } = kindNamed(name)
    return isPlace ? table : []
  }),
)

const nameOf = ({ key, table }: ChangedRow) => `${table} ${JSON.stringify(key)}`

async function using<T>(copy: FollowingCopy, use: (copy: FollowingCopy) => Promise<T>): Promise<T> {
  try {
    return await use(copy)
  } finally {
    copy.close()
  }
}

// Until what is left can be brought at once.
async function catchUp(copy: FollowingCopy): Promise<void> {
  for (let turn = 0; turn < ROUNDS; turn++) if (await copy.follow()) return
}

// Answers also which rows that changed.
async function writeNoted<T>(
  context: RestoreNeeds,
  path: string,
  write: (next: Basis) => Generator<void, T>,
): Promise<{ most: T; rows: ReadonlyMap<string, ChangedRow> }> {
  const next = openStore(path, context.store.key)
  try {
    const notes = next.noteRows()
    const most = await inSlices(next, write({ ...context, store: next }))
    const rows = new Map<string, ChangedRow>()
    await inSlices(
      next,
      (function* () {
        for (const row of notes.take()) {
          rows.set(nameOf(row), row)
          yield
        }
      })(),
    )
    return { most, rows }
  } finally {
    next.close()
  }
}

function writeAtOnce<T>(
  context: RestoreNeeds,
  path: string,
  write: (next: Basis) => Generator<void, T>,
): T {
  const next = openStore(path, context.store.key)
  try {
    return next.write(() => {
      const work = write({ ...context, store: next })
      for (;;) {
        const step = work.next()
        if (step.done) return step.value
      }
    })
  } finally {
    next.close()
  }
}

const SLICE_MS = 30

async function inSlices<T>(store: Store, work: Generator<void, T>): Promise<T> {
  for (;;) {
    const step = store.write(() => {
      const end = performance.now() + SLICE_MS
      for (;;) {
        const next = work.next()
        if (next.done || performance.now() > end) return next
      }
    })
    if (step.done) return step.value
    await nextTurn()
  }
}

// Grows with each row that was written.
function changesOf(store: Store): number {
  return store.get<{ changes: number }>('SELECT total_changes() AS changes')?.changes ?? 0
}
