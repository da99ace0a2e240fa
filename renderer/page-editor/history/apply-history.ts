import type { Node } from 'prosemirror-model'
import { CellSelection, inSameTable, pointsAtCell } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import type { CodePane } from '../blocks/code/code-pane'
import { codePanesAt } from '../blocks/code/registry'
import { appendInvariantNormalization } from '../core/document-rules'
import { selectionBetween } from '../core/own-carets'
import {
  NOTE_HISTORY_APPLY_TR,
  SCROLL_SUPPRESS_TR,
  TABLE_FILTER_EXEMPT_TR,
} from '../core/transaction-metas'
import { HISTORY_FLASH_TR, historyFlashRange } from './history-flash'
import type { NoteHistoryApplication } from './step-history'
import { tellOfHistory } from './undo-in-page'

// False: it does not fit what is shown, and nothing happened.
export function applyNoteHistoryApplication(
  view: EditorView,
  application: Exclude<NoteHistoryApplication, { kind: 'nothing' }>,
): boolean {
  try {
    const { tr } = view.state
    if (application.kind === 'steps') {
      for (const step of application.steps) tr.step(step)
    } else {
      tr.replaceWith(0, tr.doc.content.size, application.doc.content)
    }
    const ownMaps = tr.mapping.maps.length
    appendInvariantNormalization(tr)
    const flash = historyFlashRange(tr, application, ownMaps)
    const pane = changedCode(view, tr.doc)
    const isInText = !pane && flash && application.kind === 'steps'
    // Whoever undoes what he wrote in a block goes on there, and the page's caret stays beside it.
    const isInBlock = !view.hasFocus() && view.dom.contains(document.activeElement)
    const isWhole = application.kind !== 'steps'
    if (application.selection && (isInText || isWhole || !isInBlock)) {
      const end = tr.doc.content.size
      const { anchor, head } = application.selection
      const $anchor = tr.doc.resolve(Math.min(Math.max(0, anchor), end))
      const $head = tr.doc.resolve(Math.min(Math.max(0, head), end))
      const isOfCells = pointsAtCell($anchor) && pointsAtCell($head) && inSameTable($anchor, $head)
      tr.setSelection(
        isOfCells ? new CellSelection($anchor, $head) : selectionBetween($anchor, $head),
      )
    }
    if (flash) tr.setMeta(HISTORY_FLASH_TR, flash)
    tr.setMeta(TABLE_FILTER_EXEMPT_TR, { clear: 'all' }).setMeta(NOTE_HISTORY_APPLY_TR, true)
    view.dispatch(pane ? tr.setMeta(SCROLL_SUPPRESS_TR, true) : tr.scrollIntoView())
    tellOfHistory(view)
    pane?.showCaret()
    // Whoever undoes from inside of a block goes on writing where it led to.
    if (isInText && view.dom.contains(document.activeElement)) view.focus()
    return true
  } catch (error) {
    console.warn('Шаг истории не применился:', error)
    return false
  }
}

// What is undone in code is seen there. The caret of the page may stand far away from it.
function changedCode(view: EditorView, after: Node): CodePane | undefined {
  const { doc } = view.state
  const start = doc.content.findDiffStart(after.content)
  const end = doc.content.findDiffEnd(after.content)
  if (start === null || !end) return undefined
  const [old, block] = [doc.nodeAt(start), after.nodeAt(start)]
  const isItself = block && block.type === old?.type && end.b === start + block.nodeSize
  const panes = isItself ? codePanesAt(view, start) : []
  return panes.find(({ code }) => code.hasFocus) ?? panes[0]
}
