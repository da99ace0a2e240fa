/*
 * Wraps one CodeMirror view in the handle by which toolbar, menu and page drive it. Methods read
 * the view's state when they are called, so the handle stays good while the document changes. New
 * content goes through replaceText, for formatted JSON as well.
 */
import { foldAll, unfoldAll } from '@codemirror/language'
import type { Compartment } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import { prettyPrintJson } from '../../../shared/code/structured/json-tools'
import { translateCached } from '../../ui'
import type { CodeEditorHandle } from '../editor/code-editor-handle'
import { type CodeEditorStats, collectStats } from '../editor/editor-stats'
import { buildWrapCompartment } from '../editor/line-wrap'
import { openSearch } from '../editor/open-search'
import { replaceText } from '../editor/replace-text'
import { toggleSearchPanel } from '../editor/search-panel'

// Drives the editor of a text page, whose lines wrap by what `wrap` holds.
export function handleOfView(
  view: EditorView,
  wrap: Compartment,
  onStatsChange: (stats: CodeEditorStats) => void,
): CodeEditorHandle {
  const replaceContent: CodeEditorHandle['replaceContent'] = (text, effects) =>
    replaceText(view, text, effects)
  const computeHeavyStats = () => onStatsChange(collectStats(view))
  return {
    getView: () => view,
    getValue: () => view.state.doc.toString(),
    focus: () => view.focus(),
    replaceContent,
    formatJson() {
      const result = prettyPrintJson(view.state.doc.toString(), translateCached)
      // Text that can't be parsed stays as it is. The caller gets the failed result, and the focus
      // doesn't move.
      if (!result.ok) return result
      replaceContent(result.text)
      view.focus()
      return { ok: true }
    },
    computeHeavyStats,
    openSearch: () => void openSearch(view),
    toggleSearch: () => void toggleSearchPanel(view),
    foldAll() {
      foldAll(view)
      // Folding from a button or menu takes the focus away from the text, so it is given back.
      view.focus()
    },
    unfoldAll() {
      unfoldAll(view)
      view.focus()
    },
    setLineWrap(isOn) {
      // What was applied may differ from what was asked, as the document has a say in it. Callers
      // should go by the returned value.
      const { applied, extension } = buildWrapCompartment(view.state.doc, wrap, isOn)
      // Reconfiguring the compartment swaps the wrapping alone and leaves text, selection and undo
      // history in place.
      view.dispatch({ effects: wrap.reconfigure(extension) })
      return applied
    },
  }
}
