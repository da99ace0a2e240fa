/*
 * Runs an import in a worker thread and hands its answers on as an async generator. Events of the
 * worker and the abort signal land in one queue, which the loop empties in order. A refusal or an
 * error is thrown, a done message ends the loop, and leaving it in whatever way terminates the
 * worker.
 */
import { startThread } from '../threads/start-thread'
import { ImportRefusal } from './refusal'
import type { ImportAnswer, ImportWork } from './work'

const HEAP_MB = 2048

// Reads in a worker, which ends when nobody wants to go on, or at once by the signal.
export async function* readSource(
  work: ImportWork,
  signal?: AbortSignal,
): AsyncGenerator<ImportAnswer> {
  const worker = startThread('import-worker', {
    workerData: work,
    resourceLimits: { maxOldGenerationSizeMb: HEAP_MB },
  })
  const messages: WorkerMessage[] = []
  let wake = () => {}
  const tell = (message: WorkerMessage) => {
    messages.push(message)
    wake()
  }
  worker.on('message', tell)
  worker.on('error', error => tell({ error }))
  // After a done message this one is never read, as the loop has returned before it comes to it.
  worker.on('exit', () => tell({ error: new Error('The import worker ended early') }))
  signal?.addEventListener('abort', () => tell({ isDone: true }))
  try {
    for (;;) {
      if (signal?.aborted) return
      const message = messages.shift()
      if (!message) {
        await new Promise<void>(resolve => {
          wake = resolve
        })
        continue
      }
      if ('error' in message) throw message.error
      if ('refusal' in message) {
        throw new ImportRefusal(message.refusal.key, message.refusal.params)
      }
      if ('isDone' in message) return
      // Asked for before the answer is handed on, so that the worker can prepare the next one
      // while the consumer is busy with this one.
      worker.postMessage('next')
      yield message.answer
    }
  } finally {
    void worker.terminate()
  }
}

type WorkerMessage =
  | { answer: ImportAnswer }
  | { isDone: true }
  | { refusal: Pick<ImportRefusal, 'key' | 'params'> }
  | { error: unknown }
