import type { Label } from '../records'
import { normalizeProjectColor } from './colors'

const DEFAULT_LABEL_PALETTE: readonly Label[] = [
  { name: 'Срочно', color: '#ef4444' },
  { name: 'Баг', color: '#f97316' },
  { name: 'Фича', color: '#22c55e' },
  { name: 'Дизайн', color: '#a855f7' },
]
// Kept in a project that is made in English. Else the default palette would be another one on another
// device.
export const ENGLISH_LABEL_PALETTE: readonly Label[] = [
  { name: 'Urgent', color: '#ef4444' },
  { name: 'Bug', color: '#f97316' },
  { name: 'Feature', color: '#22c55e' },
  { name: 'Design', color: '#a855f7' },
]
const DEFAULT_LABEL_COLOR = '#64748b'

// The labels that a project offers. A palette without any reads as the default one.
export function normalizeLabelPalette(raw: unknown): Label[] {
  const labels = Array.isArray(raw) ? raw.flatMap(toLabel) : []
  const palette = dedupLabels(labels)
  return palette.length > 0 ? palette : DEFAULT_LABEL_PALETTE.map(label => ({ ...label }))
}

export function dedupLabels(labels: readonly Label[]): Label[] {
  const seen = new Set<string>()
  return labels.flatMap(label => {
    const name = label.name.trim()
    const key = name.toLowerCase()
    if (seen.has(key)) return []
    seen.add(key)
    return [{ ...label, name }]
  })
}

export function filterLabelFromPalette(palette: readonly Label[], name: string): Label[] {
  const removed = name.trim().toLowerCase()
  return palette.filter(label => label.name.trim().toLowerCase() !== removed)
}

function toLabel(entry: unknown): Label[] {
  if (typeof entry !== 'object' || entry === null) return []
  const { name, color } = entry as { name?: unknown; color?: unknown }
  // A name such as 2026 may have been stored as a number.
  const text = typeof name === 'string' || typeof name === 'number' ? String(name).trim() : ''
  if (text === '') return []
  return [{ name: text, color: color ? normalizeProjectColor(color) : DEFAULT_LABEL_COLOR }]
}
