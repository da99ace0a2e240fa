// Who works with what is installed and built in a folder. Whoever does keeps a socket open there,
// which ends with his process in whatever way. Only Node's own modules, and no types to strip: it is
// asked before anything is installed.
import { createHash, randomUUID } from 'node:crypto'
import { mkdirSync, rmSync, symlinkSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export const SOCKET_NAME = 'instance.sock'

// `kind`: what is done there. Answers how to leave.
export async function enter(folder, kind) {
  const place = join(folder, `${kind}-${process.pid}`)
  // Of a process that had this number before.
  rmSync(place, { recursive: true, force: true })
  mkdirSync(place, { recursive: true })
  const server = createServer(socket => socket.destroy()).unref()
  await atSocket(place, path => opened(server.listen(path), 'listening'))
  return () => {
    server.close()
    rmSync(place, { recursive: true, force: true })
  }
}

// Calls `use` with an address for the folder's socket. The system takes about 100 bytes,
// so a deeper folder is reached by a short link that lives as long as the call.
export async function atSocket(folder, use) {
  if (process.platform === 'win32') {
    return use(`\\\\.\\pipe\\zelkora-${createHash('sha256').update(folder).digest('hex')}`)
  }
  const path = join(folder, SOCKET_NAME)
  if (Buffer.byteLength(path) <= 100) return use(path)
  const link = join(tmpdir(), `zelkora-${randomUUID()}`)
  symlinkSync(folder, link)
  try {
    return await use(join(link, SOCKET_NAME))
  } finally {
    rmSync(link)
  }
}

export function opened(endpoint, event) {
  return new Promise((resolve, reject) => {
    endpoint.once(event, () => resolve())
    endpoint.once('error', reject)
  })
}
