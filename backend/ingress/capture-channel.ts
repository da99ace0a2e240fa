/*
 * Runs the loopback server of the capture channel and keeps its state: whether the store is open,
 * which extensions were asked about, and a version for the status. The port is listened on while
 * the store is open and the setting is on; storeShown and configure both end in listen, which
 * brings the server in line. Requests go to answerCapture, which comes back here to have the user
 * asked about an unknown extension.
 */
import type {
  CaptureAuditEntry,
  CaptureChannelStatus,
  IngressControlCode,
} from '../../shared/channels/ingress'
import { INGRESS_CONTROL_ERROR_PREFIX } from '../../shared/channels/ingress'
import { INGRESS_EXTENSION_IDS_MAX } from '../../shared/limits'
import type { ApiSettings } from '../../shared/settings/record'
import { t } from '../../shared/translate'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { CodedRefusal } from '../errors'
import { AccessLog } from '../local-server/access-log'
import { LoopbackServer } from '../local-server/loopback-server'
import type { OutsideDocuments } from '../local-server/outside-documents'
import type { StoreFollower } from '../store/follower'
import { answerCapture } from './answer'
import { grantedProjects, readCredential } from './credential'

type Entry = Omit<CaptureAuditEntry, 'id' | 'ts'>

// By which connectors on this machine create items. It never changes or deletes anything.
export class CaptureChannel implements StoreFollower {
  readonly log = new AccessLog<Entry>('capture')
  private readonly server: LoopbackServer
  private isOpen = false
  private version = 0
  private lastStatus = ''
  private readonly askedExtensions = new Set<string>()
  private mayAsk = true

  constructor(
    private readonly context: Basis & {
      blobs: BlobFiles
      outsideDocuments: OutsideDocuments
    },
  ) {
    // Requests that still come in after the store was hidden get a 503, since answerCapture reads
    // the store.
    this.server = new LoopbackServer('capture', context.log, (request, response) =>
      this.isOpen
        ? answerCapture({ ...context, captureChannel: this }, request, response)
        : void response.writeHead(503).end(),
    )
  }

  get isRunning(): boolean {
    return this.isOpen && this.server.isRunning
  }

  // The channel begins if it was on.
  storeShown(): void {
    this.isOpen = true
    void this.listen()
  }

  async storeHidden(): Promise<void> {
    // Closed before the server is, so that no new request gets to the store during the wait below.
    this.isOpen = false
    await this.server.listen(null)
  }

  async configure(patch: Partial<ApiSettings>): Promise<void> {
    const { settings } = this.context
    // Fields that the patch leaves out keep their stored values: a port alone doesn't touch
    // enabled.
    settings.save({ api: { ...settings.onDevice().api, ...patch } })
    await this.listen()
    this.changed()
  }

  // What the page shows ahead of an answer is overruled by a newer version alone.
  private changed(): void {
    // Newer than in the last run, too.
    this.version = Math.max(this.version + 1, this.context.now().getTime())
  }

  requireOpen(): void {
    if (!this.isOpen) throw refusal('storage_locked')
  }

  status(): CaptureChannelStatus {
    const { settings, store } = this.context
    const { allowedExtensionIds, enabled, port } = settings.onDevice().api
    const { failure, isRunning } = this.server
    // While the store is closed it isn't read, so hasToken is false and the grants are empty even
    // if a token exists.
    const credential = this.isOpen ? readCredential(store) : undefined
    const projects = credential ? grantedProjects(store) : []
    const status = {
      enabled,
      running: isRunning,
      listenError: failure?.kind ?? null,
      listenErrorMessage: failure?.message ?? null,
      port,
      storageLocked: !this.isOpen,
      hasToken: credential !== undefined,
      hasWritableProject: projects.some(project => project.status === 'active'),
      grantedProjectIds: projects.map(({ id }) => id),
      allowedExtensionIds,
      ...(credential && { credentialEpoch: credential.epoch }),
    }
    // Projects also change without the channel's doing.
    const text = JSON.stringify(status)
    // Reading the status can thus raise the version. With version 1000 and a clock that was set
    // back to 900, the next one is 1001.
    if (text !== this.lastStatus) this.changed()
    this.lastStatus = text
    return { statusVersion: this.version, ...status }
  }

  // Once for each run of the program, one at a time, and no more after a no: the origin of a
  // request can be made up, and each question comes in the middle of other work.
  async askFor(extensionId: string): Promise<void> {
    const { host, settings } = this.context
    const isFull = () =>
      settings.onDevice().api.allowedExtensionIds.length >= INGRESS_EXTENSION_IDS_MAX
    // An extension turned away because another question is open isn't noted as asked, so its turn
    // can still come.
    if (!this.mayAsk || this.askedExtensions.has(extensionId) || isFull()) return
    this.askedExtensions.add(extensionId)
    this.mayAsk = false
    const locale = settings.get().uiLocale === 'en' ? 'en' : 'ru'
    const isAllowed = await host.dialogs.confirm(
      t(locale, 'captureChannel.extensionQuestion', { id: extensionId }),
    )
    // It stays false after a no, so no extension is asked about until the next start.
    this.mayAsk = isAllowed === true
    // Settings and store may have changed while the dialog was open, so both are looked at again,
    // and the list is read anew before it is extended.
    if (!isAllowed || isFull() || !this.isOpen) return
    const { allowedExtensionIds } = settings.onDevice().api
    await this.configure({ allowedExtensionIds: [...allowedExtensionIds, extensionId] })
  }

  private listen(): Promise<void> {
    const { enabled, port } = this.context.settings.onDevice().api
    return this.server.listen(enabled && this.isOpen ? port : null)
  }
}

export function refusal(code: IngressControlCode): CodedRefusal {
  return new CodedRefusal(`${INGRESS_CONTROL_ERROR_PREFIX}${code}`)
}
