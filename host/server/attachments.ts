import type { IncomingMessage, ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import type { Backend } from '../../backend/backend'

export type AttachmentSource = Pick<Backend, 'openAttachment'>

// Answers a path that shared/attachments/path.ts made, false when there is no such
// attachment. Anybody may have made these files, and they have the pages' own origin: a
// browser shows nothing but pictures, and runs no script in them. Nothing is kept in its
// cache, where the store's encryption would not reach.
export async function sendAttachment(
  source: AttachmentSource,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
  headers: Record<string, string>,
): Promise<boolean> {
  const isAlone = request.headers['sec-fetch-dest'] === 'document'
  const attachment = await source.openAttachment(decoded(path.split('/')[3] ?? ''), isAlone)
  if (!attachment) return false
  const { content, mime, size } = attachment
  response.writeHead(200, {
    ...headers,
    'Content-Security-Policy': `default-src 'none'; style-src 'unsafe-inline'; sandbox`,
    'Cache-Control': 'no-store',
    'Content-Type': mime,
    'Content-Length': size,
    ...(!mime.startsWith('image/') && { 'Content-Disposition': 'attachment' }),
  })
  if (request.method === 'HEAD') {
    content.destroy()
    response.end()
    return true
  }
  await pipeline(content, response).catch(error => {
    // The page gives up pictures that it does not show any more.
    if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE') throw error
  })
  return true
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return ''
  }
}

// Goes to every page behind the bridge's script. It is sent as text, so its functions can
// use nothing from outside.
export function pageScript(isApplicationWindow: boolean): string {
  const functions = isApplicationWindow
    ? [joinClipboard]
    : [joinClipboard, showPictures, takeNewCookie]
  return `if (window === window.top) {\n${functions.map(each => `(${each})();`).join('\n')}\n}\n`
}

// The event by which `joinClipboard` gets the address of a picture.
export const ADD_PICTURE = 'clipboard:add-picture'

// Puts a stored picture beside the text that the page has just copied. The clipboard takes
// no pictures but PNG.
function joinClipboard(): void {
  let copied: [type: string, text: string][] = []
  for (const name of ['copy', 'cut'] as const) {
    window.addEventListener(name, ({ clipboardData }) => {
      const types = ['text/html', 'text/plain']
      copied = types.map(type => [type, clipboardData?.getData(type) ?? ''])
    })
  }

  // Turned as the page shows it.
  async function draw(picture: Blob, turn: number, maxWidth: number): Promise<HTMLCanvasElement> {
    const image = new Image()
    image.src = URL.createObjectURL(picture)
    try {
      await image.decode()
      const { naturalWidth, naturalHeight } = image
      const size = [naturalWidth, naturalHeight]
      const [width = 0, height = 0] = turn % 180 === 0 ? size : size.reverse()
      const scale = Math.min(1, maxWidth / width)
      const canvas = document.createElement('canvas')
      canvas.width = width * scale
      canvas.height = height * scale
      const context = canvas.getContext('2d')
      context?.translate(canvas.width / 2, canvas.height / 2)
      context?.rotate((turn * Math.PI) / 180)
      context?.scale(scale, scale)
      context?.drawImage(image, -naturalWidth / 2, -naturalHeight / 2)
      return canvas
    } finally {
      URL.revokeObjectURL(image.src)
    }
  }

  async function pngOf(picture: Blob, turn: number): Promise<Blob> {
    if (picture.type === 'image/png' && turn === 0) return picture
    const canvas = await draw(picture, turn, Number.POSITIVE_INFINITY)
    return new Promise((resolve, reject) => {
      canvas.toBlob(png => (png ? resolve(png) : reject(new Error('No picture'))))
    })
  }

  // Other programs take the text with its tags before any pixels, and don't know the address in it.
  async function withPicture(html: string, address: string, picture: Blob, turn: number) {
    const type = picture.type === 'image/jpeg' ? picture.type : 'image/png'
    const data = (await draw(picture, turn, 1600)).toDataURL(type, 0.9)
    const known = `src="${address}"`
    return html.replace(known, () => `src="${data}" data-turned="${turn}" data-zelkora-${known}`)
  }

  // Buttons copy without an event, and other programs. Null where a browser would ask the user first.
  async function readClipboard(): Promise<string | null> {
    try {
      const name = 'clipboard-read' as PermissionName
      const { state } = await navigator.permissions.query({ name })
      return state === 'granted' ? await navigator.clipboard.readText() : null
    } catch {
      return null
    }
  }

  async function addPicture(address: string): Promise<void> {
    const own = copied
    const copiedAt = performance.now()
    const stored = fetch(address).then(answer => answer.blob())
    const html = own.find(([type]) => type === 'text/html')?.[1] ?? ''
    const turn = Number(/data-rotation="(\d+)"/.exec(html)?.[1] ?? 0)
    const png = async () => {
      const ownText = await readClipboard()
      const picture = await pngOf(await stored, turn)
      // Without the focus it can't be read. But nobody has found something to copy elsewhere so soon.
      const isStillCopied = document.hasFocus()
        ? copied === own && (await readClipboard()) === ownText
        : performance.now() - copiedAt < 2000
      if (!isStillCopied) throw new Error('Something else was copied since')
      return picture
    }
    const textOf = async (type: string, part: string) => {
      const text =
        type === 'text/html' ? await withPicture(part, address, await stored, turn) : part
      return new Blob([text], { type })
    }
    const parts = own.filter(([, part]) => part !== '')
    const texts = parts.map(([type, part]) => [type, textOf(type, part)])
    // Begun at once: whoever pastes elsewhere soon takes the focus away, and then it is refused.
    const item = new ClipboardItem({ ...Object.fromEntries(texts), 'image/png': png() })
    await navigator.clipboard.write([item])
  }

  // The bridge knows the events of the backend by type; this one comes from the host.
  const { api } = window as { api?: { on(name: string, callback: (value: string) => void): void } }
  api?.on('clipboard:add-picture', address => {
    addPicture(address).catch(error => console.error('[clipboard]', error))
  })
}

// The event that tells the page that unlocked the store where its browser gets a new cookie.
export const NEW_ENTRY = 'host:new-entry'

function takeNewCookie(): void {
  const { api } = window as { api?: { on(name: string, callback: (value: string) => void): void } }
  api?.on('host:new-entry', address => {
    fetch(address).catch(error => console.error('[cookie]', error))
  })
}

// The application window catches the scheme of stored pictures before they load; any other
// browser knows nothing of it. `srcset` goes before `src`, which stays as the page has it.
function showPictures(): void {
  new MutationObserver(() => {
    for (const image of document.images) {
      const source = image.getAttribute('src') ?? ''
      const path = source.replace(/^zelkora-attachment:\/\//i, '/attachments/')
      if (path !== source) {
        if (image.getAttribute('srcset') !== path) image.srcset = path
      } else if (image.getAttribute('srcset')?.startsWith('/attachments/')) {
        image.removeAttribute('srcset')
      }
    }
  }).observe(document, {
    subtree: true,
    childList: true,
    attributes: true,
    attributeFilter: ['src'],
  })
}
