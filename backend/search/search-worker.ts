import { parentPort, workerData } from 'node:worker_threads'
import { openReader } from '../store/open'
import { answerSearch, type SearchRequest } from './requests'

// Searches beside the main thread, which goes on saving meanwhile.

const store = openReader(workerData.path)

parentPort?.on('message', ({ id, request }: { id: number; request: SearchRequest }) => {
  try {
    parentPort?.postMessage({ id, answer: answerSearch(store, request) })
  } catch (error) {
    parentPort?.postMessage({ id, error })
  }
})
