// What only the bridge may ask of the backend: this script runs in a world of its
// own beside the page's (named by the host), shares the page's events but none of
// its variables, and reaches the host by a binding that the page can't see.
//
// The protocol between this script and the host:
//
// 1. Script to host: `zelkoraPrivileged(text)`, the binding of this world. The text is
//    JSON: `{ id, channel, payload }`, with a new whole number as `id` for each call.
//    - `attachments:grant-paste-urls`, payload `{ urls: string[] }`: passed on as it is.
//    - `files:grant-read-path`, payload `{}`: a file can't travel as text. The host
//      evaluates `zelkoraFile(id)` in the calling context, which gives the `File`,
//      and asks `DOM.getFileInfo` for its path in the same protocol session. Without
//      a path the answer is null and nothing goes to the backend, else the payload
//      becomes `{ path }`.
// 2. Host to script: the host evaluates `zelkoraAnswer(text)` in the calling context.
//    The text is JSON: `{ id, answer }`, or `{ id, error: "message" }`.
//
// The page's own script hands files over by a window message with a port, on which the
// token comes back (see grantDroppedFile in main.ts).
import { carryDraggedFile } from './drag-out'
import { isGrantRequest } from './file-grant'
import { extractPasteImageUrls } from './paste-grant'

declare const zelkoraPrivileged: (text: string) => void

interface Pending {
  file?: File
  resolve(answer: unknown): void
  reject(error: Error): void
}

if (window === window.top) {
  const pending = new Map<number, Pending>()
  let lastId = 0

  const send = (channel: string, payload: unknown, file?: File) =>
    new Promise<unknown>((resolve, reject) => {
      lastId += 1
      pending.set(lastId, { file, resolve, reject })
      zelkoraPrivileged(JSON.stringify({ id: lastId, channel, payload }))
    })

  Object.assign(globalThis, {
    zelkoraFile: (id: number) => pending.get(id)?.file,
    zelkoraAnswer(text: string) {
      const { id, answer, error } = JSON.parse(text)
      const request = pending.get(id)
      pending.delete(id)
      if (error === undefined) request?.resolve(answer)
      else request?.reject(new Error(error))
    },
  })

  carryDraggedFile()

  // Before any handler of the page sees the paste.
  window.addEventListener(
    'paste',
    event => {
      if (!event.isTrusted) return
      const urls = extractPasteImageUrls(event.clipboardData?.getData('text/html') ?? '')
      if (urls.length > 0) send('attachments:grant-paste-urls', { urls }).catch(() => {})
    },
    true,
  )

  window.addEventListener('message', event => {
    const port = event.ports[0]
    if (event.source !== window || !port || !isGrantRequest(event.data)) return
    send('files:grant-read-path', {}, event.data.zelkoraGrantFile).then(
      token => port.postMessage({ token: token ?? null }),
      error => port.postMessage({ error: error.message }),
    )
  })
}
