/*
 * Turns the main selection of the active tab's code editor into a question in the chat draft, and
 * opens the chat if it is closed. The prompt is built by a function of its own that never reads
 * the editor, so it can be called with just a text and a language.
 */
import { useAppStore } from '../shell'
import { getCodeEditorForItem } from '../text-editor'
import { translateCached, useToastStore } from '../ui'
import { tabOf, useEditorStore } from '../workspace'

const EXPLAIN_MAX_CHARS = 6000

// Writes the question. Sending it is left to the user.
export function explainSelection(): void {
  const state = useEditorStore.getState()
  const tab = tabOf(state, state.activeTabId)
  const view = tab && getCodeEditorForItem(tab.itemId)?.getView()
  if (!view) return
  const { from, to } = view.state.selection.main
  const selection = view.state.sliceDoc(from, to).trim()
  // Blanks alone count as no selection.
  if (selection === '') {
    useToastStore.getState().push(translateCached('palette.selectFirst'), 'warn')
    return
  }
  const { chatOpen, setChatDraft, toggleChat } = useAppStore.getState()
  setChatDraft(buildExplainPrompt(selection, tab.language))
  if (!chatOpen) toggleChat()
}

export function buildExplainPrompt(selection: string, language: string | null): string {
  const text = selection.trim()
  const isCut = text.length > EXPLAIN_MAX_CHARS
  const body = isCut
    ? `${text.slice(0, EXPLAIN_MAX_CHARS)}\n${translateCached('chat.codeCut')}`
    : text
  // Null, an empty string, "plain" and "plaintext" give an empty label, which drops both the
  // brackets in the question and the tag of the fence.
  const label = language === null || /^(plain(text)?)?$/.test(language) ? '' : language
  const question = translateCached('chat.explainCode', { language: label && ` (${label})` })
  return `${question}\n\n\`\`\`${label}\n${body}\n\`\`\``
}
