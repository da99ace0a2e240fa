/*
 * Works out a checklist's progress and its changed lists. An undefined list is read as empty, and
 * a change returns an array of its own even where nothing came of it.
 */
import type { ChecklistItem } from '../../../shared/records'

// A task's own short list. Every change makes a whole new one.

type Checklist = readonly ChecklistItem[] | undefined

export interface ChecklistProgress {
  done: number
  total: number
  percent: number
}

export function getChecklistProgress(list: Checklist): ChecklistProgress {
  const total = list?.length ?? 0
  const done = list?.filter(item => item.done).length ?? 0
  // An empty list gives 0 instead of NaN; 1 of 3 gives 33.
  return { done, total, percent: total === 0 ? 0 : Math.round((done / total) * 100) }
}

export function addChecklistItem(list: Checklist, text: string, done = false): ChecklistItem[] {
  const trimmed = text.trim()
  const items = [...(list ?? [])]
  // Blank text adds nothing, so the length tells a caller whether an entry came in.
  return trimmed ? [...items, { id: newChecklistItemId(), text: trimmed, done }] : items
}

// What is copied out of a checklist has a box before each line.
export function addPastedLine(list: Checklist, line: string): ChecklistItem[] {
  // Of "- [x] Milk" the box takes "- [x] ", which leaves Milk as done. Without a match the whole
  // line is an open entry.
  const [box = '', sign] = /^\s*(?:[-*+]\s+)?\[([ x])\](?:\s+|$)/i.exec(line) ?? []
  return addChecklistItem(list, line.slice(box.length), sign?.toLowerCase() === 'x')
}

export function toggleChecklistItem(list: Checklist, id: string): ChecklistItem[] {
  return (list ?? []).map(item => (item.id === id ? { ...item, done: !item.done } : item))
}

// An item is never without a text.
export function updateChecklistText(list: Checklist, id: string, text: string): ChecklistItem[] {
  const trimmed = text.trim()
  return (list ?? []).map(item => (item.id === id && trimmed ? { ...item, text: trimmed } : item))
}

export function removeChecklistItem(list: Checklist, id: string): ChecklistItem[] {
  return (list ?? []).filter(item => item.id !== id)
}

function newChecklistItemId(): string {
  // Tells apart entries made in the same millisecond, as those of one paste can be.
  const random = Math.floor(Math.random() * 36 ** 5)
  return `cl_${Date.now().toString(36)}_${random.toString(36).padStart(5, '0')}`
}
