/*
 * Picks a colour for a new label: first from a fixed list, then from computed hues, and at last
 * from the list again, even if taken. Existing colours are normalized before they are compared, so
 * both sources must yield lower-case "#rrggbb".
 */
import type { Label } from '../records'
import { normalizeProjectColor } from './colors'

export const LABEL_AUTO_COLORS: readonly string[] = (
  '#ef4444 #f97316 #f59e0b #eab308 #84cc16 #22c55e #10b981 #14b8a6 ' +
  '#06b6d4 #0ea5e9 #3b82f6 #6366f1 #4f46e5 #8b5cf6 #a855f7 #9333ea ' +
  '#d946ef #c026d3 #ec4899 #db2777 #f43f5e #e11d48 #0891b2 #0284c7 ' +
  '#059669 #65a30d #ca8a04 #78716c #64748b #475569 #0d9488 #7c3aed'
).split(' ')

// The colour offered for a new label. Once all are taken, hues a golden angle apart:
// neighbours stay easy to tell.
export function pickNextLabelColor(existing: readonly Pick<Label, 'color'>[]): string {
  const used = new Set(existing.map(label => normalizeProjectColor(label.color)))
  const free = LABEL_AUTO_COLORS.find(color => !used.has(color))
  if (free) return free
  for (let step = 0; step < 360; step++) {
    // Step 0 is hue 0 and gives #c52626; step 1 is hue 137.508 and gives the green #26c554.
    const color = hslToHex((step * 137.508) % 360, 68, 46)
    if (!used.has(color)) return color
  }
  // Reached only when all 360 hues are taken too; 400 labels would give index 400 % 32 = 16.
  return LABEL_AUTO_COLORS[existing.length % LABEL_AUTO_COLORS.length]!
}

// Hue in degrees, the others in percent.
function hslToHex(hue: number, saturation: number, lightness: number): string {
  const light = lightness / 100
  // Keeps light plus or minus spread within 0 to 1, so each channel fits two hex digits.
  const spread = (saturation / 100) * Math.min(light, 1 - light)
  const channel = (offset: number) => {
    const place = (offset + hue / 30) % 12
    const value = light - spread * Math.max(-1, Math.min(place - 3, 9 - place, 1))
    return Math.round(value * 255)
      .toString(16)
      .padStart(2, '0')
  }
  return `#${channel(0)}${channel(8)}${channel(4)}`
}
