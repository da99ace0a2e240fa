/*
 * Holds the colours a note's marker, underline and text can take: fixed swatches for each mode,
 * plus one colour of the user's own that is kept in places between uses. Reading and keeping go
 * through the same mode-to-key lookup, so what is kept for a mode is what is read back for it. An
 * own colour is kept in its plain form, and customMarkerCss makes it see-through only when a
 * marker is applied.
 */
import type { MessageKey } from '../../../shared/messages'
import { places } from '../../shell'
import { normalizeNoteColor } from '../input/default-font-size'

export type DecorationMode = 'marker' | 'underline' | 'text'

interface Swatch {
  tip: MessageKey
  // As the page stores it. Empty: none.
  css: string
}

// Light enough for the letters on both papers.
export const SWATCHES: Record<DecorationMode, readonly Swatch[]> = {
  marker: [
    { tip: 'noteToolbar.markerYellow', css: 'rgba(253, 224, 71, 0.55)' },
    { tip: 'noteToolbar.markerGreen', css: 'rgba(134, 239, 172, 0.55)' },
    { tip: 'noteToolbar.markerBlue', css: 'rgba(125, 211, 252, 0.55)' },
    { tip: 'noteToolbar.markerPink', css: 'rgba(249, 168, 212, 0.55)' },
    { tip: 'noteToolbar.markerGray', css: 'rgba(209, 213, 219, 0.65)' },
  ],
  underline: [
    { tip: 'noteToolbar.underlineYellow', css: 'rgb(202, 138, 4)' },
    { tip: 'noteToolbar.underlineGreen', css: 'rgb(22, 163, 74)' },
    { tip: 'noteToolbar.underlineBlue', css: 'rgb(2, 132, 199)' },
    { tip: 'noteToolbar.underlinePink', css: 'rgb(219, 39, 119)' },
    { tip: 'noteToolbar.underlineGray', css: 'rgb(107, 114, 128)' },
  ],
  text: [
    { tip: 'noteToolbar.textDefault', css: '' },
    { tip: 'noteToolbar.textRed', css: '#ef4444' },
    { tip: 'noteToolbar.textGreen', css: '#16a34a' },
    { tip: 'noteToolbar.textBlue', css: '#3b82f6' },
    { tip: 'noteToolbar.textOrange', css: '#f97316' },
  ],
}

// Marker and underline share their own colour.
const OWN_COLORS = {
  marker: { key: 'zelkora.note.customMarkerColor', fallback: '#fde047' },
  text: { key: 'zelkora.note.customTextColor', fallback: '#ef4444' },
}

const ownColorOf = (mode: DecorationMode) => OWN_COLORS[mode === 'text' ? 'text' : 'marker']

export function readOwnColor(mode: DecorationMode): string {
  const { key, fallback } = ownColorOf(mode)
  // A missing entry is read as an empty string, and whatever normalizeNoteColor turns down as null
  // or undefined gives way to the fallback.
  return normalizeNoteColor(places.getItem(key) ?? '') ?? fallback
}

export function keepOwnColor(mode: DecorationMode, color: string): void {
  places.setItem(ownColorOf(mode).key, color)
}

// A marker lets the letters through.
export function customMarkerCss(color: string): string {
  // Needs # and six hex digits: '#fde047' is cut into fd, e0 and 47, giving 'rgba(253, 224, 71,
  // 0.55)', the same as the yellow swatch. A short '#abc' would end in NaN.
  const parts = [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
  return `rgba(${parts.join(', ')}, 0.55)`
}
