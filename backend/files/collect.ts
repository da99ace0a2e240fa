import { otherTexts } from '../attachments/collect'
import type { Basis } from '../basis'

// Removes the files whose item is gone when no text shows them either.
export async function collectFiles({ store }: Pick<Basis, 'store'>): Promise<void> {
  const isLost = 'item_id IS NULL AND id NOT IN (SELECT file_id FROM file_refs)'
  const lost = new Set(
    store.all<{ id: string }>(`SELECT id FROM files WHERE ${isLost}`).map(({ id }) => id),
  )
  if (lost.size === 0) return
  for await (const text of otherTexts(store)) {
    for (const id of lost) if (text.includes(id)) lost.delete(id)
  }
  // A page can have taken one in meanwhile.
  store.write(() => {
    for (const id of lost) store.run(`DELETE FROM files WHERE id = ? AND ${isLost}`, id)
  })
}
