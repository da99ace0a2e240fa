import { once } from 'node:events'
import type { Worker } from 'node:worker_threads'
import { Turns } from '../../shared/turns'
import type { StoreFollower } from '../store/follower'
import type { DocumentAnswer, DocumentWork } from '../texts/document-work'
import { startThread } from '../threads/start-thread'

const MAX_MS = 30_000
const IDLE_MS = 60_000

// Pages that come from other programs, or go to them. One at a time and not for ever: whatever
// they are made of, the user's own work goes on.
export class OutsideDocuments implements StoreFollower {
  private readonly turns = new Turns()
  // It takes seconds to start, so it waits a while for more.
  private worker: Worker | null = null
  private end: NodeJS.Timeout | undefined

  convert<Work extends DocumentWork>(work: Work): Promise<DocumentAnswer<Work>> {
    return this.turns.take(() => this.inWorker(work)) as Promise<DocumentAnswer<Work>>
  }

  private async inWorker(work: DocumentWork): Promise<unknown> {
    clearTimeout(this.end)
    this.worker ??= startWorker()
    try {
      const answer = once(this.worker, 'message', { signal: AbortSignal.timeout(MAX_MS) })
      this.worker.postMessage(work)
      const [result] = await answer
      this.end = setTimeout(() => this.close(), IDLE_MS).unref()
      return result
    } catch (error) {
      this.close()
      throw error
    }
  }

  // The worker holds the pages that it had last.
  storeLocked(): void {
    this.close()
  }

  private close(): void {
    void this.worker?.terminate()
    this.worker = null
  }
}

function startWorker(): Worker {
  const worker = startThread('document-worker')
  // Whoever waits for it hears of it too.
  worker.on('error', () => {})
  return worker
}
