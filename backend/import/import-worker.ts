import { parentPort, workerData } from 'node:worker_threads'
import { ImportRefusal } from './refusal'
import { answerWork, type ImportWork } from './work'

// Reads and converts beside the main thread, which goes on saving meanwhile. It works ahead by a
// few batches only: a source can hold more than fits into memory.

const AHEAD = 3

const port = parentPort
let credit = AHEAD
let resume = () => {}
port?.on('message', () => {
  credit += 1
  resume()
})

try {
  for await (const answer of answerWork(workerData as ImportWork)) {
    if (credit === 0) {
      await new Promise<void>(resolve => {
        resume = resolve
      })
    }
    credit -= 1
    port?.postMessage({ answer })
  }
  port?.postMessage({ isDone: true })
} catch (error) {
  if (!(error instanceof ImportRefusal)) throw error
  port?.postMessage({ refusal: { key: error.key, params: error.params } })
}
port?.close()
