/*
 * Carries out a parsed slash command in the window, without asking the model. A switch on the
 * command's kind hands the work to page creation, search, the conversation or the mode store,
 * using the chat scope read once at the start. Only the two create commands can yield false, when
 * the creation resolves to null; the others end in true, even when a mode isn't found.
 */
import { localizeChatMode } from '../../../shared/assistant/modes'
import { escapeText } from '../../../shared/editor/html-text'
import { withKeptBlanks } from '../../../shared/text/kept-blanks'
import { createOperations } from '../../items'
import { commandOf } from '../../shell'
import { translateCached as t, useToastStore } from '../../ui'
import { clearConversation } from '../chat-edits'
import { chatScope } from '../chat-scope'
import { setMode, useModeStore } from '../mode-store'
import { deriveNoteTitle, resolveModeArg, type SlashInput } from './slash-commands'

// Runs the commands that need no model. False: what was written was not stored, and the user knows
// why.
export async function runSlashCommand({ command, arg }: SlashInput): Promise<boolean> {
  const { chatKey, projectId } = chatScope()
  switch (command.kind) {
    case 'create-note': {
      // The title is cut from the first line, while the body keeps the whole text.
      const page = arg ? { title: deriveNoteTitle(arg), templateBody: pageOfText(arg) } : {}
      return (await createOperations.requestCreate('note', { ...page, projectId })) !== null
    }
    case 'create-task':
      return (await createOperations.requestCreate('task', { title: arg, projectId })) !== null
    case 'search':
      commandOf('search')?.(arg)
      break
    case 'clear':
      clearConversation(chatKey)
      tell(t('slash.historyCleared'))
      break
    case 'mode':
      switchMode(chatKey, arg)
      break
    case 'prompt':
  }
  return true
}

function switchMode(chatKey: string, arg: string): void {
  const { modes } = useModeStore.getState()
  // A blank argument gives null, which fits no mode, so it ends in the same notice as an unknown
  // name.
  const id = resolveModeArg(arg, modes)
  const mode = modes.find(each => each.id === id)
  if (!mode) {
    useToastStore.getState().push(t('slash.modeNotFound', { mode: arg }), 'warn')
    return
  }
  setMode(chatKey, mode.id)
  tell(t('slash.modeSet', { mode: localizeChatMode(mode, t).label }))
}

function tell(message: string): void {
  useToastStore.getState().push(message, 'info', { variant: 'subtle' })
}

function pageOfText(text: string): string {
  // Escaping comes first, so that what withKeptBlanks adds isn't escaped itself.
  return text
    .split(/\r?\n/)
    .map(line => `<p>${withKeptBlanks(escapeText(line))}</p>`)
    .join('')
}
