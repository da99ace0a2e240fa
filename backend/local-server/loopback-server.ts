import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { Turns } from '../../shared/turns'
import type { Log } from '../basis'
import { sendBusy, sendJson } from './messages'

type Answer = (request: IncomingMessage, response: ServerResponse) => void | Promise<void>

export interface ListenFailure {
  kind: 'port_busy' | 'other'
  message: string
}

// A server that only this machine reaches. Programs here may be careless or hostile: none of
// them can hold connections for long, or so many that the program runs out of files. Who comes when
// many are being served is told to come again.
export class LoopbackServer {
  private running: { server: Server; port: number } | null = null
  private readonly changes = new Turns()
  private served = 0
  private retry: NodeJS.Timeout | undefined
  failure: ListenFailure | null = null

  constructor(
    private readonly name: string,
    private readonly log: Log,
    private readonly answer: Answer,
  ) {}

  get isRunning(): boolean {
    return this.running !== null
  }

  // Null: it stops. Resolves when that has taken effect, or has failed.
  listen(port: number | null): Promise<void> {
    return this.changes.take(() => this.turnTo(port))
  }

  // Nothing that is being answered gets out any more.
  cutOff(): void {
    this.running?.server.closeAllConnections()
  }

  private async turnTo(port: number | null): Promise<void> {
    if (port !== null && this.running?.port === port) return
    clearTimeout(this.retry)
    await this.stop()
    this.failure = null
    if (port === null) return
    const server = createServer(LIMITS, (request, response) => {
      void this.respond(port, request, response)
    })
    server.maxConnections = MAX_CONNECTIONS
    // A connection that is kept could be used after the server was switched off.
    server.maxRequestsPerSocket = 1
    server.setTimeout(IDLE_MS)
    try {
      await new Promise<void>((resolve, reject) => {
        server.once('error', reject)
        server.listen(port, '127.0.0.1', resolve)
      })
      server.on('error', error => this.log.error(this.name, error))
      this.running = { server, port }
    } catch (error) {
      this.failure = failureOf(error)
      // Another program may end, or this one's last run.
      if (this.failure.kind === 'port_busy') {
        this.retry = setTimeout(() => void this.listen(port), RETRY_MS).unref()
      }
    }
  }

  private async stop(): Promise<void> {
    const { running } = this
    this.running = null
    if (!running) return
    const closed = new Promise(resolve => running.server.close(resolve))
    running.server.closeAllConnections()
    await closed
  }

  private async respond(
    port: number,
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<void> {
    try {
      // A page whose name was pointed at this machine brings that name.
      if (!isOwnHost(request.headers.host, port)) return sendJson(response, 403, FORBIDDEN)
      if (this.served >= MAX_SERVED) return sendBusy(response)
      this.served += 1
      response.once('close', () => {
        this.served -= 1
      })
      await this.answer(request, response)
    } catch (error) {
      this.log.error(this.name, error)
      if (response.headersSent) response.destroy()
      else sendJson(response, 500, { error: 'internal' })
    }
  }
}

export const FORBIDDEN = { error: 'forbidden' }

const RETRY_MS = 10_000
const MAX_SERVED = 200
// Beyond these nobody gets an answer.
const MAX_CONNECTIONS = 300
const IDLE_MS = 60_000
const LIMITS = {
  headersTimeout: 5000,
  requestTimeout: 30_000,
  connectionsCheckingInterval: 1000,
  keepAliveTimeout: 1000,
}

function isOwnHost(host: string | undefined, port: number): boolean {
  return host === `127.0.0.1:${port}` || host?.toLowerCase() === `localhost:${port}`
}

function failureOf(error: unknown): ListenFailure {
  const { code, message } = error as NodeJS.ErrnoException
  return { kind: code === 'EADDRINUSE' ? 'port_busy' : 'other', message }
}
