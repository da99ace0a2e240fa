/*
 * The rows time `runCycle` on stores and storage folders on the local disk, without a program or a
 * window. An upload is held against reading, encrypting and writing as many bytes, a join against
 * writing the pages directly, and an idle exchange against the same one with fewer pages.
 * `writePages` fills the stores, `exchangeOf` and `newFleet` build what a cycle needs, and
 * `inFolder` owns the folder in which it all happens. Preparation stays outside the clock.
 */
import { createCipheriv, randomBytes } from 'node:crypto'
import {
  closeSync,
  copyFileSync,
  fsyncSync,
  mkdtempSync,
  openSync,
  rmSync,
  writeSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { randomId } from '../../backend/ids'
import { insertItem } from '../../backend/items/write'
import { unprotected } from '../../backend/keys/protection'
import { inTurns } from '../../backend/store/in-turns'
import { openStore } from '../../backend/store/open'
import type { Store } from '../../backend/store/store'
import { runCycle } from '../../backend/sync/cycle'
import type { Exchange } from '../../backend/sync/fleet'
import { foundFleet } from '../../backend/sync/joining/enter'
import { joinByOpenKey, storeOpenKey } from '../../backend/sync/joining/invitations'
import { folderStorage } from '../../backend/sync/storages/folder'
import { compare, type Figure, type Row } from './measure'

const SEGMENT_BYTES = 4 * 1024 * 1024

export const syncRows: Row[] = [
  {
    name: 'the first upload of 10,000 pages',
    against: 'reading them, and encrypting and writing as many bytes',
    aim: 2,
    measure: () => inFolder(measureUpload),
  },
  {
    name: 'a new device that joins 10,000 pages',
    against: 'writing them into a new store, in transactions as short',
    aim: 2,
    measure: () => inFolder(measureJoin),
  },
  {
    name: 'an exchange in which nothing changed, with 100,000 pages',
    against: 'the same with 100',
    aim: 1.2,
    measure: () =>
      inFolder(async folder => {
        const [large, small] = await Promise.all(
          [100_000, 100].map(async pages => {
            const path = join(folder, String(pages))
            const store = storeOf(`${path}.db`, pages)
            const exchange = await newFleet(store, path)
            // The first cycle uploads everything, so the timed ones find nothing new. Both
            // exchanges are kept for all rounds.
            await runCycle(exchange)
            return () => timeOf(() => runCycle(exchange))
          }),
        )
        return compare(large!, small!, 31)
      }),
  },
]

async function measureUpload(folder: string): Promise<Figure> {
  const full = join(folder, 'full.db')
  // Filled once and closed before its file is copied. Each round then starts from the same pages
  // that were never uploaded.
  storeOf(full, 10_000).close()
  let round = 0
  const newStore = () => {
    const path = join(folder, `${round++}.db`)
    copyFileSync(full, path)
    return openStore(path)
  }
  let sent = 0
  const ours = async () => {
    const store = newStore()
    // `newStore` has already raised `round`, so the store `0.db` goes with `storage 1`. A fresh
    // folder each time makes every upload a first one.
    const exchange = await newFleet(store, join(folder, `storage ${round}`))
    const { storage } = exchange
    // Set back after the fleet was founded, so it counts what the cycle itself writes. `bare`
    // takes its length from here and would write nothing if no upload had run before it.
    sent = 0
    const counted: Exchange = {
      ...exchange,
      storage: {
        ...storage,
        write(path, content) {
          sent += content.length
          return storage.write(path, content)
        },
      },
    }
    const time = await timeOf(() => runCycle(counted))
    store.close()
    return time
  }
  const bare = async () => {
    const store = newStore()
    const time = await timeOf(() => {
      store.all('SELECT items.*, body FROM items JOIN item_bodies ON item_id = items.id')
      writeEncrypted(join(folder, `bare ${round}`), sent)
    })
    store.close()
    return time
  }
  return compare(ours, bare, 5)
}

async function measureJoin(folder: string): Promise<Figure> {
  const shared = join(folder, 'storage')
  const home = await newFleet(storeOf(join(folder, 'home.db'), 10_000), shared)
  // The open key has to be in the storage before `joinByOpenKey` can use it. The upload happens
  // once, and each round joins the same folder with an empty store.
  await storeOpenKey(home)
  await runCycle(home)
  let round = 0
  const newStore = () => openStore(join(folder, `${round++}.db`))
  const ours = async () => {
    const exchange = exchangeOf(newStore(), shared)
    await joinByOpenKey(exchange)
    const time = await timeOf(() => runCycle(exchange))
    exchange.store.close()
    return time
  }
  const bare = async () => {
    const store = newStore()
    const pages = writePages(store, 10_000)
    // The generator does nothing until its first `next`, so the project and all pages are written
    // within the clock. The callback returns true as long as pages may be left.
    const time = await timeOf(() => inTurns(store, () => !pages.next().done))
    store.close()
    return time
  }
  return compare(ours, bare, 5)
}

function writeEncrypted(path: string, length: number): void {
  const key = randomBytes(32)
  const content = Buffer.alloc(SEGMENT_BYTES, 'word')
  // One file for each segment: 10 MiB become files of 4, 4 and 2 MiB, as `subarray` ends at the
  // buffer's end when more is left. A length of 0 writes none.
  for (let at = 0; at < length; at += SEGMENT_BYTES) {
    // GCM must not use a nonce twice with the same key, hence a new one for each segment.
    const cipher = createCipheriv('aes-256-gcm', key, randomBytes(12))
    const file = openSync(`${path} ${at}`, 'w')
    writeSync(file, cipher.update(content.subarray(0, length - at)))
    fsyncSync(file)
    closeSync(file)
  }
}

export async function newFleet(store: Store, folder: string): Promise<Exchange> {
  const exchange = exchangeOf(store, folder)
  await foundFleet(exchange)
  return exchange
}

export function exchangeOf(store: Store, folder: string): Exchange {
  return {
    store,
    storage: folderStorage(folder),
    randomId,
    protection: unprotected,
    now: Date.now,
    resting: new Map(),
    emit: () => {},
    onReceived: () => {},
    onRead: () => {},
    onSent: () => {},
    settleIn: () => {},
    log: {
      // A logged error ends the benchmark; otherwise a cycle that failed early could pass for a
      // fast one.
      error(_area, error) {
        throw error
      },
    },
  }
}

function storeOf(path: string, pages: number): Store {
  const store = openStore(path)
  // The loop has no body: stepping through the generator is what writes the pages.
  store.write(() => {
    for (const _page of writePages(store, pages));
  })
  return store
}

/**
 * Yields after each page, so that the caller decides how many are written at a time. Bodies have 1
 * to 20 paragraphs in turn: page 0 gets 1, page 19 gets 20 and page 20 gets 1 again.
 */
function* writePages(store: Store, count: number): Generator<void> {
  const time = new Date().toISOString()
  store.run(
    `INSERT INTO projects (id, name, status, color, sort_order, created_at, updated_at)
     VALUES ('bench', 'Замер', 'active', '', 0, ?, ?)`,
    time,
    time,
  )
  const context = { store, now: () => new Date() }
  const text = '<p>Обычный абзац заметки с несколькими словами о том, что было сегодня.</p>'
  for (let number = 0; number < count; number++) {
    insertItem(context, {
      type: 'note',
      title: `Запись ${number}`,
      project_id: 'bench',
      status: 'todo',
      priority: 'medium',
      body: text.repeat(1 + (number % 20)),
    })
    yield
  }
}

/**
 * `await` takes plain values too, so this times synchronous and asynchronous work alike.
 */
export async function timeOf(work: () => unknown): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

async function inFolder(measure: (folder: string) => Promise<Figure>): Promise<Figure> {
  const folder = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
  try {
    return await measure(folder)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
