import { parentPort, workerData } from 'node:worker_threads'
import type { DatabaseFile } from '../store/connect'
import { openReader } from '../store/open'
import { answerSearch, type SearchRequest } from './requests'

// Searches beside the main thread, which goes on saving meanwhile.

const { path, key } = workerData as DatabaseFile
// On its way here the key lost its type.
const store = openReader({ path, key: key && Buffer.from(key) })

parentPort?.on('message', ({ id, request }: { id: number; request: SearchRequest }) => {
  try {
    parentPort?.postMessage({ id, answer: answerSearch(store, request) })
  } catch (error) {
    parentPort?.postMessage({ id, error })
  }
})
