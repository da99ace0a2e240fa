import type { IncomingMessage, ServerResponse } from 'node:http'
import type { McpAuditEntry, McpStatus } from '../../shared/channels/mcp'
import type { McpSettings } from '../../shared/settings/record'
import { UserError } from '../errors'
import { AccessLog } from '../local-server/access-log'
import { FORBIDDEN, LoopbackServer } from '../local-server/loopback-server'
import { sendJson } from '../local-server/messages'
import { bringsToken, hashOf, newToken } from '../local-server/tokens'
import type { StoreFollower } from '../store/follower'
import type { Store } from '../store/store'
import type { ReadingNeeds } from './tools'

// By which assistants outside read what the user allows.
export class McpServer implements StoreFollower {
  readonly log = new AccessLog<Omit<McpAuditEntry, 'id' | 'ts'>>('mcp')
  private readonly server: LoopbackServer
  private isOpen = false

  constructor(private readonly context: ReadingNeeds) {
    this.server = new LoopbackServer('mcp', context.log, (request, response) =>
      this.answer(request, response),
    )
  }

  // The server begins if it was on.
  storeShown(): void {
    this.isOpen = true
    this.listen().catch(error => this.context.log.error('mcp', error))
  }

  // It goes on listening: many a client gives up a server that is gone, and comes again after a no.
  storeHidden(): void {
    this.isOpen = false
    this.server.cutOff()
  }

  close(): Promise<void> {
    return this.server.listen(null)
  }

  requireOpen(): void {
    if (!this.isOpen) {
      throw new UserError('storage.locked')
    }
  }

  status(): McpStatus {
    const { settings, store } = this.context
    const { enabled, port } = settings.onDevice().mcp
    const token = this.isOpen ? readToken(store) : undefined
    return { enabled, running: this.server.isRunning, port, token: token ?? null }
  }

  configure(changes: Partial<McpSettings>): void {
    const { settings } = this.context
    settings.save({ mcp: { ...settings.onDevice().mcp, ...changes } })
  }

  async setEnabled(enabled: boolean): Promise<void> {
    this.configure({ enabled })
    await this.listen()
  }

  renewToken(): void {
    storeToken(this.context.store)
  }

  private async listen(): Promise<void> {
    const { settings, store } = this.context
    const { enabled, port } = settings.onDevice().mcp
    if (!enabled) return this.server.listen(null)
    if (!readToken(store)) storeToken(store)
    return this.server.listen(port)
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { context } = this
    // Pages name their origin, and none of them has any business here.
    if (request.headers.origin !== undefined) return sendJson(response, 403, FORBIDDEN)
    if (!this.isOpen) return sendJson(response, 503, { error: 'storage_locked' })
    const token = readToken(context.store)
    if (!bringsToken(request, token && hashOf(token))) {
      return sendJson(response, 401, { error: 'unauthorized' }, { 'WWW-Authenticate': 'Bearer' })
    }
    if ((request.url ?? '').split('?')[0] !== '/mcp') {
      return sendJson(response, 404, { error: 'not_found' })
    }
    // The protocol is loaded with the first request.
    const { answerAssistant } = await import('./answer')
    await answerAssistant(request, response, context, this.log)
  }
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
