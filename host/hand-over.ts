import { randomUUID } from 'node:crypto'
import { lstatSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { connect, type Socket } from 'node:net'
import { join } from 'node:path'
import { atSocket, opened, SOCKET_NAME } from './in-use.js'

// How a start reaches the program that runs already. Only Node's own modules: they load at once.

// What a start of the program asks for, beside running at all.
export interface Wish {
  // Absolute paths.
  files: string[]
  // zelkora://…
  address: string | null
  // The window for a quick note.
  capture: boolean
  // False: only an address for a browser.
  hasWindow: boolean
}

// Null: no running instance took the wish. It answers with an address where it opened no window.
export async function handOver(
  home: string,
  wish: Wish,
): Promise<{ browserAddress: string | null } | null> {
  try {
    requireOwner(home)
    return await atSocket(home, async path => {
      const socket = connect({ path, allowHalfOpen: true })
      socket.setTimeout(PATIENCE_MS, () => socket.destroy())
      await opened(socket, 'connect')
      // Exchanged in between, it would answer in our name.
      requireOwner(home)
      socket.end(JSON.stringify(wish))
      const [answer, browserAddress = null] = (await readText(socket)).split(' ')
      return answer === TAKEN ? { browserAddress } : null
    })
  } catch {
    return null
  }
}

// Where others may write in the folder above, one of them can put his own in the place of the home.
// What he answers is an address that the user opens.
function requireOwner(home: string): void {
  const user = process.getuid?.()
  if (user === undefined) return
  const owners = [statSync(home), lstatSync(join(home, SOCKET_NAME))].map(({ uid }) => uid)
  if (owners.every(owner => owner === user)) return
  const here = ownerOfNewFile(home)
  if (owners.some(owner => owner !== here)) throw new Error('Another account answers there')
}

// Some disks in the network give all files to one account.
function ownerOfNewFile(folder: string): number {
  const path = join(folder, `.zelkora-${randomUUID()}`)
  writeFileSync(path, '', { flag: 'wx' })
  try {
    return lstatSync(path).uid
  } finally {
    rmSync(path)
  }
}

export function endAsSecond(browserAddress: string | null): never {
  console.log('Zelkora уже открыта. / Zelkora is already running.')
  if (browserAddress) console.log(`Zelkora: ${browserAddress}`)
  process.exit(0)
}

// Reads to the other side's end and leaves the own side open for an answer.
export function readText(socket: Socket): Promise<string> {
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

export const TAKEN = 'taken'
export const PATIENCE_MS = 20_000
