import type { AnswerOf, Channel, Channels, ParsedPayloadOf } from '../shared/channels/channel'
import type { Recurring } from '../shared/wire/recurring'
import type { JsonRows } from '../shared/wire/rows'
import type { Sender } from './basis'
import type { createServices } from './services'

// What every handler can reach.
export type Context = ReturnType<typeof createServices>

export type Handler<C extends Channel> = (
  payload: ParsedPayloadOf<C>,
  context: Context,
  sender: Sender,
) => Answered<AnswerOf<C>> | Promise<Answered<AnswerOf<C>>>

// What is large and asked for after each change can come in a form that says so.
type Answered<Answer> =
  | Answer
  | (Answer extends (infer Row extends object)[] ? JsonRows<Row> : never)
  | (Answer extends object ? Recurring<Answer> : never)

// A missing channel does not compile.
export type HandlersOf<Domain extends Channels> = { [Name in keyof Domain]: Handler<Domain[Name]> }
