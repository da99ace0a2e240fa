import { requiresModel } from '../../shared/assistant/capture'
import type { ChatResponse } from '../../shared/assistant/schemas'
import type { ChatMessage } from '../../shared/channels/chat'
import type { MessageKey } from '../../shared/messages'
import { flushPendingEditorSaves, useAppStore } from '../shell'
import { invoke, on, translateCached as t } from '../ui'
import { warnIfOverCap } from './chat-cap'
import { addMessage, dropLastAnswer, lastQuestion, messagesOf, showMessages } from './chat-edits'
import { reloadConversation } from './chat-hydration'
import { type ChatScope, chatScope, openItemId } from './chat-scope'
import { useChatStore } from './chat-store'
import { persistAppend } from './chat-writes'
import { applyPromptPreset } from './commands/slash-commands'
import { useLlmConfigStore } from './llm-config-store'
import { modeOf } from './mode-store'
import {
  beginAnswer,
  changeAnswer,
  endAnswer,
  liveAnswer,
  setContextFill,
  setFailed,
  useTurnStore,
} from './turn-store'

// A question and its answer. Every outcome shows in the conversation: this never rejects.
// `isStanding`: the question is the last message already.
export async function sendMessage(message: string, { isStanding = false } = {}): Promise<void> {
  const scope = chatScope()
  const { chatKey } = scope
  const needsModel = requiresModel(message)
  if (needsModel && useLlmConfigStore.getState().configured === false) return
  if (warnIfOverCap(message) || useTurnStore.getState().live[chatKey]) return

  const requestId = crypto.randomUUID()
  const mode = modeOf(chatKey)
  if (!isStanding) addMessage(chatKey, { role: 'user', content: message, timestamp: now() })
  beginAnswer(chatKey, requestId)
  const { actions, stop } = followAnswer(chatKey, requestId, mode === 'agent')
  if (needsModel) setFailed(chatKey, false)
  try {
    const answer = await ask(scope, message, mode, requestId)
    if (answer) closeWith(chatKey, requestId, answer, actions)
  } catch (error) {
    stop()
    const { isStopped = true, sources = [], text = '' } = liveAnswer(chatKey, requestId) ?? {}
    const msg = (error instanceof Error ? error.message : String(error)) || t('chat.answerFailed')
    if (needsModel && !isStopped) setFailed(chatKey, true)
    // What has come stays. Stopped before its first word, an answer leaves no trace.
    const notice = isStopped ? undefined : t('chat.error', { msg })
    const content = [text, notice].filter(Boolean).join('\n\n')
    const hasCome = text !== '' || actions.length > 0
    if (content || hasCome) {
      const answer = { content, notice, sources: hasCome ? [...sources] : [] }
      closeWith(chatKey, requestId, answer, actions)
    }
  } finally {
    stop()
    endAnswer(chatKey, requestId)
  }
}

export function stopAnswer(chatKey: string): void {
  const requestId = useTurnStore.getState().live[chatKey]?.requestId
  if (!requestId) return
  changeAnswer(chatKey, requestId, () => ({ isStopped: true }))
  invoke('llm:stop', { requestId }).catch(error => console.error('llm:stop failed:', error))
}

// Afterwards nothing more arrives: what is there of the running answers is kept.
export async function keepAnswers(): Promise<void> {
  const { getState, subscribe } = useTurnStore
  for (const chatKey of Object.keys(getState().live)) stopAnswer(chatKey)
  const isOver = () => Object.keys(getState().live).length === 0
  if (isOver()) return
  await new Promise<void>(resolve => {
    const stop = subscribe(() => {
      if (!isOver()) return
      stop()
      resolve()
    })
  })
}

// An answered question is asked again below its answer's place; all before it stays.
export async function regenerateAnswer(chatKey: string): Promise<void> {
  const question = lastQuestion(messagesOf(chatKey))
  // What isn't loaded would be cut off unseen.
  const isReady =
    useLlmConfigStore.getState().configured && useChatStore.getState().loadedKeys.has(chatKey)
  if (!question || !isReady || warnIfOverCap(question.text)) return
  if (question.isAnswered) dropLastAnswer(chatKey)
  await sendMessage(question.text, { isStanding: !question.isAnswered })
}

// Undefined: stopped before it was asked.
async function ask(
  { chatKey, projectId, workspaceFolderId }: ChatScope,
  message: string,
  mode: string,
  requestId: string,
): Promise<ChatResponse | undefined> {
  const { chatPinned } = useAppStore.getState()
  const openId = openItemId()
  // It belongs to the question, whatever project that is about.
  const attached = ATTACHED.exec(message)?.[1]
  const pinnedItemIds = [...new Set([...chatPinned, ...(attached ? [attached] : [])])]
  const pinned = chatPinned.filter(id => id !== openId).map(id => `#${id}`)
  const subject = [openId && t('slash.openPage'), ...pinned].filter(Boolean).join(', ')
  // The answer knows what was typed a moment ago. The editor tells of a failure.
  await flushPendingEditorSaves().catch(() => {})
  if (liveAnswer(chatKey, requestId)?.isStopped !== false) return undefined
  return invoke('llm:chat', {
    requestId,
    message: applyPromptPreset(message, subject),
    mode,
    ...(projectId && { projectId }),
    ...(workspaceFolderId && { workspaceFolderId }),
    ...(openId && { openItemId: openId }),
    ...(pinnedItemIds.length > 0 && { pinnedItemIds }),
  })
}

const ATTACHED = /^#([ntmd]_[a-z0-9]+)(?:\s|$)/

type Proposals = NonNullable<ChatMessage['pendingActions']>

// What arrives while the answer is made. Other answers have other ids.
function followAnswer(chatKey: string, requestId: string, isAgent: boolean) {
  const actions: Proposals = []
  const change = (make: Parameters<typeof changeAnswer>[2]) =>
    changeAnswer(chatKey, requestId, answer => (answer.isHidden ? {} : make(answer)))

  // Words are drawn once a frame, however fast they come.
  let waiting = ''
  let frame = 0
  const showTokens = () => {
    frame = 0
    const arrived = waiting
    waiting = ''
    // The model writes again, so the tool is done.
    const isWriting = arrived.trim() !== ''
    change(({ status, text }) => ({ text: text + arrived, status: isWriting ? null : status }))
  }
  const stops = [
    on('llm:stream:token', event => {
      if (event.requestId !== requestId) return
      waiting += event.token
      frame ||= requestAnimationFrame(showTokens)
    }),
    on('llm:stream:sources', ({ requestId: id, sources }) => {
      if (id === requestId) change(() => ({ sources }))
    }),
    on('llm:stream:action', ({ requestId: id, ...action }) => {
      if (id === requestId) actions.push(action)
    }),
    on('llm:stream:tool-call', ({ requestId: id, name, summary }) => {
      if (id !== requestId) return
      const status = t(TOOL_STATUS[name] ?? 'chat.toolDefault')
      change(({ steps }) => ({
        status,
        steps: isAgent ? [...steps, { name, summary }] : steps,
      }))
    }),
  ]
  return {
    actions,
    stop() {
      cancelAnimationFrame(frame)
      showTokens()
      for (const stop of stops) stop()
    },
  }
}

const TOOL_STATUS: Readonly<Record<string, MessageKey>> = {
  search_items: 'chat.toolSearchItems',
  read_item: 'chat.toolReadItem',
  project_outline: 'chat.toolProjectOutline',
  get_backlinks: 'chat.toolBacklinks',
}

function closeWith(
  chatKey: string,
  requestId: string,
  answer: Omit<ChatResponse, 'actions'>,
  pendingActions: Proposals,
): void {
  const live = liveAnswer(chatKey, requestId)
  // The store was replaced: the question is no longer there.
  if (!live) return
  const { content, sources, subjects, actionRefusal, contextFill, notice } = answer
  warnIfOverCap(content, 'chat.answerTooLong')
  if (contextFill) setContextFill(chatKey, contextFill)
  const message: ChatMessage = {
    role: 'assistant',
    content,
    timestamp: now(),
    // Without it the answer would be hidden.
    sources,
    ...(subjects && { subjects }),
    ...(pendingActions.length > 0 && { pendingActions }),
    ...(live.steps.length > 0 && { agentSteps: [...live.steps] }),
    ...(actionRefusal && { actionRefusal }),
    ...(notice && { notice }),
  }
  const isReading = useChatStore.getState().historyReadsInFlight > 0
  if (!live.isHidden) showMessages(chatKey, [...messagesOf(chatKey), message])
  // In the same step, so that it is drawn in the place of the live one.
  endAnswer(chatKey, requestId)
  const stored = persistAppend(chatKey, message)
  // A history that is being read lacks it, or the backend hides it.
  if (live.isHidden || isReading) void stored.then(() => reloadConversation(chatKey))
}

function now(): string {
  return new Date().toISOString()
}
