import { open } from 'node:fs/promises'
import type { Socket } from 'node:net'
import { endianness } from 'node:os'

// Linux lists every connection with the account that holds its other end. So there nobody else on the
// machine gets in, whatever he has seen; other systems don't say it, and the cookie decides alone.
export function isOfOtherAccount(socket: Socket): Promise<boolean> {
  const found = known.get(socket) ?? look(socket)
  known.set(socket, found)
  return found
}

const known = new WeakMap<Socket, Promise<boolean>>()

async function look(socket: Socket): Promise<boolean> {
  const { remoteAddress, remotePort, localAddress, localPort } = socket
  const user = process.getuid?.()
  if (process.platform !== 'linux' || user === undefined) return false
  const ends = [nameOf(remoteAddress, remotePort), nameOf(localAddress, localPort)]
  try {
    // What is opened or closed meanwhile can hide a line from whoever reads the list.
    for (let tries = 0; tries < MOST_TRIES && !socket.destroyed; tries++) {
      const line =
        (await lineWith(ends.join(' '), '/proc/net/tcp')) ??
        // Some programs ask for this machine by an address of IPv6.
        (await lineWith(ends.map(end => MAPPED + end).join(' '), '/proc/net/tcp6').catch(
          () => null,
        ))
      if (line === null) continue
      const [, , , , , , account, , file] = line.split(/\s+/)
      // An end that its program has left counts as the system's own. That may come in otherwise: it
      // passes on what a browser outside of a virtual machine asks for.
      return file === '0' || !(Number(account) === user || account === '0')
    }
    return true
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException
    return !['ENOENT', 'EACCES', 'EPERM'].includes(code)
  }
}

// From there on; null: there is none. Long lists come in many pieces.
async function lineWith(ends: string, list: string): Promise<string | null> {
  const file = await open(list)
  try {
    const piece = Buffer.alloc(PIECE_BYTES)
    let rest = ''
    for (;;) {
      const { bytesRead } = await file.read(piece)
      if (bytesRead === 0) return null
      const text = rest + piece.toString('latin1', 0, bytesRead)
      const start = text.indexOf(ends)
      const end = start < 0 ? -1 : text.indexOf('\n', start)
      if (end >= 0) return text.slice(start, end)
      rest = text.slice(text.lastIndexOf('\n') + 1)
    }
  } finally {
    await file.close()
  }
}

const MOST_TRIES = 50
const PIECE_BYTES = 16 * 1024

const MAPPED = `0000000000000000${endianness() === 'LE' ? 'FFFF0000' : '0000FFFF'}`

// As the lists write it.
function nameOf(address = '', port = 0): string {
  const bytes = address
    .replace(/^::ffff:/, '')
    .split('.')
    .map(Number)
  if (endianness() === 'LE') bytes.reverse()
  return `${bytes.map(byte => hex(byte, 2)).join('')}:${hex(port, 4)}`
}

const hex = (number: number, digits: number) =>
  number.toString(16).toUpperCase().padStart(digits, '0')
