import { parentPort, workerData } from 'node:worker_threads'
import { convertDocument, type DocumentWork } from './document-work'

// Turns pages into their other forms, beside the main thread: the one that it was started with,
// else one after another.
if (workerData) parentPort?.postMessage(await convertDocument(workerData))
else {
  parentPort?.on('message', async (work: DocumentWork) =>
    parentPort?.postMessage(await convertDocument(work)),
  )
}
