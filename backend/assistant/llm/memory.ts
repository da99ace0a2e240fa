import type { AppliedBatch } from '../../../shared/assistant/schemas'
import type { StoreFollower } from '../../store/follower'
import type { Undo } from '../proposals/undo'

interface Turn {
  pageId: string
  requestId: string | undefined
  abort: AbortController
}

// What only holds while the program runs and its store stays the same.
export class AssistantMemory implements StoreFollower {
  private readonly turns = new Set<Turn>()
  // The mark of the text that the model had read, by the proposal to replace it.
  readonly readBodies = new Map<string, string>()
  // A question about an address is open.
  isAsking = false
  readonly undos = new Map<string, Undo>()
  // What was answered for a batch, by its proposals: the page may not have heard it.
  readonly appliedBatches = new Map<string, AppliedBatch>()

  get isAnswering(): boolean {
    return this.turns.size > 0
  }

  async run<T>(
    { pageId, requestId }: Omit<Turn, 'abort'>,
    work: (signal: AbortSignal) => Promise<T>,
  ): Promise<T> {
    const turn = { pageId, requestId, abort: new AbortController() }
    this.turns.add(turn)
    try {
      return await work(turn.abort.signal)
    } finally {
      this.turns.delete(turn)
    }
  }

  // Without an id: every answer for that page.
  stop(pageId: string, requestId?: string): void {
    for (const turn of this.turns) {
      const isMeant = requestId === undefined || turn.requestId === requestId
      if (turn.pageId === pageId && isMeant) turn.abort.abort(STOPPED)
    }
  }

  cutOff(): void {
    this.forget()
  }

  storeReplaced(): void {
    this.forget()
  }

  private forget(): void {
    for (const turn of this.turns) turn.abort.abort(STORE_CLOSED)
    this.readBodies.clear()
    this.undos.clear()
    this.appliedBatches.clear()
  }
}

// Why an answer was broken off.
export const STOPPED = Symbol('stopped')
const STORE_CLOSED = Symbol('store closed')
