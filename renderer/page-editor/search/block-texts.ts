import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { readComparisonText, replaceInComparison } from '../blocks/code/comparison-text'
import { codePlaceAt } from '../blocks/code/registry'
import { embeddedTitle } from '../blocks/embeds/embedded-item'

// Some blocks keep a text for themselves instead of lines of the page: code, captions,
// titles. It has no positions in the page, and is shown in an element of the block.

export interface TextRange {
  from: number
  to: number
}

interface BlockText {
  selector: string
  // None: the text belongs to something else, and isn't written here.
  attribute?: string
}

const blockTexts: Record<string, BlockText> = {
  code_block: { selector: '.cm-content', attribute: 'source' },
  image_figure: { selector: 'figcaption', attribute: 'caption' },
  section: { selector: '.note-section-title', attribute: 'title' },
  page_embed: { selector: '.note-page-embed-title' },
  diagram_embed: { selector: '.note-diagram-embed-title' },
  file_attachment_chip: { selector: '.note-file-chip-name' },
}

// Undefined: the block has no such text.
export function readBlockText(node: Node): { text: string; isFixed: boolean } | undefined {
  if (node.type.name === 'html_block') return { text: readComparisonText(node), isFixed: false }
  const kind = blockTexts[node.type.name]
  if (!kind) return undefined
  const { attribute } = kind
  const text = attribute
    ? String(node.attrs[attribute])
    : (node.attrs.filename ?? embeddedTitle(node) ?? '')
  return { text, isFixed: !attribute }
}

export function replaceInBlockText(
  tr: Transaction,
  pos: number,
  { from, to }: TextRange,
  replacement: string,
): void {
  const node = tr.doc.nodeAt(pos)
  if (node?.type.name === 'html_block') {
    tr.setNodeAttribute(pos, 'html', replaceInComparison(node, { from, to }, replacement))
    return
  }
  const attribute = node && blockTexts[node.type.name]?.attribute
  if (!attribute) return
  const text = String(node.attrs[attribute])
  tr.setNodeAttribute(pos, attribute, text.slice(0, from) + replacement + text.slice(to))
  // The former folds would hide other lines when the page is opened again.
  if (node.attrs.folds) tr.setNodeAttribute(pos, 'folds', null)
}

// Null while it isn't drawn, as lines of code that are out of sight.
export function drawnBlockText(view: EditorView, pos: number, { from, to }: TextRange) {
  const range = document.createRange()
  const inCode = codePlaceAt(view, pos, { from, to })
  if (inCode) {
    if (!inCode.pane.isDrawn) return null
    const { code } = inCode.pane
    if (inCode.from < code.viewport.from || inCode.to > code.viewport.to) return null
    const [start, end] = [code.domAtPos(inCode.from), code.domAtPos(inCode.to)]
    range.setStart(start.node, start.offset)
    range.setEnd(end.node, end.offset)
    return range
  }
  const node = view.state.doc.nodeAt(pos)
  const dom = view.nodeDOM(pos)
  const kind = node && blockTexts[node.type.name]
  const text = kind && dom instanceof Element && dom.querySelector(kind.selector)?.firstChild
  if (!(text instanceof Text) || text.length < to) return null
  range.setStart(text, from)
  range.setEnd(text, to)
  return range
}
