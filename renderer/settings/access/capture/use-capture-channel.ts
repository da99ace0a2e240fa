/*
 * Holds the capture channel's state for the settings card and sends the user's changes to the
 * backend. Each change runs through step, which counts it as busy, clears the old error and, on
 * failure, picks a message and reads the true status again. Statuses from the backend pass through
 * apply, which orders them by version, while configure and setGrants may first write an expected
 * status past it. The log has its own hook and borrows step for clearing.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type { PayloadOf } from '../../../../shared/channels/channel'
import type {
  CaptureAuditEntry,
  CaptureChannelStatus,
  ingressChannels,
} from '../../../../shared/channels/ingress'
import type { MessageKey } from '../../../../shared/messages'
import { invoke, translateCached as t, useToastStore } from '../../../ui'
import { stepErrorKey } from './channel-texts'

type Config = PayloadOf<(typeof ingressChannels)['ingress:config-set']>

const LOG_ROWS = 200

// The channel's state as the backend tells it, and the user's changes ahead of its answers.
export function useCaptureChannel() {
  const [status, setStatus] = useState<CaptureChannelStatus | null>(null)
  // What the last step, or the first reading, failed with.
  const [error, setError] = useState<MessageKey | null>(null)
  // A count rather than a flag, since steps can overlap: when one of two ends, 1 is left and the
  // channel is still busy.
  const [runningSteps, setRunningSteps] = useState(0)
  const [token, setToken] = useState<string | null>(null)
  // A ref, so that an answer is compared with the last one applied even before a render.
  const appliedVersion = useRef(-1)

  // A newer state is never taken back by an older answer. After a failure the same state counts
  // too: it holds no change of the user's that never came to pass.
  const apply = useCallback((next: CaptureChannelStatus, isResync = false) => {
    const applied = appliedVersion.current
    // With 5 applied, 4 is dropped and 6 taken. Another 5 is taken on a resync alone, where it
    // replaces the expected state.
    if (next.statusVersion < applied || (next.statusVersion === applied && !isResync)) return
    appliedVersion.current = next.statusVersion
    setStatus(next)
  }, [])
  const refresh = useCallback(async () => apply(await invoke('ingress:status')), [apply])

  useEffect(() => {
    refresh().catch(() => setError('captureChannel.errorStatus'))
  }, [refresh])

  // Whether all went well.
  async function step(fallback: MessageKey, work: () => Promise<void>): Promise<boolean> {
    setRunningSteps(count => count + 1)
    setError(null)
    try {
      await work()
      return true
    } catch (failure) {
      setError(stepErrorKey(failure, fallback))
      // Awaited before the count goes down, so the controls stay disabled until the true state is
      // back. If this reading fails too, the first error stays.
      await invoke('ingress:status').then(
        answer => apply(answer, true),
        () => {},
      )
      return false
    } finally {
      setRunningSteps(count => count - 1)
    }
  }

  return {
    status,
    error,
    isBusy: runningSteps > 0,
    token,
    hideToken: () => setToken(null),
    step,

    configure(patch: Config): Promise<boolean> {
      // Starting, or moving an enabled channel to another port, shows as starting at once.
      // Switching off waits for the answer, so the channel doesn't look closed while it still
      // listens.
      const isStarting = patch.enabled || (patch.port !== undefined && status?.enabled)
      if (isStarting) {
        setStatus(now => now && { ...now, ...patch, running: false, listenError: null })
      }
      return step('captureChannel.errorConfig', async () =>
        apply(await invoke('ingress:config-set', patch)),
      )
    },

    issueToken: () =>
      step('captureChannel.errorIssue', async () => {
        // Set before the refresh, so a failed refresh doesn't lose the new token.
        setToken((await invoke('ingress:issue-token')).token)
        await refresh()
      }),

    revokeToken: () =>
      step('captureChannel.errorRevoke', async () => {
        await invoke('ingress:revoke-token')
        setToken(null)
        await refresh()
        useToastStore.getState().push(t('captureChannel.revokedToast'))
      }),

    async setGrants(projectIds: string[]): Promise<void> {
      const credentialEpoch = status?.credentialEpoch
      if (credentialEpoch === undefined) return
      // Only the shown state changes here. The status read below is still that of the render, so
      // began holds the list before the change: granting b beside a sends a and b, with a as
      // began. The epoch ties the change to the token the user saw, and a replaced token gets it
      // refused.
      setStatus(now => now && { ...now, grantedProjectIds: projectIds })
      await step('captureChannel.errorGrants', async () => {
        await invoke('ingress:grants-set', {
          projectIds,
          credentialEpoch,
          began: status?.grantedProjectIds,
        })
        await refresh()
      })
    },
  }
}

export type CaptureChannel = ReturnType<typeof useCaptureChannel>

// Read when the channel is switched on, and after it was emptied.
export function useCaptureLog({ step }: Pick<CaptureChannel, 'step'>) {
  const [entries, setEntries] = useState<readonly CaptureAuditEntry[]>([])
  const [hasFailed, setFailed] = useState(false)
  const read = useCallback(async () => {
    try {
      setEntries(await invoke('ingress:audit-list', { limit: LOG_ROWS }))
      setFailed(false)
    } catch {
      // The entries read before are kept.
      setFailed(true)
    }
  }, [])
  useEffect(() => void read(), [read])
  const clear = () =>
    step('captureChannel.errorAuditClear', async () => {
      await invoke('ingress:audit-clear')
      // read catches its own failure, so a cleared log that can't be read again shows as a failed
      // reading, not as a failed clearing.
      await read()
    })
  return { entries, hasFailed, clear }
}
