import { Worker, type WorkerOptions } from 'node:worker_threads'

// The same from the built program and from this file: tests run the threads that users run.
const built = new URL('../../dist/host/', import.meta.url)

// Whatever takes long is done beside the main thread. `tools/build.mjs` names the threads. Nobody who
// wants to end waits for one.
export function startThread(name: string, options?: WorkerOptions): Worker {
  const worker = new Worker(new URL(`${name}.js`, built), options)
  worker.unref()
  return worker
}
