import { z } from 'zod'
import type { BuildInfo } from '../app/build-info'
import type { SYNC_BACKEND_TYPES } from '../settings/record'
import { request } from './channel'

// Goes into a report that leaves the machine: no titles, paths, addresses or keys.
export interface AppDiagnostics {
  storageProtection: 'protected' | 'unprotected' | 'unknown'
  syncBackend: (typeof SYNC_BACKEND_TYPES)[number] | null
  syncEnabled: boolean
  mcpEnabled: boolean
  llmConfigured: boolean
  llmProvider: string | null
  llmModel: string
  itemCountApprox: number
}

export type UpdateStatus =
  | { phase: 'checking' }
  | { phase: 'up-to-date' }
  | { phase: 'available'; version: string; requiresAction: boolean }
  | { phase: 'downloading'; version: string; percent: number }
  | { phase: 'staging'; version: string; stale: boolean }
  | { phase: 'ready'; version: string; installOnQuit: boolean }
  | { phase: 'error'; message: string }

export interface AppAbout extends BuildInfo {
  // Where everything is kept, for people to read.
  dataFolder: string
  // Where a report about a problem can go. Null: this build names no address, and sends none.
  reports: { email: string; canSend: boolean } | null
}

export const appChannels = {
  'app:about': request().answers<AppAbout>(),
  'app:diagnostics': request().answers<AppDiagnostics>(),
  'app:flush-complete': request(z.object({ id: z.string(), ok: z.boolean() })).answers<void>(),
  'app:ui-ready': request().answers<void>(),
  'app:update-state': request().answers<UpdateStatus | null>(),
  'app:check-for-update': request().answers<void>(),
  'app:download-update': request().answers<void>(),
  'app:install-update': request().answers<void>(),
  'app:install-update-on-quit': request().answers<void>(),
}

export interface AppEvents {
  // `goesOn`: the page stays, and its user may be typing. `isLock`: its window
  // stays, locked or with another store, and loads anew. `isHidden`: another tab of the browser is in
  // front, and its user may come back.
  'app:flush-saves': { id: string; goesOn?: boolean; isLock?: boolean; isHidden?: boolean }
  // A message of the backend's own, for what no pending request can report.
  // `stays`: until the user closes it, for what takes longer to read or to do.
  'app:toast': { message: string; level: 'info' | 'warn' | 'error'; stays?: true }
  'app:update-status': UpdateStatus
}
