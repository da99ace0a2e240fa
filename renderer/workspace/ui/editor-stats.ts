// What the status bar tells of a text.
export interface EditorStats {
  lines: number
  chars: number
  // 0 while the heavy numbers are pending.
  words: number
  charsNoSpaces?: number
  // In UTF-8.
  bytes?: number
  // The text is too large to count these at each edit: they wait until the user asks.
  heavyPending?: boolean
  // Of a document.
  checklistDone?: number
  checklistTotal?: number
  // Of the selected table cells that hold numbers, from two on.
  numericCount?: number
  numericSum?: string
  numericAvg?: string
  numericMin?: string
  numericMax?: string
}

export const EMPTY_EDITOR_STATS: EditorStats = { lines: 1, chars: 0, words: 0 }
