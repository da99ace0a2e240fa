import type { Worker } from 'node:worker_threads'
import type { Basis } from '../basis'
import type { DatabaseFile } from '../store/connect'
import type { StoreFollower } from '../store/follower'
import type { LogKeeper } from '../store/log-keeper'
import { startThread } from '../threads/start-thread'
import { answerSearch, type SearchAnswers, type SearchRequest } from './requests'

interface Reader {
  worker: Worker
  waiting: Map<number, { resolve(answer: unknown): void; reject(error: unknown): void }>
}

// Asks a worker with a connection of its own.
export class Search implements StoreFollower {
  private reader: Reader | null = null
  private lastId = 0

  constructor(private readonly context: Pick<Basis, 'store'> & { logKeeper: LogKeeper }) {}

  async ask<Kind extends SearchRequest['kind']>(
    request: Extract<SearchRequest, { kind: Kind }>,
  ): Promise<SearchAnswers[Kind]> {
    const { store } = this.context
    // Nobody else can read a store in memory.
    const { file } = store
    const answer = file ? await this.send(file, request) : answerSearch(store, request)
    // Kind and answer belong together.
    return answer as SearchAnswers[Kind]
  }

  // By a connection of its own.
  get isReading(): boolean {
    return this.reader !== null || this.context.logKeeper.isAtWork
  }

  cutOff(): Promise<void> {
    return this.close()
  }

  // Before the store's file is closed or replaced. The next search begins anew.
  async close(): Promise<void> {
    // A search can begin while another one is being ended.
    while (this.isReading) {
      const worker = this.reader?.worker
      this.reader = null
      await Promise.all([worker?.terminate(), this.context.logKeeper.settle()])
    }
  }

  private send(file: DatabaseFile, request: SearchRequest): Promise<unknown> {
    this.reader ??= this.start(file)
    const { waiting, worker } = this.reader
    return new Promise((resolve, reject) => {
      const id = ++this.lastId
      waiting.set(id, { resolve, reject })
      worker.postMessage({ id, request })
    })
  }

  private start(file: DatabaseFile): Reader {
    const worker = startThread('search-worker', { workerData: file })
    const reader: Reader = { worker, waiting: new Map() }
    worker.on('message', ({ id, answer, error }) => {
      const request = reader.waiting.get(id)
      reader.waiting.delete(id)
      if (error) request?.reject(error)
      else request?.resolve(answer)
    })
    let failure = new Error('The search was closed')
    worker.on('error', error => {
      failure = error
    })
    worker.on('exit', () => {
      if (this.reader === reader) this.reader = null
      for (const { reject } of reader.waiting.values()) reject(failure)
    })
    return reader
  }
}
