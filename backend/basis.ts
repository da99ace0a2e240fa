import type { AnswerOf, Channel, Channels, ParsedPayloadOf } from '../shared/channels/channel'
import type { Recurring } from '../shared/wire/recurring'
import type { JsonRows } from '../shared/wire/rows'
import type { Emit } from './events'
import type { Home } from './home'
import type { Protection } from './keys/protection'
import type { HostPorts } from './ports'
import type { Settings } from './settings/settings'
import type { Store } from './store/store'

// What every domain may use.
export interface Basis {
  store: Store
  settings: Settings
  host: HostPorts
  home: Home
  now(): Date
  // How long anything lasts, in milliseconds: the clock can be set meanwhile. It goes on while the
  // machine sleeps.
  uptime(): number
  // Queues an event: it leaves after the answer to the request that caused it.
  emit: Emit
  // Whether there is a password, and the keys behind it.
  protection: Protection
  // Pages with a lock that were opened with the password in this run.
  unlockedItems: Set<string>
  log: Log
}

export interface Log {
  error(area: string, error: unknown): void
}

export const consoleLog: Log = {
  error: (area, error) => console.error(`[${area}]`, error),
}

// Who asks. `id` is new for each page load.
export interface Sender {
  id: string
  page: 'main' | 'capture'
  // In another browser: which of its tabs it is, over reloads. Absent: the program's own window.
  tab?: string
}

export type Handler<C extends Channel, Needs> = (
  payload: ParsedPayloadOf<C>,
  context: Needs,
  sender: Sender,
) => Answered<AnswerOf<C>> | Promise<Answered<AnswerOf<C>>>

// What is large and asked for after each change can come in a form that says so.
type Answered<Answer> =
  | Answer
  | (Answer extends (infer Row extends object)[] ? JsonRows<Row> : never)
  | (Answer extends object ? Recurring<Answer> : never)

// A missing channel does not compile. `Needs`: what the domain uses beside the basis.
export type HandlersOf<Domain extends Channels, Needs = Basis> = {
  [Name in keyof Domain]: Handler<Domain[Name], Needs>
}
