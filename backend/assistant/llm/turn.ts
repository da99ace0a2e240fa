/*
 * Answers one chat question by a loop of requests to the model. It first settles the service, the
 * scope, the past messages and the context, then sends them; whenever the model calls tools, their
 * results are added to the messages and all of it is sent again. Text streams through the block
 * parser, which passes proposals to the proposer and the rest, in batches, to the page. Sources
 * and read texts gather in collections shared by all steps. The turn ends with an answer, which
 * may be partial, or with an exception if nothing came.
 */
import { isLlmConfigured } from '../../../shared/assistant/providers'
import type { ChatResponse } from '../../../shared/assistant/schemas'
import type { Events } from '../../../shared/channels/index'
import type { LlmEvents } from '../../../shared/channels/llm'
import { t } from '../../../shared/translate'
import type { Basis, Sender } from '../../basis'
import { findItem } from '../../items/rows'
import type { OutsideDocuments } from '../../local-server/outside-documents'
import { rejectionText } from '../../rejection-text'
import type { Search } from '../../search/search'
import type { WindowSettings } from '../../session/window-settings'
import { lastMessages } from '../chat/history'
import { ActionBlocks } from '../proposals/action-blocks'
import { Proposer } from '../proposals/proposals'
import { complete, type PromptMessage } from './completion'
import { buildContext, CHARS_PER_TOKEN } from './context-block'
import { LlmFailure } from './failure'
import type { AssistantMemory } from './memory'
import { STOPPED } from './memory'
import { alternating, pastMessages } from './past-messages'
import { systemPrompt } from './prompt'
import { unquoted } from './quoting'
import { scopeOf } from './scope'
import { serviceOf } from './service'
import { Lookup, toolDescriptions } from './tools'

type Needs = Basis & {
  assistant: AssistantMemory
  llmPatienceMs: number
  outsideDocuments: OutsideDocuments
  search: Search
  windowSettings: WindowSettings
}

type Request = Parameters<typeof scopeOf>[1] & { requestId?: string | undefined }

const DEFAULT_HISTORY = 16
/**
 * With 3, the requests of steps 0 to 2 may use tools, the calls of step 3 are told that it is
 * enough, and step 4 is the last chance to answer. That makes five requests at most.
 */
const STEPS = 3

// One question and its answer. Nothing is written but the proposals; the page keeps the
// conversation itself.
export async function answerQuestion(
  context: Needs,
  request: Request,
  sender: Sender,
  signal: AbortSignal,
): Promise<ChatResponse> {
  const { settings, store } = context
  const { llm, uiLocale } = settings.onDevice()
  if (!isLlmConfigured(llm)) {
    return { content: t(uiLocale, 'llmTrouble.notConfigured'), actions: [], sources: [] }
  }
  const service = serviceOf(llm, context.llmPatienceMs)
  const scope = scopeOf(context, request, context.windowSettings.of(sender).activeSpaceId)
  const limit = llm.chatHistoryLimit ?? DEFAULT_HISTORY
  // Reads more than the limit, as copies of the question may stand among them: with the default of
  // 16 it asks for 20.
  const stored = lastMessages(store, scope.chatKey, limit + QUESTION_COPIES)
  const past = pastMessages(stored, limit, llm.contextTokenBudget * CHARS_PER_TOKEN)

  const { requestId } = request
  // Goes only to the window that asked, and requestId lets it match the event to its question.
  const tell = <Name extends keyof LlmEvents>(name: Name, payload: Events[Name]) =>
    context.emit(name, { ...payload, requestId } as Events[Name], sender.id)
  // Shared on purpose: the context and the lookups fill it, and the proposer gets the same map, so
  // it knows which texts were read in this turn.
  const readBodies = new Map<string, string>()
  // Long pages take seconds to be read: a stop doesn't wait for them.
  const end = ended(signal)
  const workspace = await Promise.race([
    end,
    buildContext(context, scope, request.message, readBodies),
  ])
  // Sources are all items whose text was used. Subjects are narrower: those the context names, and
  // later the ones the model read by itself.
  const sources = new Set([...workspace.sources, ...past.sources])
  const subjects = new Set(workspace.subjects)
  const proposer = new Proposer(context, scope, readBodies, action =>
    tell('llm:stream:action', action),
  )
  const words = bundled(token => tell('llm:stream:token', { token }))
  const blocks = new ActionBlocks(proposer.take, words.add)
  const tellSources = () => tell('llm:stream:sources', { sources: [...sources] })
  tellSources()
  const messages: PromptMessage[] = [
    { role: 'system', content: systemPrompt(context, scope, request.mode, workspace.text) },
    ...alternating([...past.messages, { role: 'user', content: request.message }]),
  ]
  const usage = { prompt: 0, completion: 0 }

  // Builds the reply from the state as it is now, so blocks.end has to run before it. Refused
  // proposals and the note stand below the text and once more in notice.
  const answer = (note?: string): ChatResponse => {
    const notice = [...proposer.refusals, note].flatMap(text => (text ? `⚠ ${text}` : []))
    return {
      content: [unquoted(blocks.text), ...notice].filter(Boolean).join('\n\n'),
      ...(notice.length > 0 && { notice: notice.join('\n\n') }),
      actions: proposer.actions,
      sources: [...sources],
      subjects: [...subjects],
      ...(proposer.hasRefused && { actionRefusal: true }),
      contextFill: {
        ...workspace.fill,
        ...(usage.prompt > 0 && { promptTokens: usage.prompt, completionTokens: usage.completion }),
      },
    }
  }

  // A refused proposal counts too, since the user has to learn of it.
  const hasSomething = () =>
    blocks.text !== '' || proposer.actions.length + proposer.refusals.length > 0

  try {
    const lookup = new Lookup(context, scope, readBodies)
    const steps = request.mode === 'agent' ? llm.agentStepLimit : STEPS
    let tools = toolDescriptions
    for (let step = 0; step <= steps + 1; step++) {
      requireUnlocked(context, sources)
      let text = ''
      const completion = await complete(service, {
        ...{ messages, signal, tools },
        onText(piece) {
          text += piece
          blocks.add(piece)
        },
      })
      if (completion.usage) {
        // Each request repeats the whole conversation, so the last prompt count is the full size,
        // while completions add up: 1000 and 50, then 1500 and 80, give 1500 and 130.
        usage.prompt = completion.usage.prompt
        usage.completion += completion.usage.completion
      }
      if (completion.refusedTools) tools = []
      const { isCut, toolCalls } = completion
      // Once the service has refused tools, whatever this completion holds is the final answer.
      if (toolCalls.length === 0 || tools.length === 0) {
        blocks.end(false)
        if (!hasSomething()) throw new LlmFailure('llmTrouble.empty')
        return answer(isCut ? t(uiLocale, 'llmTrouble.cut') : undefined)
      }
      // Keeps the text of this step apart from that of the next; surplus breaks are trimmed when
      // the blocks end.
      if (text !== '') blocks.add('\n\n')
      messages.push({ role: 'assistant', content: text, toolCalls })
      for (const call of toolCalls) {
        // Every call still gets a message with its id, since the chat protocol expects a result
        // for each call of the assistant message before it.
        if (step >= steps) {
          messages.push({ role: 'tool', content: ENOUGH, callId: call.id })
          continue
        }
        // On a stop the race rejects at once; the lookup itself may run on, but its result is
        // dropped.
        const looked = await Promise.race([end, lookup.run(call)])
        for (const id of looked.sources) sources.add(id)
        if (looked.readId) subjects.add(looked.readId)
        tellSources()
        tell('llm:stream:tool-call', { name: call.name, summary: looked.summary })
        messages.push({ role: 'tool', content: looked.answer, callId: call.id })
      }
    }
    throw new LlmFailure('llmTrouble.endless')
  } catch (error) {
    // Comes before the checks below, because it releases text still held back, which hasSomething
    // has to see.
    blocks.end(true)
    if (signal.reason === STOPPED && hasSomething()) return answer()
    // A stop by the user keeps what came. Any other abort throws, even if there is text to show.
    if (signal.aborted) throw endOf(signal)
    if (!hasSomething()) throw error
    // What came already is not thrown away because of what didn't.
    const reason = rejectionText(error, uiLocale)
    // An error without a text for the user is logged, and the user gets the general words instead.
    if (!reason) context.log.error('llm:chat', error)
    return answer(reason || t(uiLocale, 'llmTrouble.unfinished'))
  } finally {
    // Sends what still waits, on success and on failure, and leaves no timer that would emit after
    // the turn.
    words.flush()
  }
}

// Models give every word on its own, and each event has its price.
const BATCH_MS = 30

/**
 * The first piece starts the timer and those of the next 30 ms join it, so the delay stays bounded
 * however fast they come.
 */
function bundled(send: (text: string) => void) {
  let waiting = ''
  let timer: NodeJS.Timeout | undefined
  function flush(): void {
    clearTimeout(timer)
    timer = undefined
    if (waiting) send(waiting)
    waiting = ''
  }
  return {
    flush,
    add(text: string): void {
      waiting += text
      timer ??= setTimeout(flush, BATCH_MS)
    },
  }
}

/**
 * Never resolves: it is there to lose or to reject in a race, and one promise serves the whole
 * turn.
 */
function ended(signal: AbortSignal): Promise<never> {
  const end = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(endOf(signal)), { once: true })
  })
  // The answer may have nobody who waits for it.
  end.catch(() => {})
  return end
}

function endOf({ reason }: AbortSignal): LlmFailure {
  return new LlmFailure(reason === STOPPED ? 'llmTrouble.stopped' : 'llmTrouble.storeGone')
}

// The question stands at the end of what is stored, more than once after new tries.
const QUESTION_COPIES = 4
const ENOUGH = 'Искать больше нельзя. Ответь по тому, что уже известно.'

// A page can get its lock while the answer is made, and each step sends all that was read before.
function requireUnlocked({ store }: Basis, ids: ReadonlySet<string>): void {
  // An item that was deleted meanwhile is not found and doesn't stop the answer.
  for (const id of ids) {
    const item = findItem(store, id)
    if (item?.locked) {
      throw new LlmFailure('llmTrouble.gotLock', { title: item.title })
    }
  }
}
