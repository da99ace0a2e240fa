import type {
  CaptureAuditEntry,
  CaptureChannelStatus,
  IngressControlCode,
} from '../../shared/channels/ingress'
import { INGRESS_CONTROL_ERROR_PREFIX } from '../../shared/channels/ingress'
import { INGRESS_EXTENSION_IDS_MAX } from '../../shared/limits'
import type { ApiSettings } from '../../shared/settings/record'
import { t } from '../../shared/translate'
import type { Context, Log } from '../context'
import { CodedRefusal } from '../errors'
import { AccessLog } from '../local-server/access-log'
import { LoopbackServer } from '../local-server/loopback-server'
import { answerCapture } from './answer'
import { grantedProjects, readCredential } from './credential'

type Entry = Omit<CaptureAuditEntry, 'id' | 'ts'>

// By which connectors on this machine create items. It never changes or deletes anything.
export class CaptureChannel {
  readonly log = new AccessLog<Entry>('capture')
  private readonly server: LoopbackServer
  // Null while the store is locked.
  private context: Context | null = null
  private version = 0
  private lastStatus = ''
  private readonly askedExtensions = new Set<string>()
  private mayAsk = true

  constructor(log: Log) {
    this.server = new LoopbackServer('capture', log, (request, response) =>
      this.context
        ? answerCapture(this.context, request, response)
        : void response.writeHead(503).end(),
    )
  }

  get isRunning(): boolean {
    return this.context !== null && this.server.isRunning
  }

  // The store can be used. The channel begins if it was on.
  async open(context: Context): Promise<void> {
    this.context = context
    await this.listen(context)
  }

  // The store is locked, or the program ends.
  async close(): Promise<void> {
    this.context = null
    await this.server.listen(null)
  }

  async configure(context: Context, patch: Partial<ApiSettings>): Promise<void> {
    context.settings.save({ api: { ...context.settings.onDevice().api, ...patch } })
    await this.listen(context)
    this.changed(context)
  }

  // What the page shows ahead of an answer is overruled by a newer version alone.
  changed({ now }: Pick<Context, 'now'>): void {
    // Newer than in the last run, too.
    this.version = Math.max(this.version + 1, now().getTime())
  }

  requireOpen(): void {
    if (!this.context) throw refusal('storage_locked')
  }

  status(context: Context): CaptureChannelStatus {
    const { allowedExtensionIds, enabled, port } = context.settings.onDevice().api
    const { failure, isRunning } = this.server
    const credential = this.context ? readCredential(context.store) : undefined
    const projects = credential ? grantedProjects(context.store) : []
    const status = {
      enabled,
      running: isRunning,
      listenError: failure?.kind ?? null,
      listenErrorMessage: failure?.message ?? null,
      port,
      storageLocked: this.context === null,
      hasToken: credential !== undefined,
      hasWritableProject: projects.some(project => project.status === 'active'),
      grantedProjectIds: projects.map(({ id }) => id),
      allowedExtensionIds,
      ...(credential && { credentialEpoch: credential.epoch }),
    }
    // Projects also change without the channel's doing.
    const text = JSON.stringify(status)
    if (text !== this.lastStatus) this.changed(context)
    this.lastStatus = text
    return { statusVersion: this.version, ...status }
  }

  // Once for each run of the program, one at a time, and no more after a no: the origin of a
  // request can be made up, and each question comes in the middle of other work.
  async askFor(context: Context, extensionId: string): Promise<void> {
    const { host, settings } = context
    const isFull = () =>
      settings.onDevice().api.allowedExtensionIds.length >= INGRESS_EXTENSION_IDS_MAX
    if (!this.mayAsk || this.askedExtensions.has(extensionId) || isFull()) return
    this.askedExtensions.add(extensionId)
    this.mayAsk = false
    const locale = settings.get().uiLocale === 'en' ? 'en' : 'ru'
    const isAllowed = await host.dialogs.confirm(
      t(locale, 'captureChannel.extensionQuestion', { id: extensionId }),
    )
    this.mayAsk = isAllowed === true
    if (!isAllowed || isFull() || !this.context) return
    const { allowedExtensionIds } = settings.onDevice().api
    await this.configure(context, { allowedExtensionIds: [...allowedExtensionIds, extensionId] })
  }

  private listen({ settings }: Context): Promise<void> {
    const { enabled, port } = settings.onDevice().api
    return this.server.listen(enabled && this.context ? port : null)
  }
}

export function refusal(code: IngressControlCode): CodedRefusal {
  return new CodedRefusal(`${INGRESS_CONTROL_ERROR_PREFIX}${code}`)
}
