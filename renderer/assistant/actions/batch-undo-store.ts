import { create } from 'zustand'

// Batches of proposed changes that were applied and may still be undone. A card is one
// message of a chat and has one record at most. Gone after a reload.
export interface AppliedBatch {
  projectKey: string
  messageTimestamp: string
  undoToken: string
  // What was done.
  text: string
  // "stale": the time for the undo is over.
  status: 'live' | 'stale'
  toastId?: string
  // The message below which it shows, once its own gave way to a new answer.
  shownAt?: string
}

interface BatchUndoStore {
  records: readonly AppliedBatch[]
  register(record: Omit<AppliedBatch, 'status'>): void
  attachToast(projectKey: string, messageTimestamp: string, toastId: string): void
  markStale(projectKey: string, messageTimestamp: string): void
  remove(projectKey: string, messageTimestamp: string): void
  // What shows below one message shows below another from now on.
  moveLines(projectKey: string, from: string, to: string): void
  clear(): void
}

export const useBatchUndoStore = create<BatchUndoStore>((set, get) => {
  const without = (projectKey: string, messageTimestamp: string) =>
    get().records.filter(record => !isOfCard(record, projectKey, messageTimestamp))
  const patch = (projectKey: string, messageTimestamp: string, change: Partial<AppliedBatch>) =>
    set(({ records }) => ({
      records: records.map(record =>
        isOfCard(record, projectKey, messageTimestamp) ? { ...record, ...change } : record,
      ),
    }))
  return {
    records: [],
    register(record) {
      const others = without(record.projectKey, record.messageTimestamp)
      set({ records: [...others, { ...record, status: 'live' }] })
    },
    attachToast: (projectKey, messageTimestamp, toastId) =>
      patch(projectKey, messageTimestamp, { toastId }),
    markStale: (projectKey, messageTimestamp) =>
      patch(projectKey, messageTimestamp, { status: 'stale' }),
    remove: (projectKey, messageTimestamp) =>
      set({ records: without(projectKey, messageTimestamp) }),
    moveLines: (projectKey, from, to) =>
      set(({ records }) => ({
        records: records.map(record =>
          isShownAt(record, projectKey, from) ? { ...record, shownAt: to } : record,
        ),
      })),
    clear: () => set({ records: [] }),
  }
})

export function appliedBatchFor(
  records: readonly AppliedBatch[],
  projectKey: string,
  messageTimestamp: string,
): AppliedBatch | null {
  return records.find(record => isOfCard(record, projectKey, messageTimestamp)) ?? null
}

function isOfCard(record: AppliedBatch, projectKey: string, messageTimestamp: string): boolean {
  return record.projectKey === projectKey && record.messageTimestamp === messageTimestamp
}

export function isShownAt(record: AppliedBatch, projectKey: string, timestamp: string): boolean {
  const { messageTimestamp, shownAt = messageTimestamp } = record
  return record.projectKey === projectKey && shownAt === timestamp
}
