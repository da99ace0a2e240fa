/*
 * Holds the state and the rules behind the message field: the stored draft, the caret, what would
 * be sent, and whether it may be. Each render derives these afresh from the draft; change and
 * moveCaret feed it, useSuggestions reads text and caret and answers with pick. Keys go to the
 * list first, and Enter reaches submit only if the list did not take it.
 */
import { type KeyboardEvent, type RefObject, useState } from 'react'
import { requiresModel } from '../../../shared/assistant/capture'
import { restoreComposerDraft, useAppStore, useComposerDraft } from '../../shell'
import { useLocaleTag } from '../../ui'
import { warnIfOverCap } from '../chat-cap'
import { chatScope } from '../chat-scope'
import { sendMessage } from '../chat-turn'
import { runSlashCommand } from '../commands/run-command'
import { commandWord, isDeterministic, parseSlashInput } from '../commands/slash-commands'
import { useLlmConfigStore } from '../llm-config-store'
import type { Asked, Suggestion } from './suggestions'
import { useSuggestions } from './use-suggestions'

// One draft for all conversations: the text stays in sight when the user looks something up in
// another project before he sends it.
const DRAFT = 'chat'

export function useComposer(field: RefObject<HTMLTextAreaElement | null>, isAnswering: boolean) {
  const { draft: text, setDraft, clearDraft } = useComposerDraft(DRAFT)
  const [caret, setCaret] = useState(text.length)
  const locale = useLocaleTag()
  const attached = useAppStore(state => state.chatAttach)
  const configured = useLlmConfigStore(state => state.configured)
  const list = useSuggestions(text, caret, pick)

  const typed = text.trim()
  const input = parseSlashInput(typed)
  const command = input && isDeterministic(input.command) ? input : null
  // With "12" attached, "why?" goes out as "#12 why?". With nothing typed the trim leaves "#12",
  // which is enough to send.
  const outgoing = attached ? `#${attached} ${typed}`.trim() : typed
  const isBlocked = !command && configured === false && requiresModel(outgoing)
  const canSend = outgoing !== '' && !isBlocked

  function pick(suggestion: Suggestion, asked: Asked) {
    if (!field.current) return
    if (suggestion.kind === 'item') {
      replaceText(field.current, asked.at, caret, '')
      useAppStore.getState().addChatPinned(suggestion.item.id)
    } else replaceText(field.current, 0, text.length, `${commandWord(suggestion.command, locale)} `)
  }

  function submit() {
    if (isAnswering || !canSend) return
    if (command) {
      clearDraft()
      // The draft is cleared before the command has run; if it reports false, the text comes back
      // as it was written.
      void runSlashCommand(command).then(isDone => isDone || restoreComposerDraft(DRAFT, text))
      return
    }
    if (warnIfOverCap(outgoing)) return
    // A note that has no project yet is sent again once one is chosen.
    const isUnplacedNote = !requiresModel(outgoing) && chatScope().projectId === null
    if (!isUnplacedNote) clearDraft()
    useAppStore.getState().setChatAttach(null)
    void sendMessage(outgoing)
  }

  // The end of a composition is no key of ours.
  function onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>) {
    if (event.nativeEvent.isComposing) return
    if (!list.handleKey(event)) {
      // Shift+Enter leaves before preventDefault, so the browser breaks the line. A plain Enter
      // never does, even when submit refuses.
      if (event.key !== 'Enter' || event.shiftKey) return
      submit()
    }
    event.preventDefault()
    event.stopPropagation()
  }

  return {
    text,
    outgoing,
    caret,
    attached,
    isBlocked,
    canSend,
    list,
    submit,
    onKeyDown,
    change({ value, selectionStart }: HTMLTextAreaElement) {
      setDraft(value)
      setCaret(selectionStart)
    },
    moveCaret: setCaret,
    append: (more: string) => setDraft(typed === '' ? more : `${text}\n${more}`),
  }
}

// As if it were typed, so that it can be undone.
function replaceText(
  field: HTMLTextAreaElement,
  from: number,
  to: number,
  replacement: string,
): void {
  // The edit commands work on the focused selection, and the input event they cause brings the new
  // text back through change.
  field.focus()
  field.setSelectionRange(from, to)
  if (replacement === '') document.execCommand('delete')
  else document.execCommand('insertText', false, replacement)
}
