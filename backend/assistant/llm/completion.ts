/*
 * Sends one request to a language model's chat/completions address and reads the answer as a
 * stream of events or as one JSON document. Text goes to the caller through onText as it comes,
 * while tool calls are put together from their pieces and returned at the end with the counts. A
 * service that refuses tools or stream options is asked once more without them. Failures leave as
 * an LlmFailure that can be shown, except for an abort or an error thrown by onText.
 */
import type { IncomingMessage } from 'node:http'
import { z } from 'zod'
import { DONE, readEvents, StreamFault } from './event-stream'
import { connectionFailure, LlmFailure, type Refusal, refusalFailure, shownReason } from './failure'
import { readText, send, silence } from './send'
import { addressOf, headersOf, type Service } from './service'

export interface ToolCall {
  id: string
  name: string
  // JSON, as the model wrote it.
  input: string
}

export type PromptMessage =
  | { role: 'system' | 'user'; content: string }
  | { role: 'assistant'; content: string; toolCalls?: readonly ToolCall[] }
  | { role: 'tool'; content: string; callId: string }

export interface ToolDescription {
  name: string
  description: string
  parameters: object
}

export interface CompletionRequest {
  messages: readonly PromptMessage[]
  tools: readonly ToolDescription[]
  signal: AbortSignal
  // What came is told at once: a line can drop later.
  onText(text: string): void
}

/**
 * The answer's text isn't in here: it has gone through onText by the time this is returned.
 */
export interface Completion {
  toolCalls: ToolCall[]
  // The model stopped at its own limit.
  isCut: boolean
  usage?: { prompt: number; completion: number }
  // The service knows no tools.
  refusedTools?: true
}

// One answer of the model, read while it is written.
export async function complete(service: Service, request: CompletionRequest): Promise<Completion> {
  const { signal, tools } = request
  const address = addressOf(service, 'chat/completions')
  const ask = async (withExtras: boolean) =>
    send({
      address,
      headers: await headersOf(service, signal),
      body: JSON.stringify(bodyOf(service, request, withExtras)),
      signal,
      patienceMs: service.patienceMs,
    })

  let answer = await ask(true)
  let refusedTools = false
  if (answer.statusCode !== 200) {
    const refusal = await readRefusal(answer)
    // A refusal that isn't about the extras would only be repeated, so it is thrown at once.
    if (!isAboutExtras(refusal)) throw refusalFailure(refusal, { ...service, address })
    // Stays false when no tools were sent and the service objected to stream_options alone.
    refusedTools = tools.length > 0
    answer = await ask(false)
    if (answer.statusCode !== 200) {
      throw refusalFailure(await readRefusal(answer), { ...service, address })
    }
  }
  const completion = await readAnswer(answer, service, address, request)
  return refusedTools ? { ...completion, refusedTools } : completion
}

// Small servers refuse fields that they don't know.
function isAboutExtras({ status, text }: Refusal): boolean {
  // Status and words must both fit. A 400 with "model does not support tools" leads to a second
  // try, a 400 about the context length does not, nor does any 429.
  return (
    [400, 404, 422, 500, 501].includes(status) && /\btools?\b|function|stream_options/i.test(text)
  )
}

async function readRefusal(answer: IncomingMessage): Promise<Refusal> {
  const status = answer.statusCode ?? 0
  try {
    const text = await readText(answer, 10_000)
    return { status, text: errorIn(parse(text)) ?? text }
  } catch {
    // The status alone is still enough to name the trouble, so a body that is too long or breaks
    // off isn't an error of its own.
    return { status, text: '' }
  }
}

function bodyOf(service: Service, { messages, tools }: CompletionRequest, withExtras: boolean) {
  return {
    model: service.model,
    messages: messages.map(wireMessage),
    stream: true,
    ...(withExtras && { stream_options: { include_usage: true } }),
    ...(withExtras &&
      tools.length > 0 && { tools: tools.map(tool => ({ type: 'function', function: tool })) }),
  }
}

function wireMessage(message: PromptMessage): object {
  if (message.role === 'tool') {
    return { role: 'tool', tool_call_id: message.callId, content: message.content }
  }
  // Other messages already have the shape that is sent. Tool calls need theirs rebuilt, with input
  // passed on as the text it is.
  if (message.role !== 'assistant' || !message.toolCalls) return message
  return {
    role: 'assistant',
    content: message.content,
    tool_calls: message.toolCalls.map(({ id, input, name }) => ({
      id,
      type: 'function',
      function: { name, arguments: input },
    })),
  }
}

// What counts of an answer, whole or in pieces. All else can be as it likes.
const PieceSchema = z.object({
  content: z.string().nullish().catch(null),
  tool_calls: z
    .array(
      z.object({
        index: z.int().nullish().catch(null),
        id: z.string().nullish().catch(null),
        function: z
          .object({
            name: z.string().nullish().catch(null),
            // Some services give the value itself.
            arguments: z
              .union([
                z.string(),
                z.record(z.string(), z.unknown()).transform(v => JSON.stringify(v)),
              ])
              .nullish()
              .catch(null),
          })
          .nullish()
          .catch(null),
      }),
    )
    .nullish()
    .catch(null),
})

/**
 * A field with catch becomes null when it is malformed, and the rest is still read. The list of
 * choices has none, so {"choices": 7} fails as a whole and counts as no language model.
 */
const MessageSchema = z.object({
  choices: z
    .array(
      z.object({
        delta: PieceSchema.nullish(),
        message: PieceSchema.nullish(),
        finish_reason: z.string().nullish().catch(null),
      }),
    )
    .nullish(),
  usage: z
    .object({ prompt_tokens: z.int().min(0), completion_tokens: z.int().min(0) })
    .nullish()
    .catch(null),
})

// More than any answer that the chat could keep.
const ANSWER_MAX_CHARS = 4_000_000
// More than any model looks up at once.
const CALLS_MAX = 100
// Signs of life alone don't hold a question open for ever.
const SIGNS_OF_LIFE = 3
const LAST_WORDS_MS = 2000

async function readAnswer(
  answer: IncomingMessage,
  service: Service,
  address: URL,
  { onText, signal }: CompletionRequest,
): Promise<Completion> {
  const toolCalls: ToolCall[] = []
  // Which call the next piece at an index belongs to. A new call can take over an index, but the
  // former one stays in toolCalls.
  const places = new Map<number, ToolCall>()
  const completion: Completion = { toolCalls, isCut: false }
  let isFinished = false
  let chars = 0
  let lastAt = performance.now()

  // What fails here is no fault of the model's.
  let ownFault: unknown
  function tellText(text: string): void {
    try {
      onText(text)
    } catch (error) {
      ownFault = error
      throw error
    }
  }

  // The order matters. An error is looked for before the schema, which would let it pass as an
  // object without choices, and usage is taken before the return for a missing choice, as the
  // counts can come in an event without one.
  function take(value: unknown): void {
    if (value === DONE) {
      isFinished = true
      return
    }
    const failure = errorIn(value)
    if (failure !== undefined) {
      const reason = shownReason(failure, service.key)
      throw new LlmFailure('llmTrouble.brokenOff', {
        host: address.host,
        reason: reason && `: ${reason}`,
      })
    }
    const parsed = MessageSchema.safeParse(value)
    if (!parsed.success) throw new StreamFault('')
    const { choices, usage } = parsed.data
    if (usage)
      completion.usage = { prompt: usage.prompt_tokens, completion: usage.completion_tokens }
    const choice = choices?.[0]
    if (!choice) return
    const piece = choice.delta ?? choice.message
    if (piece?.content) {
      chars += piece.content.length
      tellText(piece.content)
    }
    for (const call of piece?.tool_calls ?? []) addCall(call)
    if (choice.finish_reason) {
      isFinished = true
      // Only the counts can follow. Some services don't close the line.
      answer.setTimeout(LAST_WORDS_MS)
    }
    if (choice.finish_reason === 'length') completion.isCut = true
  }

  function addCall({ function: given, id, index }: CallPiece): void {
    // A piece without an index continues the latest call. Before the first call this gives 0.
    const place = index ?? Math.max(0, toolCalls.length - 1)
    let call = places.get(place)
    // Some number all of their calls alike.
    if (!call || (id && call.id && id !== call.id)) {
      call = { id: id ?? `call_${toolCalls.length}`, name: '', input: '' }
      places.set(place, call)
      toolCalls.push(call)
    }
    // A name that is sent again in full is ignored, while a differing piece is added: "search_"
    // and "items" give "search_items".
    const name = given?.name && given.name !== call.name ? given.name : ''
    const input = given?.arguments ?? ''
    chars += name.length + input.length
    call.name += name
    call.input += input
  }

  const isEndless = () => chars > ANSWER_MAX_CHARS || toolCalls.length > CALLS_MAX
  // The calls are dropped because the last of them may be incomplete. Text that was already told
  // can't be taken back.
  const cut = (): Completion => ({ ...completion, toolCalls: [], isCut: true })

  try {
    if (/json/.test(answer.headers['content-type'] ?? '')) {
      // This server doesn't stream.
      take(parse(await readText(answer)))
      return isEndless() ? cut() : completion
    }
    const alive = async function* () {
      // Patience is measured from the last event, not the last chunk, so bytes that never form an
      // event end the wait after three times patienceMs. This is checked only when a chunk comes.
      for await (const chunk of answer) {
        if (performance.now() - lastAt > SIGNS_OF_LIFE * service.patienceMs) {
          throw silence(address, SIGNS_OF_LIFE * service.patienceMs)
        }
        yield chunk as Uint8Array
      }
    }
    for await (const value of readEvents(alive())) {
      lastAt = performance.now()
      take(value)
      if (isEndless()) return cut()
    }
    // The server closed the stream in the middle.
    if (!isFinished) throw chars > 0 ? new LlmFailure('llmTrouble.broken') : strange(address)
    return completion
  } catch (error) {
    // The order decides what is reported. The caller's own error comes first, so that it isn't
    // taken for a lost connection. Once the answer is finished, a late failure costs at most the
    // counts, unless the user stopped it. Whatever else breaks in is named by whether anything had
    // come.
    if (ownFault) throw ownFault
    if (isFinished && !signal.aborted) return completion
    if (signal.aborted || error instanceof LlmFailure) throw error
    if (chars > 0) throw new LlmFailure('llmTrouble.broken')
    throw error instanceof StreamFault ? strange(address) : connectionFailure(error, address)
  }
}

type CallPiece = NonNullable<z.infer<typeof PieceSchema>['tool_calls']>[number]

function strange({ host, pathname }: URL): LlmFailure {
  // "/v1/chat/completions" becomes "/v1", the part that the user has entered.
  const folder = pathname.replace(/\/chat\/completions$/, '')
  return new LlmFailure('llmTrouble.noLanguageModel', { address: host + folder })
}

// Errors come as a text, or as an object with one.
function errorIn(value: unknown): string | undefined {
  // An error of null or an empty text counts as none, so services that send the field with each
  // event aren't refused.
  if (typeof value !== 'object' || value === null || !('error' in value) || !value.error) return
  const { error } = value
  if (typeof error === 'object' && 'message' in error) return String(error.message)
  return typeof error === 'string' ? error : JSON.stringify(error)
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // No JSON text parses to undefined, so it can only mean a failure. The schema then rejects it.
    return undefined
  }
}
