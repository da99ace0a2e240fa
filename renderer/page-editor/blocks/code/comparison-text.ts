import type { Node } from 'prosemirror-model'
import type { CodeBlockAttrs } from '../../../../shared/editor/schema/code-block'
import {
  type Comparison,
  comparisonHtml,
  parseComparison,
} from '../../../../shared/editor/schema/html-block'

// To the search of the page, the two texts of a comparison are one. What stands between them is
// in no text, so that nothing is found across it.
const SEAM = '\n\0\n'

interface TextRange {
  from: number
  to: number
}

// Nodes never change.
const known = new WeakMap<Node, Comparison | null>()

function comparisonOf(node: Node): Comparison | null {
  const comparison = known.get(node) ?? parseComparison(node.attrs.html, document)
  known.set(node, comparison)
  return comparison
}

export function readComparisonText(node: Node): string {
  const panes = comparisonOf(node)?.panes ?? []
  return panes.map(({ source }) => source).join(SEAM)
}

// The half that holds a stretch of the text, and the place there.
export function placeInPanes(
  panes: readonly Pick<CodeBlockAttrs, 'source'>[],
  { from, to }: TextRange,
): (TextRange & { index: number }) | null {
  let start = 0
  for (const [index, { source }] of panes.entries()) {
    if (from >= start && to <= start + source.length) {
      return { index, from: from - start, to: to - start }
    }
    start += source.length + SEAM.length
  }
  return null
}

export function replaceInComparison(node: Node, range: TextRange, replacement: string): string {
  const comparison = comparisonOf(node)
  const place = comparison && placeInPanes(comparison.panes, range)
  if (!place) return node.attrs.html
  const replaced = (pane: CodeBlockAttrs, index: number): CodeBlockAttrs =>
    index === place.index
      ? {
          ...pane,
          source: pane.source.slice(0, place.from) + replacement + pane.source.slice(place.to),
          // The folds of the former text would hide other lines.
          folds: null,
        }
      : pane
  const [left, right] = comparison.panes
  return comparisonHtml({ ...comparison, panes: [replaced(left, 0), replaced(right, 1)] })
}
