import { parentPort, workerData } from 'node:worker_threads'
import { documentToText } from './document-to-text'
import type { TextBody } from './text-to-document'

// Turns one long page into its other format, beside the main thread.

export type DocumentWork = { to: 'html'; body: TextBody } | { to: 'text'; html: string }

async function convert(work: DocumentWork): Promise<unknown> {
  if (work.to === 'text') return documentToText(work.html)
  // Brings a DOM, which the other way has no use for.
  const { textToDocument } = await import('./text-to-document')
  return textToDocument(work.body)
}

parentPort?.postMessage(await convert(workerData))
