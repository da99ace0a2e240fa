/*
 * Connects the editor of a text page with its item: one function builds the editor extensions, the
 * other the actions behind the context menu. Both ask for the language when something happens
 * instead of keeping it, so a later choice takes effect without building them anew. The item id
 * says where node paths are stored and for which page a decoded text is shown.
 */
import { foldedRanges } from '@codemirror/language'
import type { Extension } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import type { TextPageLanguage } from '../../../shared/code/languages'
import type { CodeSurfaceTools } from '../../ui'
import { codeSurfaceTracker } from '../editor/active-code-surface'
import { capsFor } from '../editor/capabilities'
import type { CodeEditorHandle } from '../editor/code-editor-handle'
import { isFormatKeyDown } from '../editor/code-editor-state'
import { type ChosenLanguage, undoneWithLanguage } from '../editor/language-step'
import { formatDocument } from '../structure/format-document'
import {
  buildPlainCaretTools,
  buildPlainSelectionTools,
  runDecodeToPane,
  runFormatSelection,
  runHashSelection,
  runUnescapeSelection,
  SELECTION_TOOLS_MAX_CHARS,
} from '../structure/selection-tools'
import { useCodePathStore } from './code-path-store'
import { nodePathTracker } from './node-path'
import { pasteGuard } from './paste-guard'

// What an editor does only for a page of its own.

export interface TextPageOptions {
  itemId: string
  // The page has a lock, and is open for now.
  isLocked(): boolean
  language: ChosenLanguage
}

export function textPageExtension(
  { itemId, language }: TextPageOptions,
  getLanguage: () => string,
  getHandle: () => CodeEditorHandle,
): Extension {
  return [
    codeSurfaceTracker(view => ({
      view,
      getLanguage,
      // The tools for a text page offer no others.
      setLanguage: next => language.choose(next as TextPageLanguage),
    })),
    nodePathTracker(getLanguage, path => useCodePathStore.getState().setPath(itemId, path)),
    pasteGuard(),
    undoneWithLanguage(language),
    EditorView.domEventHandlers({
      // False leaves the key to other handlers, as in a read-only editor or a language that can't
      // be formatted. True tells CodeMirror that the key is used up, which also stops the
      // browser's own action.
      keydown(event, view) {
        if (!isFormatKeyDown(event) || view.state.readOnly) return false
        if (!capsFor(getLanguage()).canFormat) return false
        // The handle is asked for at the key press, so it needn't exist yet when the extension is
        // built.
        formatDocument(getHandle(), getLanguage())
        return true
      },
    }),
  ]
}

// For the context menu.
export function textPageTools(
  { itemId, isLocked }: TextPageOptions,
  getLanguage: () => string,
  handle: CodeEditorHandle,
): CodeSurfaceTools {
  // Looks the view up when the action runs, not when the menu is built. Without a view the action
  // does nothing, and what it returns is dropped.
  const ofView = (run: (view: EditorView) => unknown) => () => {
    const view = handle.getView()
    if (view) void run(view)
  }
  // The three decode entries share this action, which isn't told which of them was picked.
  const decode = ofView(view => runDecodeToPane(view, itemId))
  // The keys are the ids that `run` receives. For the fold entry a single fold anywhere is enough
  // to unfold everything; it folds when there is none.
  const actions: Record<string, () => void> = {
    'plain.decode.jwt': decode,
    'plain.decode.base64': decode,
    'plain.decode.url': decode,
    'plain.hashSha256': ofView(view => runHashSelection(view, 'sha256')),
    'plain.hashMd5': ofView(view => runHashSelection(view, 'md5')),
    'plain.formatJson': ofView(runFormatSelection),
    'plain.unescapeJson': ofView(runUnescapeSelection),
    'plain.formatDoc': () => formatDocument(handle, getLanguage()),
    'plain.foldToggle': ofView(({ state }) =>
      foldedRanges(state).size > 0 ? handle.unfoldAll() : handle.foldAll(),
    ),
  }
  return {
    isLocked,
    selectionTools() {
      const view = handle.getView()
      const { from, to } = view?.state.selection.main ?? { from: 0, to: 0 }
      // A selection over the cap isn't cut out of the document. The tools then get an empty text
      // along with the true length, so they can tell it from an empty selection.
      const isShort = to - from <= SELECTION_TOOLS_MAX_CHARS
      return buildPlainSelectionTools(
        isShort ? (view?.state.sliceDoc(from, to) ?? '') : '',
        to - from,
      )
    },
    caretTools: () => buildPlainCaretTools(getLanguage(), handle.getView()?.state.doc.length ?? 0),
    // An id without an action is ignored.
    run: id => actions[id]?.(),
  }
}
