import type { FeedbackSendResult } from '../../shared/channels/feedback'

const PATIENCE_MS = 30_000

// Hands reports to the makers' service, as they are and one at a time. Nothing is tried twice:
// whether a report that nobody confirmed goes out again is for the user to say.
export class ReportSender {
  private isSending = false

  constructor(
    private readonly service: string | undefined,
    private readonly patienceMs = PATIENCE_MS,
  ) {}

  async send(report: { report: string; shot?: string | undefined }): Promise<FeedbackSendResult> {
    if (this.service === undefined) return { ok: false, kind: 'rejected' }
    if (this.isSending) return { ok: false, kind: 'busy' }
    this.isSending = true
    try {
      const response = await fetch(this.service, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify(report),
        // Followed, it would ask for a page and take that for an answer.
        redirect: 'manual',
        signal: AbortSignal.timeout(this.patienceMs),
      })
      // The status says it all.
      await response.body?.cancel()
      return resultOf(response)
    } catch {
      return { ok: false, kind: 'unknown' }
    } finally {
      this.isSending = false
    }
  }
}

function resultOf({ ok, status }: Response): FeedbackSendResult {
  if (ok) return { ok }
  if (status === 429) return { ok, kind: 'rate-limited' }
  // A server that fails can have kept it before.
  return { ok, kind: status >= 500 ? 'unknown' : 'rejected' }
}
