import { createHash, randomUUID } from 'node:crypto'
import { rmSync, symlinkSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import Database from 'better-sqlite3-multiple-ciphers'
import { z } from 'zod'
import { StoreError } from '../backend/store/open'

// What a start of the program asks for, beside running at all.
const wishSchema = z.object({
  files: z.array(z.string()), // absolute paths
  address: z.string().nullable(), // zelkora://…
})
export type Wish = z.infer<typeof wishSchema>

export interface Instance {
  // Wishes of later starts, from now on and those that came before.
  onWish(listener: (wish: Wish) => void): void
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
    const lock = tryLock(join(home, 'instance.lock'))
    if (lock) return listen(home, lock)
    if (await handOver(home, wish)) return null
    // The other one may be about to listen, or about to end.
    if (performance.now() - start > PATIENCE_MS) throw new StoreError('busy', home)
    await sleep(50)
  }
}

// Node can't lock files, SQLite can, on every system. The file stays empty.
function tryLock(path: string): Database.Database | null {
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

async function listen(home: string, lock: Database.Database): Promise<Instance> {
  const wishes: Wish[] = []
  let tell = (wish: Wish): void => void wishes.push(wish)

  const server = createServer({ allowHalfOpen: true }, socket => {
    readText(socket)
      .then(text => {
        tell(wishSchema.parse(JSON.parse(text)))
        socket.end(TAKEN)
      })
      .catch(() => socket.destroy())
  })
  if (process.platform !== 'win32') rmSync(join(home, SOCKET_NAME), { force: true })
  try {
    await atSocket(home, path => opened(server.listen(path), 'listening'))
  } catch (error) {
    lock.close()
    throw error
  }

  return {
    onWish(listener) {
      tell = listener
      for (const wish of wishes.splice(0)) listener(wish)
    },
    leave: () => void server.close(),
    release() {
      server.close()
      lock.close()
    },
  }
}

// Whether the running instance took the wish.
async function handOver(home: string, wish: Wish): Promise<boolean> {
  try {
    return await atSocket(home, async path => {
      const socket = connect({ path, allowHalfOpen: true })
      socket.setTimeout(PATIENCE_MS, () => socket.destroy())
      await opened(socket, 'connect')
      socket.end(JSON.stringify(wish))
      return (await readText(socket)) === TAKEN
    })
  } catch {
    return false
  }
}

// Calls `use` with an address for the home's socket. The system takes about 100 bytes,
// so a deeper folder is reached by a short link that lives as long as the call.
async function atSocket<T>(home: string, use: (path: string) => Promise<T>): Promise<T> {
  if (process.platform === 'win32') {
    return use(`\\\\.\\pipe\\zelkora-${createHash('sha256').update(home).digest('hex')}`)
  }
  const path = join(home, SOCKET_NAME)
  if (Buffer.byteLength(path) <= 100) return use(path)
  const link = join(tmpdir(), `zelkora-${randomUUID()}`)
  symlinkSync(home, link)
  try {
    return await use(join(link, SOCKET_NAME))
  } finally {
    rmSync(link)
  }
}

function opened(endpoint: Server | Socket, event: 'listening' | 'connect'): Promise<void> {
  return new Promise((resolve, reject) => {
    endpoint.once(event, () => resolve())
    endpoint.once('error', reject)
  })
}

// Reads to the other side's end and leaves the own side open for an answer.
function readText(socket: Socket): Promise<string> {
  return new Promise((resolve, reject) => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('data', chunk => {
      text += chunk
    })
    socket.on('end', () => resolve(text))
    socket.on('error', reject)
    socket.on('close', () => reject(new Error('The connection ended early')))
  })
}

const SOCKET_NAME = 'instance.sock'
const TAKEN = 'taken'
const PATIENCE_MS = 20_000
