/*
 * Makes a surface of one input or textarea, to serve a single menu. The text and the selection are
 * noted when the surface is made, and `live` compares the field with these notes, so a caller
 * learns whether a suggestion still fits the word it was made for.
 */
import type { ContextMenuSnapshot, ContextMenuSurface, Invocation } from './surfaces'

export type TextField = HTMLInputElement | HTMLTextAreaElement

// Plain fields register nothing: the host makes a surface of the focused one for
// a single menu.
export function makeFieldSurface(
  field: TextField,
  byMouse: boolean,
): { surface: ContextMenuSurface; snapshot: ContextMenuSnapshot } {
  const { value, selectionStart, selectionEnd } = field
  // Inputs such as `email` and `number` have no selection offsets: both are null, and the
  // selection counts as empty.
  const isEmpty = selectionStart === selectionEnd
  const surface: ContextMenuSurface = {
    // The keyboard's snapshot is already made below, together with the surface.
    buildKeyboardSnapshot: () => null,
    // These are 0 or 1, not counts: a text that was changed and then restored gives 0 again.
    live: () => ({
      docVersion: field.value === value ? 0 : 1,
      selectionVersion:
        field.selectionStart === selectionStart && field.selectionEnd === selectionEnd ? 0 : 1,
    }),
    execute(id) {
      if (id === 'edit.selectAll') field.select()
    },
    surfaceEl: () => field,
    paste: { kind: 'exec-insert', target: () => field },
  }
  return {
    surface,
    snapshot: {
      ...invocationOf(field, byMouse),
      selection: {
        empty: isEmpty,
        wholeBlocks: false,
        hasTextSelection: !isEmpty,
        clickedInsideSelection: !isEmpty,
        hasCellSelection: false,
      },
      locked: 'no',
      surface: { kind: 'field' },
    },
  }
}

export function isTextField(element: Element | null): element is TextField {
  if (element instanceof HTMLTextAreaElement) return true
  // Checkboxes and buttons are inputs too, so the type decides. An input without a type attribute
  // reports `text`.
  return element instanceof HTMLInputElement && TEXT_TYPES.has(element.type)
}

const TEXT_TYPES = new Set(['text', 'search', 'url', 'email', 'password', 'tel', 'number'])

// The place of a field's caret can't be asked for: the menu opens below its left edge.
function invocationOf(field: TextField, byMouse: boolean): Invocation {
  if (byMouse) return { invokedBy: 'mouse' }
  const { left, top, height } = field.getBoundingClientRect()
  return { invokedBy: 'keyboard', caretRect: { x: left, y: top, width: 0, height } }
}
