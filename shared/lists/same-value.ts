// Of JSON values. Runs over every field of every row at each refresh: lists of keys would
// take three times as long.
export function isSameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((value, index) => isSameValue(value, b[index]))
  }
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>]
  let surplus = 0
  for (const key in left) {
    const value = left[key]
    if (value !== right[key] && !isSameValue(value, right[key])) return false
    surplus += 1
  }
  for (const _ in right) surplus -= 1
  return surplus === 0
}
