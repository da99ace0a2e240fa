/*
 * Keeps a default letter size in plugin state and turns it into a stored mark when the caret
 * stands in text that carries no size. A transaction with the plugin's metadata changes the size,
 * and appendTransaction then works from the new state. The two normalizers answer null for a size
 * or colour they can't accept.
 */
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state'
import { NOTE_BASE_FONT_PX } from '../core/active-format'

// On a page with letters of another size, what is typed gets that size.

const defaultFontSizeKey = new PluginKey<{ px: number }>('defaultFontSize')

export function setDefaultFontSize(tr: Transaction, px: number): Transaction {
  return tr.setMeta(defaultFontSizeKey, { px })
}

export function defaultFontSizePlugin(px: number): Plugin {
  return new Plugin({
    key: defaultFontSizeKey,
    state: {
      init: () => ({ px }),
      apply: (tr, state) => tr.getMeta(defaultFontSizeKey) ?? state,
    },
    appendTransaction(_transactions, _before, state) {
      const size = defaultFontSizeKey.getState(state)?.px ?? NOTE_BASE_FONT_PX
      const { fontSize } = state.schema.marks
      const { $from, empty } = state.selection
      const isSized =
        size === NOTE_BASE_FONT_PX ||
        !empty ||
        !fontSize ||
        !$from.parent.type.allowsMarkType(fontSize) ||
        fontSize.isInSet($from.marks()) !== undefined
      if (isSized) return null
      const wanted = fontSize.create({ size: `${size}px` })
      if (state.storedMarks && wanted.isInSet(state.storedMarks)) return null
      // Stored marks replace those at the caret, so the set starts from them and bold, for one,
      // isn't lost.
      return state.tr.setStoredMarks(wanted.addToSet(state.storedMarks ?? $from.marks()))
    },
  })
}

const NOTE_FONT_SIZE_MIN_PX = 8
const NOTE_FONT_SIZE_MAX_PX = 96

export function normalizeNoteFontSizePx(input: number | string): number | null {
  const size = typeof input === 'number' ? input : Number.parseInt(input.trim(), 10)
  // NaN fails both comparisons and gives null. The text "18.7px" gives 18, while the number 18.7
  // stays whole.
  return size >= NOTE_FONT_SIZE_MIN_PX && size <= NOTE_FONT_SIZE_MAX_PX ? size : null
}

// As "#" and six signs.
export function normalizeNoteColor(input: string): string | null {
  const color = input.trim().toLowerCase()
  if (/^#[0-9a-f]{6}$/.test(color)) return color
  // "#abc" becomes "#aabbcc".
  return /^#[0-9a-f]{3}$/.test(color) ? color.replace(/[0-9a-f]/g, sign => sign + sign) : null
}
