import { Worker } from 'node:worker_threads'
import type { Basis } from '../basis'
import { ImportRefusal } from './refusal'
import type { ImportAnswer, ImportWork } from './work'

const HEAP_MB = 2048

// Reads in a worker, which ends when nobody wants to go on, or at once by the signal.
export async function* readSource(
  { store }: Pick<Basis, 'store'>,
  work: ImportWork,
  signal?: AbortSignal,
): AsyncGenerator<ImportAnswer> {
  // Tests have no built worker.
  if (!store.file) {
    const { answerWork } = await import('./work')
    yield* answerWork(work)
    return
  }
  const worker = new Worker(new URL('./import-worker.js', import.meta.url), {
    workerData: work,
    resourceLimits: { maxOldGenerationSizeMb: HEAP_MB },
  })
  worker.unref()
  const messages: WorkerMessage[] = []
  let wake = () => {}
  const tell = (message: WorkerMessage) => {
    messages.push(message)
    wake()
  }
  worker.on('message', tell)
  worker.on('error', error => tell({ error }))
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
