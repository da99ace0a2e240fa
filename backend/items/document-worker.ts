import { parentPort, workerData } from 'node:worker_threads'
import { convertDocument } from './document-work'

// Turns one page into its other form, beside the main thread.
parentPort?.postMessage(await convertDocument(workerData))
