import { attachmentPath } from '../../../shared/attachments/path'

// The window hears of it last, when the text has been written.
export function addPicturesWhenCopied(name: 'copy' | 'cut'): void {
  const onCopied = ({ clipboardData }: ClipboardEvent) => {
    const [html = '', text = ''] = ['text/html', 'text/plain'].map(type =>
      clipboardData?.getData(type),
    )
    addPictures(html, text)
  }
  window.addEventListener(name, onCopied, { once: true })
}

// Beside what has just been copied.
export function addPictures(html: string, text: string): void {
  writeWithPictures(html, text).catch(error => console.warn('copied pictures failed', error))
}

const STORED_PICTURE = /(<img [^>]*?)src="(zelkora-attachment:[^"]*)"/g

async function writeWithPictures(html: string, text: string): Promise<void> {
  const addresses = new Set(
    Array.from(html.matchAll(STORED_PICTURE), ([, , address = '']) => address),
  )
  if (addresses.size === 0) return
  const checkIsCopied = watchClipboard()
  const shown = new Map<string, string>()
  const left = addresses.values()
  const load = async () => {
    for (const address of left) {
      await checkIsCopied()
      const picture = await portablePicture(address).catch(() => null)
      if (picture) shown.set(address, picture)
    }
  }
  const whole = async () => {
    // All photographs of a wedding at once would need more memory than a window has.
    await Promise.all([load(), load(), load(), load()])
    await checkIsCopied()
    const withPictures = html.replace(STORED_PICTURE, (all, start: string, address: string) => {
      const picture = shown.get(address)
      return picture ? `${start}src="${picture}" data-zelkora-src="${address}"` : all
    })
    return new Blob([withPictures], { type: 'text/html' })
  }
  // Asked for at once: whoever pastes elsewhere soon takes the focus along, and then it is refused.
  const types = { 'text/html': whole(), 'text/plain': new Blob([text], { type: 'text/plain' }) }
  await navigator.clipboard.write([new ClipboardItem(types)])
}

let copyCount = 0
for (const event of ['copy', 'cut']) window.addEventListener(event, () => copyCount++, true)

// Nobody has found and copied something in another program so soon.
const ELSEWHERE_MS = 2000

// What it answers throws once something else was copied.
function watchClipboard(): () => Promise<void> {
  const copiedAt = performance.now()
  const ownCount = copyCount
  const ownText = readClipboard()
  const isCopied = async () => {
    if (copyCount !== ownCount) return false
    // Without the focus it can't be read.
    if (!document.hasFocus()) return performance.now() - copiedAt < ELSEWHERE_MS
    return (await readClipboard()) === (await ownText)
  }
  return async () => {
    if (!(await isCopied())) throw new Error('Something else was copied since')
  }
}

// Buttons copy without an event, and other programs. Null where a browser would ask the user first.
async function readClipboard(): Promise<string | null> {
  try {
    const { state } = await navigator.permissions.query({
      name: 'clipboard-read' as PermissionName,
    })
    return state === 'granted' ? await navigator.clipboard.readText() : null
  } catch {
    return null
  }
}

// A photograph as it comes from a camera would make a document that no program likes to take.
const WHOLE_MAX_BYTES = 1024 * 1024
const DRAWN_MAX_WIDTH = 1600

async function portablePicture(address: string): Promise<string> {
  const answer = await fetch(attachmentPath(address) ?? '')
  if (!answer.ok) throw new Error(`A copied picture: ${answer.status}`)
  const picture = await answer.blob()
  return picture.size > WHOLE_MAX_BYTES ? drawnSmaller(picture) : dataUrlOf(picture)
}

async function drawnSmaller(picture: Blob): Promise<string> {
  const bitmap = await createImageBitmap(picture)
  const scale = Math.min(1, DRAWN_MAX_WIDTH / bitmap.width)
  const canvas = document.createElement('canvas')
  canvas.width = bitmap.width * scale
  canvas.height = bitmap.height * scale
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No picture')
  // What is clear would become black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
  bitmap.close()
  // `toBlob` waits for an idle window, a second for each.
  return canvas.toDataURL('image/jpeg', 0.9)
}

function dataUrlOf(picture: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(picture)
  })
}
