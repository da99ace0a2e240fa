import { z } from 'zod'

// A request channel: what a page sends, as a schema that the backend applies
// before the handler runs, and what it gets back, as a type.
export interface Channel<Payload extends z.ZodType = z.ZodType, Answer = unknown> {
  payload: Payload
  // Only a type: no value ever stands here.
  answer?: Answer
}

export type Channels = Record<string, Channel>

// `request(schema).answers<T>()`; a channel without a payload is `request().answers<T>()`.
export function request(): { answers<Answer>(): Channel<typeof nothing, Answer> }
export function request<Payload extends z.ZodType>(
  payload: Payload,
): { answers<Answer>(): Channel<Payload, Answer> }
export function request(payload: z.ZodType = nothing) {
  return { answers: () => ({ payload }) }
}

// What a page passes: fields with a default may be left out.
export type PayloadOf<C extends Channel> = z.input<C['payload']>
// What the handler gets.
export type ParsedPayloadOf<C extends Channel> = z.output<C['payload']>
export type AnswerOf<C extends Channel> =
  C extends Channel<z.ZodType, infer Answer> ? Answer : never

const nothing = z.undefined()
