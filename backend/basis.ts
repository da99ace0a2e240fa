import type { EventName, Events } from '../shared/channels/index'
import type { Home } from './home'
import type { HostPorts } from './ports'
import type { Protection } from './protection'
import type { Settings } from './settings/settings'
import type { Store } from './store/store'

// What every domain may use.
export interface Basis {
  store: Store
  settings: Settings
  host: HostPorts
  home: Home
  now(): Date
  // Queues an event: it leaves after the answer to the request that caused it.
  emit: Emit
  // Whether there is a password, and the keys behind it.
  protection: Protection
  log: Log
}

export type Emit = <Name extends EventName>(
  name: Name,
  payload: Events[Name],
  // Absent: for every page.
  pageId?: string,
) => void

export interface Log {
  error(area: string, error: unknown): void
}

// Who asks. `id` is new for each page load.
export interface Sender {
  id: string
  page: 'main' | 'capture'
}
