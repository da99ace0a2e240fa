/*
 * Puts a patch of colour before hex colours in the visible text, as widgets that leave the
 * document untouched. A view plugin builds them again when text or viewport changes, and only
 * moves them along while the lines being written hold no `#`.
 */
import { type Extension, RangeSetBuilder } from '@codemirror/state'
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  ViewPlugin,
  type ViewUpdate,
  WidgetType,
} from '@codemirror/view'
import { LARGE_CODE_BODY_CHARS } from '../../../shared/limits'
import { isWithinLine, someChangedLine } from './within-line'

// A patch of colour before each `#rgb`, `#rrggbb` and `#rrggbbaa`.
export function hexSwatchExtension(): Extension {
  return ViewPlugin.fromClass(HexSwatches, { decorations: plugin => plugin.decorations })
}

class HexSwatches {
  decorations: DecorationSet

  constructor(view: EditorView) {
    this.decorations = buildHexDecorations(view)
  }

  update(update: ViewUpdate): void {
    const { view, docChanged, viewportChanged, changes } = update
    if (isWithinLine(update) && !someChangedLine(update, line => line.includes('#'))) {
      this.decorations = this.decorations.map(changes)
    } else if (docChanged || viewportChanged) this.decorations = buildHexDecorations(view)
  }
}

function buildHexDecorations({ state: { doc }, visibleRanges }: EditorView): DecorationSet {
  // Measured on the whole text, not on what is visible.
  if (doc.length > LARGE_CODE_BODY_CHARS) return Decoration.none
  const builder = new RangeSetBuilder<Decoration>()
  for (const { from, to } of visibleRanges) {
    for (const { at, color } of findHexColors(doc.sliceString(from, to))) {
      const widget = new HexSwatchWidget(color)
      // The builder takes places in rising order only, which both loops keep. Side -1 draws the
      // patch before a caret that stands at the same place.
      builder.add(from + at, from + at, Decoration.widget({ widget, side: -1 }))
    }
  }
  return builder.finish()
}

export function findHexColors(text: string): { at: number; color: string }[] {
  // The lookahead refuses what runs on: `#abcd` would otherwise give `#abc`.
  const literals = text.matchAll(/#(?:[\da-f]{8}|[\da-f]{6}|[\da-f]{3})(?!\w)/gi)
  return Array.from(literals, match => ({ at: match.index, color: match[0] }))
}

class HexSwatchWidget extends WidgetType {
  constructor(readonly color: string) {
    super()
  }

  /**
   * Equal widgets keep their element when the decorations are built again.
   */
  override eq(other: HexSwatchWidget): boolean {
    return other.color.toLowerCase() === this.color.toLowerCase()
  }

  toDOM(): HTMLElement {
    const swatch = document.createElement('span')
    swatch.className = 'cm-hex-swatch'
    swatch.style.backgroundColor = this.color
    swatch.ariaHidden = 'true'
    return swatch
  }
}
