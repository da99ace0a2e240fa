import type { GrantReply, GrantRequest } from './file-grant'
import type { DiskFiles } from './page-bridge'

// Only files that the user dropped or chose stand on disk. The page never learns
// where: the isolated script (isolated.ts) trades the file for a token.
export function watchDiskFiles(): DiskFiles {
  const seen = new WeakSet<File>()
  // Held until the next ones come: the browser may otherwise make a new object for
  // the same file, and that one would be unknown.
  let latest: File[] = []

  function remember(event: Event, files: FileList | null | undefined): void {
    if (!event.isTrusted || !files?.length) return
    latest = [...files]
    for (const file of latest) seen.add(file)
  }

  window.addEventListener('drop', event => remember(event, event.dataTransfer?.files), true)
  for (const name of ['input', 'change']) {
    window.addEventListener(
      name,
      event => {
        if (event.target instanceof HTMLInputElement) remember(event, event.target.files)
      },
      true,
    )
  }

  return { has: file => seen.has(file), grant }
}

function grant(file: File): Promise<string | null> {
  return new Promise((resolve, reject) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }: MessageEvent<GrantReply>) => {
      port1.close()
      if ('error' in data) reject(new Error(data.error))
      else resolve(data.token)
    }
    const request: GrantRequest = { zelkoraGrantFile: file }
    window.postMessage(request, location.origin, [port2])
  })
}
