import { smallestHitAt } from '../hit-at-point'

// A text page that is open: a text file dropped there becomes its text.
export interface TextPageFileDropTarget {
  itemId: string
  getElements(): readonly (Element | null)[]
  isEmpty(): boolean
  isLocked(): boolean
  // In place of all that stands there.
  loadContent(text: string): void
}

const targets = new Map<string, TextPageFileDropTarget>()

// Answers how to take it away again.
export function registerTextPageFileDrop(target: TextPageFileDropTarget): () => void {
  targets.set(target.itemId, target)
  return () => {
    if (targets.get(target.itemId) === target) targets.delete(target.itemId)
  }
}

export function findTextPageFileDropHitAtPoint(x: number, y: number) {
  return smallestHitAt(x, y, targets.values())
}
