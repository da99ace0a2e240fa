// Nothing when the key does not move the active option.
export function moveActiveIndex(current: number, key: string, count: number): number | undefined {
  // Without this, End in an empty list would answer -1.
  if (count <= 0) return undefined
  switch (key) {
    case 'ArrowDown':
      // Stops at the last option instead of wrapping round.
      return Math.min(current + 1, count - 1)
    case 'ArrowUp':
      return Math.max(current - 1, 0)
    case 'Home':
      return 0
    case 'End':
      return count - 1
    default:
      return undefined
  }
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey'>

export function isTypeAheadKey({ key, ctrlKey, metaKey, altKey }: KeyPress): boolean {
  // Named keys such as "Enter" are longer than one character. Space is left out because it picks
  // the active option.
  return key.length === 1 && key.trim() !== '' && !ctrlKey && !metaKey && !altKey
}

export function typeAheadMatch(labels: readonly string[], buffer: string): number {
  // Every label starts with an empty string, so the first would match.
  if (!buffer) return -1
  return labels.findIndex(label => label.toLowerCase().startsWith(buffer.toLowerCase()))
}
