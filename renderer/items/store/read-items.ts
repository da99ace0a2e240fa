import type { ItemSummary } from '../../../shared/records'
import { invoke } from '../../ui'

const STEP = 1000

// Whose rows the window got last, and how many. Of a list that it has only what is new travels.
let last: { projectId: string | null; length: number } = { projectId: null, length: 0 }

// The items of a project, or of all. Many thousands come in steps: in between other requests are
// answered, and letters drawn. Whoever doesn't want them any more gets what has come.
export async function readItems(
  projectId: string | null,
  isWanted = () => true,
): Promise<ItemSummary[]> {
  for (let known = 0; ; ) {
    if (last.projectId === projectId) known = Math.max(known, last.length)
    const first = known + STEP
    const items = await invoke('items:list', { ...(projectId && { projectId }), first })
    known = items.length
    last = { projectId, length: known }
    if (known < first || !isWanted()) return items
  }
}
