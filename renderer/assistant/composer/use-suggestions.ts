import { type KeyboardEvent, useState } from 'react'
import { useAppStore } from '../../shell'
import { type Asked, askedBefore, type Suggestion, suggestionsFor } from './suggestions'
import { useOfferedItems } from './use-offered-items'

const NONE: readonly Suggestion[] = []

// The list at the caret follows the text before it. A pick is handed on with what asked for it.
export function useSuggestions(
  text: string,
  caret: number,
  onPick: (suggestion: Suggestion, asked: Asked) => void,
) {
  const before = text.slice(0, caret)
  const asked = askedBefore(before)
  const items = useOfferedItems(asked?.kind === 'item')
  const pinned = useAppStore(state => state.chatPinned)
  // Both belong to the text that they were made at.
  const [closedAt, setClosedAt] = useState<string | null>(null)
  const [moved, setMoved] = useState({ at: '', index: 0 })
  // Who types the same again asks again.
  if (closedAt !== null && closedAt !== before) setClosedAt(null)

  const isOpen = asked !== null && closedAt !== before
  const suggestions = isOpen ? suggestionsFor(asked, items, pinned) : NONE
  const activeIndex = moved.at === before ? Math.min(moved.index, suggestions.length - 1) : 0

  const moveTo = (index: number) => setMoved({ at: before, index })
  function pick(suggestion: Suggestion | undefined) {
    if (suggestion && asked) onPick(suggestion, asked)
  }
  // True: the list took the key.
  function handleKey({ key, shiftKey }: KeyboardEvent): boolean {
    const count = suggestions.length
    if (count === 0) return false
    if (key === 'ArrowDown') moveTo((activeIndex + 1) % count)
    else if (key === 'ArrowUp') moveTo((activeIndex + count - 1) % count)
    else if (key === 'Escape') setClosedAt(before)
    else if ((key === 'Enter' && !shiftKey) || key === 'Tab') pick(suggestions[activeIndex])
    else return false
    return true
  }
  return { suggestions, activeIndex, handleKey, moveTo, pick, close: () => setClosedAt(before) }
}
