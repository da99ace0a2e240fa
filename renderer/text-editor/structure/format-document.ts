import { formatXml } from '../../../shared/code/structured/xml-tools'
import { translateCached, useToastStore } from '../../ui'
import type { CodeEditorHandle } from '../editor/code-editor-handle'

// All of a JSON or XML text. Says so when it is no JSON.
export function formatDocument(editor: CodeEditorHandle, language: string): void {
  if (language === 'xml') {
    editor.replaceContent(formatXml(editor.getValue()))
    return
  }
  const result = editor.formatJson()
  if (result.ok) return
  const reason = result.error || translateCached('codeToolbar.invalidJson')
  useToastStore.getState().push(reason, 'error')
}
