import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { BusWriter, type Value } from './bus-values'
import { removeNotices, showNotice } from './notices'
import { type BusMessage, decodeMessage } from './session-bus'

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
            socket.write(message(2, call.serial, '', 'u', [7]))
          }
          const first = begin.subarray('BEGIN\r\n'.length)
          if (first.length > 0) hear(first)
          socket.on('data', hear)
        })
      })
    }).listen(join(folder, 'bus'))
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', `unix:path=${join(folder, 'bus')}`)

    const onClick = vi.fn()
    showNotice({ title: TITLE, text: 'в 12:00', open: 'Открыть' }, onClick)
    const calls = () => heard.map(({ member }) => member)
    await expect.poll(calls).toContain('Notify')
    expect(heard.at(-1)?.body.slice(3)).toEqual([TITLE, 'в 12:00'])
    expect(commandLines()).not.toContain(TITLE)

    desktop!.write(message(4, 0, 'ActionInvoked', 'us', [7, 'default']))
    await expect.poll(() => onClick.mock.calls).toHaveLength(1)
    removeNotices()
    await expect.poll(() => heard.at(-1)).toMatchObject({ member: 'CloseNotification', body: [7] })
    desktop!.destroy()
    server.close()
    rmSync(folder, { recursive: true })
  },
)

function message(
  kind: number,
  answers: number,
  member: string,
  signature: string,
  body: Value[],
): Buffer {
  const content = new BusWriter()
  content.write(signature, body)
  const head = new BusWriter()
  const fields = [
    [3, ['s', member]],
    [5, ['u', answers]],
    [8, ['g', signature]],
  ]
  head.write('yyyyuua(yv)', ['l'.charCodeAt(0), kind, 0, 1, content.length, 1, fields])
  head.align(8)
  return Buffer.concat([head.bytes, content.bytes])
}

function commandLines(): string {
  const numbers = readdirSync('/proc').filter(name => /^\d+$/.test(name))
  return numbers
    .map(number => {
      try {
        return readFileSync(`/proc/${number}/cmdline`, 'utf8')
      } catch {
        return ''
      }
    })
    .join('\n')
}
