import { createServer } from 'node:net'
import { join } from 'node:path'
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises'
import Database from 'better-sqlite3-multiple-ciphers'
import { z } from 'zod'
import { requireOwnDatabase } from '../backend/disk/own-database'
import { mkdirSync, realPath, rmSync, statSync, truncateSync } from '../backend/disk/own-files'
import { placeOnMachine } from '../backend/home'
import { StoreError } from '../backend/store/open'
import { handOver, PATIENCE_MS, readText, TAKEN, type Wish } from './hand-over'
import { atSocket, opened, SOCKET_NAME } from './in-use.js'

const wishSchema: z.ZodType<Wish> = z.object({
  files: z.array(z.string()),
  address: z.string().nullable(),
  capture: z.boolean(),
  hasWindow: z.boolean(),
})

export interface Instance {
  // Wishes of later starts, from now on and those that came before. The answer is an address for a
  // browser, where no window shows what is wished for.
  onWish(listener: (wish: Wish) => Promise<string | null>): void
  // Wishes wait for it: then the program goes on, or has left.
  waitFor(decision: Promise<unknown>): void
  // Takes no more wishes: later starts wait for the end of this one and stay.
  leave(): void
  release(): void
}

// Only one process works on a home folder. The first one to lock it stays, every later
// one hands its wish over and gets null.
//
// The lock decides, not the socket: the system frees it when its process dies in
// whatever way, while a socket's file stays behind and two starts could each take the
// other's for such a leftover.
export async function claimInstance(home: string, wish: Wish): Promise<Instance | null> {
  for (const start = performance.now(); ; ) {
    const lock = tryLock(join(realPath(home), 'instance.lock'))
    if (lock) return listen(home, lock)
    if (await handOver(home, wish)) return null
    // The other one may be about to listen, or about to end.
    if (performance.now() - start > PATIENCE_MS) throw new StoreError('busy', home)
    await sleep(50)
  }
}

// Node can't lock files, SQLite can, on every system. The file stays empty.
function tryLock(path: string): Database.Database | null {
  removeContent(path)
  requireOwnDatabase(path)
  const lock = new Database(path, { timeout: 0 })
  try {
    // No second file beside the lock.
    lock.pragma('journal_mode = MEMORY')
    lock.exec('BEGIN EXCLUSIVE')
    return lock
  } catch (error) {
    lock.close()
    if (error instanceof Error && 'code' in error && error.code === 'SQLITE_BUSY') return null
    throw error
  }
}

// Whoever holds the lock keeps it: his file was empty, and stays the same one.
function removeContent(path: string): void {
  const file = statSync(path, { throwIfNoEntry: false })
  if (!file?.size || file.isDirectory()) return
  if (file.nlink > 1) rmSync(path)
  else truncateSync(path)
}

async function listen(home: string, lock: Database.Database): Promise<Instance> {
  const wishes: Wish[] = []
  let tell = async (wish: Wish): Promise<string | null> => {
    wishes.push(wish)
    return null
  }
  let decision: Promise<unknown> = Promise.resolve()

  const server = createServer({ allowHalfOpen: true }, socket => {
    readText(socket)
      .then(async text => {
        const wish = wishSchema.parse(JSON.parse(text))
        await decision
        // Whoever decided acts first.
        await nextTurn()
        if (!server.listening) throw new Error('Too late')
        const browserAddress = await tell(wish)
        socket.end(browserAddress ? `${TAKEN} ${browserAddress}` : TAKEN)
      })
      .catch(() => socket.destroy())
  })
  // Sticks and many disks in the network know no sockets. Nobody but the user can put one there, either.
  const place = placeOnMachine(home)
  try {
    mkdirSync(place, { mode: 0o700 })
    if (process.platform !== 'win32') rmSync(join(place, SOCKET_NAME), { force: true })
    await atSocket(place, path => opened(server.listen(path), 'listening'))
  } catch (error) {
    // A later start says that the store is in use.
    console.error('[instance]', error)
  }

  return {
    onWish(listener) {
      tell = listener
      for (const wish of wishes.splice(0)) void listener(wish)
    },
    waitFor(next) {
      decision = next.catch(() => {})
    },
    leave: () => void server.close(),
    release() {
      server.close()
      lock.close()
    },
  }
}
