import { spawn } from 'node:child_process'
import { type BusMessage, SessionBus } from './session-bus'

interface Notice {
  title: string
  text: string
  open: string
}

// A notice of the system. Its texts name pages, and every account of the machine can read what stands
// in a command line: they go another way. Answers whether the system took it.
export async function showNotice(
  notice: Notice,
  onClick: () => void,
  // Aborted, it takes the notice away again.
  gone?: AbortSignal,
  platform: string = process.platform,
): Promise<boolean> {
  if (platform === 'darwin') return showOnMac(notice)
  return (
    platform === 'linux' &&
    showOnLinux(notice, onClick, gone).then(
      () => true,
      () => false,
    )
  )
}

function showOnMac({ title, text }: Notice): boolean {
  const script = `const app = Application.currentApplication()
app.includeStandardAdditions = true
app.displayNotification(${JSON.stringify(text)}, { withTitle: ${JSON.stringify(title)} })`
  const child = spawn('osascript', ['-l', 'JavaScript', '-'], {
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  child.on('error', () => {})
  child.stdin.on('error', () => {})
  child.stdin.end(script)
  child.unref()
  return true
}

const SERVICE = 'org.freedesktop.Notifications'

// What a click does, by the numbers that the system gave them. They stay in its list until somebody
// takes them away.
const shown = new Map<number, () => void>()
let opening: Promise<SessionBus> | null = null

async function showOnLinux(
  { title, text, open }: Notice,
  onClick: () => void,
  gone?: AbortSignal,
): Promise<void> {
  const bus = await openBus()
  const [answer] = await bus.call(
    SERVICE,
    'Notify',
    'susssasa{sv}i',
    ...['Zelkora', 0, '', title, text],
    ['default', open],
    [['suppress-sound', ['b', true]]],
    -1,
  )
  const id = Number(answer)
  shown.set(id, onClick)
  if (gone?.aborted) removeNotice(id)
  gone?.addEventListener('abort', () => shown.has(id) && removeNotice(id))
}

// Notices name pages, which nobody should read in a locked store.
export function removeNotices(): void {
  for (const id of shown.keys()) removeNotice(id)
}

function removeNotice(id: number): void {
  openBus()
    .then(bus => bus.call(SERVICE, 'CloseNotification', 'u', id))
    .catch(() => {})
}

function openBus(): Promise<SessionBus> {
  opening ??= SessionBus.open(hear, () => {
    opening = null
  }).then(async bus => {
    await bus.call('org.freedesktop.DBus', 'AddMatch', 's', `type='signal',interface='${SERVICE}'`)
    return bus
  })
  return opening
}

function hear({ member, body: [id] }: BusMessage): void {
  if (member === 'ActionInvoked') shown.get(Number(id))?.()
  if (member === 'NotificationClosed') shown.delete(Number(id))
}
