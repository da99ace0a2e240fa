/*
 * Acts on the editor that shows an item, found anew by its id at each call: either selects the
 * place of an error or replaces the text with repaired JSON. Without an editor the jump does
 * nothing, while the repair answers with a translated error.
 */
import { EditorView } from '@codemirror/view'
import { translateCached } from '../../ui'
import { getCodeEditorForItem } from '../editor/code-editor-handle'

// The text may have become shorter since the check.
export function jumpToLintError(itemId: string, from: number, to: number): void {
  const view = getCodeEditorForItem(itemId)?.getView()
  if (!view) return
  // CodeMirror throws on a selection past the end. With 10 characters left, an error at 12 to 15
  // becomes a cursor at 10.
  const inText = (at: number) => Math.min(at, view.state.doc.length)
  const anchor = inText(from)
  view.dispatch({
    selection: { anchor, head: inText(Math.max(from, to)) },
    effects: EditorView.scrollIntoView(anchor, { y: 'center' }),
  })
  view.focus()
}

export async function repairJsonForItem(
  itemId: string,
): Promise<{ ok: true } | { ok: false; error: string }> {
  const { jsonrepair } = await import('jsonrepair')
  // Looked up after the import, since the editor can go while the module loads.
  const editor = getCodeEditorForItem(itemId)
  if (!editor) return { ok: false, error: translateCached('codeLint.editorNotReady') }
  try {
    editor.replaceContent(jsonrepair(editor.getValue()))
    return { ok: true }
  } catch {
    return { ok: false, error: translateCached('codeLint.repairFailed') }
  }
}
