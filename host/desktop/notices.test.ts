/*
 * Plays the desktop's side of a D-Bus session on a socket in a temporary folder and lets
 * showNotice and removeNotices talk to it. The server answers each call with 7, so both notices
 * share that number, and `heard` keeps the calls. The steps build on each other, since the
 * connection and the waiting clicks outlive a single notice.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { removeNotices, showNotice } from './notices'
import { type BusMessage, decodeMessage, encodeMessage } from './session-bus'

const TITLE = 'Развод: звонок юристу'

it.skipIf(process.platform !== 'linux')(
  'shows a notice whose words no other account can read, and hears the click on it',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'zelkora-bus-'))
    const heard: BusMessage[] = []
    let desktop: Socket | null = null
    const server = createServer(socket => {
      desktop = socket
      socket.once('data', () => {
        socket.write('OK 1234\r\n')
        socket.once('data', begin => {
          const hear = (bytes: Buffer) => {
            const call = decodeMessage(bytes)
            heard.push(call)
            // Carries the serial of the call, by which the answer is matched to it.
            socket.write(encodeMessage({ kind: 'answer', answers: call.serial }, 'u', [7]))
          }
          // The first call can arrive in one piece with BEGIN; without this it would be lost and
          // the caller would wait.
          const first = begin.subarray('BEGIN\r\n'.length)
          if (first.length > 0) hear(first)
          socket.on('data', hear)
        })
      })
    }).listen(join(folder, 'bus'))
    // Set before the first notice, which opens the connection.
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', `unix:path=${join(folder, 'bus')}`)

    const onClick = vi.fn()
    showNotice({ title: TITLE, text: 'в 12:00', open: 'Открыть' }, onClick)
    const calls = () => heard.map(({ member }) => member)
    await expect.poll(calls).toContain('Notify')
    // Skips the program's name, the number 0 and the empty text in front of the title.
    expect(heard.at(-1)?.body.slice(3)).toEqual([TITLE, 'в 12:00'])
    expect(commandLines()).not.toContain(TITLE)

    desktop!.write(encodeMessage({ kind: 'signal', member: 'ActionInvoked' }, 'us', [7, 'default']))
    await expect.poll(() => onClick.mock.calls).toHaveLength(1)
    const closed = () => heard.filter(({ member }) => member === 'CloseNotification')
    const gone = new AbortController()
    await showNotice({ title: TITLE, text: 'в 12:00', open: 'Открыть' }, onClick, gone.signal)
    // The notice was awaited, so its number is stored and the listener for the abort is in place.
    gone.abort()
    await expect.poll(closed).toMatchObject([{ body: [7] }])
    removeNotices()
    // No NotificationClosed was sent, so 7 is still remembered and is closed a second time.
    await expect.poll(closed).toMatchObject([{ body: [7] }, { body: [7] }])
    desktop!.destroy()
    server.close()
    rmSync(folder, { recursive: true })
  },
)

function commandLines(): string {
  const numbers = readdirSync('/proc').filter(name => /^\d+$/.test(name))
  return numbers
    .map(number => {
      try {
        // A process can end between the listing and this read; its file is gone then.
        return readFileSync(`/proc/${number}/cmdline`, 'utf8')
      } catch {
        return ''
      }
    })
    .join('\n')
}
