import { readFile } from 'node:fs/promises'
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

async function look({ remoteAddress, remotePort, localAddress, localPort }: Socket) {
  const user = process.getuid?.()
  if (user === undefined || !remotePort || !localPort) return false
  const other = namesOf(remoteAddress, remotePort)
  const own = namesOf(localAddress, localPort)
  // What is opened or closed meanwhile can hide a line from who reads the list.
  for (let tries = 0; tries < 3; tries++) {
    const lists = await Promise.all(LISTS.map(list => readFile(list, 'latin1').catch(() => '')))
    if (lists.every(list => list === '')) return false
    for (const line of lists.join('').split('\n')) {
      const [, from = '', to = '', , , , , account, , file] = line.trim().split(/\s+/)
      if (!other.includes(from) || !own.includes(to)) continue
      // An end that its program has left counts as the system's own, which may come in otherwise: it
      // passes on what a browser beside a virtual machine asks for.
      return file === '0' || !(Number(account) === user || account === '0')
    }
  }
  return true
}

const LISTS = ['/proc/net/tcp', '/proc/net/tcp6']

// As the lists write an address of this machine: also as one of IPv6, as some programs ask for it.
function namesOf(address = '', port: number): string[] {
  const bytes = address
    .replace(/^::ffff:/, '')
    .split('.')
    .map(Number)
  if (endianness() === 'LE') bytes.reverse()
  const hex = (number: number, digits: number) =>
    number.toString(16).toUpperCase().padStart(digits, '0')
  const name = `${bytes.map(byte => hex(byte, 2)).join('')}:${hex(port, 4)}`
  return [name, `0000000000000000${endianness() === 'LE' ? 'FFFF0000' : '0000FFFF'}${name}`]
}
