import type { IncomingMessage, ServerResponse } from 'node:http'
import type { McpAuditEntry, McpStatus } from '../../shared/channels/mcp'
import type { McpSettings } from '../../shared/settings/record'
import type { Context, Log } from '../context'
import { UserError } from '../errors'
import { AccessLog } from '../local-server/access-log'
import { FORBIDDEN, LoopbackServer } from '../local-server/loopback-server'
import { sendJson } from '../local-server/messages'
import { bringsToken, hashOf, newToken } from '../local-server/tokens'
import type { Store } from '../store/store'
import type { Sessions } from './sessions'

// By which assistants outside read what the user allows.
export class McpServer {
  readonly log = new AccessLog<Omit<McpAuditEntry, 'id' | 'ts'>>('mcp')
  private readonly server: LoopbackServer
  // Null while the store is locked.
  private context: Context | null = null
  private sessions: Promise<Sessions> | null = null

  constructor(log: Log) {
    this.server = new LoopbackServer('mcp', log, (request, response) =>
      this.answer(request, response),
    )
  }

  // The store can be used. The server begins if it was on.
  async open(context: Context): Promise<void> {
    this.context = context
    await this.listen(context)
  }

  // The store is locked, or the program ends.
  async close(): Promise<void> {
    this.context = null
    await this.endSessions()
    await this.server.listen(null)
  }

  requireOpen(): void {
    if (!this.context) {
      throw new UserError('storage.locked')
    }
  }

  status({ settings, store }: Context): McpStatus {
    const { enabled, port } = settings.onDevice().mcp
    const token = this.context ? readToken(store) : undefined
    return { enabled, running: this.server.isRunning, port, token: token ?? null }
  }

  async setEnabled(context: Context, enabled: boolean): Promise<void> {
    change(context, { enabled })
    if (!enabled) await this.endSessions()
    await this.listen(context)
  }

  async renewToken({ store }: Context): Promise<void> {
    storeToken(store)
    await this.endSessions()
  }

  private listen({ settings, store }: Context): Promise<void> {
    const { enabled, port } = settings.onDevice().mcp
    if (!enabled || !this.context) return this.server.listen(null)
    if (!readToken(store)) storeToken(store)
    return this.server.listen(port)
  }

  private async endSessions(): Promise<void> {
    const { sessions } = this
    this.sessions = null
    await (await sessions)?.close()
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { context } = this
    // Pages name their origin, and none of them has any business here.
    if (request.headers.origin !== undefined) return sendJson(response, 403, FORBIDDEN)
    if (!context) return sendJson(response, 503, { error: 'unavailable' })
    const token = readToken(context.store)
    if (!bringsToken(request, token && hashOf(token))) {
      return sendJson(response, 401, { error: 'unauthorized' }, { 'WWW-Authenticate': 'Bearer' })
    }
    if ((request.url ?? '').split('?')[0] !== '/mcp') {
      return sendJson(response, 404, { error: 'not_found' })
    }
    // The protocol is loaded with the first request.
    this.sessions ??= import('./sessions').then(({ Sessions }) => new Sessions(context))
    await (await this.sessions).answer(request, response)
  }
}

export function change({ settings }: Context, changes: Partial<McpSettings>): void {
  settings.save({ mcp: { ...settings.onDevice().mcp, ...changes } })
}

// It can be read again, for the settings show it to be copied. It opens nothing that does not lie
// in the same file.
const TOKEN = 'mcp-token'

function readToken(store: Store): string | undefined {
  return store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', TOKEN)?.value
}

function storeToken(store: Store, token = newToken()): void {
  store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', TOKEN, token)
}

// See `keepAccess`.
export function keepMcpToken(present: Store, next: Store): void {
  const token = readToken(present)
  if (token) storeToken(next, token)
  else next.run('DELETE FROM meta WHERE key = ?', TOKEN)
}
