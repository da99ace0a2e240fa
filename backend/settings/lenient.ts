import type { z } from 'zod'

// Reads what an older version, another device or a hand has written: only the
// parts of the value that are wrong are left out. `undefined` when nothing of it
// can be used.
export function parseLeniently<Schema extends z.ZodType>(
  schema: Schema,
  value: unknown,
): { value: z.output<Schema> | undefined; isWhole: boolean } {
  let rest = value
  while (rest !== undefined) {
    const parsed = schema.safeParse(rest)
    if (parsed.success) return { value: parsed.data, isWhole: rest === value }
    rest = without(
      rest,
      parsed.error.issues.map(issue => issue.path),
    )
  }
  return { value: undefined, isWhole: value === undefined }
}

function without(value: unknown, paths: PropertyKey[][]): unknown {
  if (typeof value !== 'object' || value === null) return undefined
  const parts = new Map<string, unknown>(Object.entries(value))
  const wrong = new Map<string, PropertyKey[][]>()
  for (const [first, ...inside] of paths) {
    // The whole is wrong, or lacks a part that it can't do without.
    if (first === undefined || !parts.has(String(first))) return undefined
    wrong.set(String(first), [...(wrong.get(String(first)) ?? []), inside])
  }
  for (const [key, inside] of wrong) {
    const rest = without(parts.get(key), inside)
    if (rest === undefined) parts.delete(key)
    else parts.set(key, rest)
  }
  return Array.isArray(value) ? [...parts.values()] : Object.fromEntries(parts)
}
