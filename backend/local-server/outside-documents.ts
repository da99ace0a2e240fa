import type { Context } from '../context'
import { convertDocument, type DocumentWork, inDocumentWorker } from '../items/document-work'

const MAX_MS = 30_000

// Pages that come from other programs, or go to them. One at a time and not for ever: whatever
// they are made of, the user's own work goes on.
export class OutsideDocuments {
  private last: Promise<unknown> = Promise.resolve()

  convert({ store }: Pick<Context, 'store'>, work: DocumentWork): Promise<string> {
    const next = this.last.then(async () =>
      // Tests have no built worker.
      store.path ? inDocumentWorker(work, MAX_MS) : convertDocument(work),
    )
    this.last = next.catch(() => {})
    // All works but those to a text page give a string.
    return next as Promise<string>
  }
}
