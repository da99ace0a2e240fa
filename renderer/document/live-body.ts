import { askWorker } from '../ui'
import { buildPreviewBodyHtml, type PreviewMode } from './preview-document'

// Reading a longer Markdown text would hold up the typing: a worker does it.
const READ_AT_ONCE_MAX_CHARS = 16_000

// The body of a preview that follows the typing, with the places of its blocks.
export function readLiveBody(source: string, mode: PreviewMode): Promise<string> {
  if (mode === 'html' || source.length <= READ_AT_ONCE_MAX_CHARS) {
    return Promise.resolve(buildPreviewBodyHtml(source, mode, { anchors: true }))
  }
  worker ??= new Worker(new URL('./markdown-worker.ts', import.meta.url), { type: 'module' })
  return askWorker(worker, source)
}

let worker: Worker | undefined
