export const PROJECT_COLORS = [
  '#6366f1',
  '#3b82f6',
  '#06b6d4',
  '#14b8a6',
  '#22c55e',
  '#eab308',
  '#f97316',
  '#ef4444',
  '#ec4899',
  '#8b5cf6',
  '#64748b',
] as const

const DEFAULT_PROJECT_COLOR = PROJECT_COLORS[0]

// The same colours in the order in which new projects take them: neighbours in the
// list are easy to tell apart.
const PROJECT_AUTO_COLOR_ORDER = [
  '#6366f1',
  '#f97316',
  '#22c55e',
  '#ec4899',
  '#06b6d4',
  '#eab308',
  '#ef4444',
  '#14b8a6',
  '#8b5cf6',
  '#3b82f6',
  '#64748b',
] as const

const HEX6 = /^#[0-9a-f]{6}$/

// Any stored colour in its one form; what is no colour gives the default.
export function normalizeProjectColor(value: unknown): string {
  if (typeof value !== 'string') return DEFAULT_PROJECT_COLOR
  const text = value.trim().toLowerCase()
  const color = (text.startsWith('#') ? text : `#${text}`).replace(
    /^#([0-9a-f])([0-9a-f])([0-9a-f])$/,
    '#$1$1$2$2$3$3',
  )
  return HEX6.test(color) ? color : DEFAULT_PROJECT_COLOR
}

// The colour used least so far.
export function pickAutoProjectColor(usedColors: readonly unknown[]): string {
  const counts = new Map<string, number>()
  for (const used of usedColors) {
    const color = normalizeProjectColor(used)
    counts.set(color, (counts.get(color) ?? 0) + 1)
  }
  const count = (color: string) => counts.get(color) ?? 0
  return PROJECT_AUTO_COLOR_ORDER.reduce<string>(
    (least, color) => (count(color) < count(least) ? color : least),
    DEFAULT_PROJECT_COLOR,
  )
}
