import { connect, type Socket } from 'node:net'
import { placeOnMachine } from '../backend/home'
import { atSocket, opened } from './in-use.js'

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
    return await atSocket(placeOnMachine(home), async path => {
      const socket = connect({ path, allowHalfOpen: true })
      socket.setTimeout(PATIENCE_MS, () => socket.destroy())
      await opened(socket, 'connect')
      socket.end(JSON.stringify(wish))
      const [answer, browserAddress = null] = (await readText(socket)).split(' ')
      return answer === TAKEN ? { browserAddress } : null
    })
  } catch {
    return null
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
