/*
 * Holds the path last told for each page, and copies a path to the clipboard with a toast for
 * either outcome.
 */
import { create } from 'zustand'
import { translateCached, useToastStore } from '../../ui'

// Where the caret stands in JSON or XML, such as `a.b[1]` or `/catalog/book[2]`.
export interface NodePath {
  display: string
  copy: string
}

export const useCodePathStore = create<{
  byItem: ReadonlyMap<string, NodePath>
  setPath(itemId: string, path: NodePath | null): void
}>((set, get) => ({
  byItem: new Map(),
  setPath(itemId, path) {
    // The copy form stands for the whole path. The same place told again, or null for a page
    // without a path, wakes no subscriber.
    if (path?.copy === get().byItem.get(itemId)?.copy) return
    const byItem = new Map(get().byItem)
    if (path) byItem.set(itemId, path)
    else byItem.delete(itemId)
    set({ byItem })
  },
}))

export async function copyPath(path: string): Promise<void> {
  const { push } = useToastStore.getState()
  try {
    await navigator.clipboard.writeText(path)
    push(translateCached('palette.pathCopied', { path }), 'info')
  } catch {
    push(translateCached('noteCode.copyFailed'), 'error')
  }
}
