import { buildPreviewBodyHtml, type PreviewMode } from './preview-document'

// The body of a preview that follows the typing, with the places of its blocks. Reading a long
// Markdown text takes longer than a key press may wait: a worker does it.
export function readLiveBody(source: string, mode: PreviewMode): Promise<string> {
  if (mode === 'html') return Promise.resolve(buildPreviewBodyHtml(source, mode, { anchors: true }))
  worker ??= new Worker(new URL('./markdown-worker.ts', import.meta.url), { type: 'module' })
  const { port1: reply, port2: there } = new MessageChannel()
  worker.postMessage(source, [there])
  return new Promise(resolve => {
    reply.onmessage = ({ data }) => {
      reply.close()
      resolve(data)
    }
  })
}

let worker: Worker | undefined
