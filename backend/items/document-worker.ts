import { parentPort, workerData } from 'node:worker_threads'
import { textToDocument } from './text-to-document'

// Turns one long text into a document, beside the main thread.
parentPort?.postMessage(textToDocument(workerData))
