/*
 * Shows how sync is doing as a small button, and starts an exchange when it is clicked. The status
 * comes from useSyncStatus, syncHealth reduces it to one state, and STYLE gives that state its
 * icon, texts and colour. Pending edits look like 'ok' until useLasting finds that they have
 * waited too long. A click doesn't write the status itself; it only marks the button busy and
 * reports errors in a toast.
 */
import { Cloud, CloudOff, CloudUpload, type LucideIcon, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { MessageKey } from '../../shared/messages'
import { useAppStore } from '../shell'
import {
  Button,
  cn,
  ICON_SM,
  invoke,
  localizeIpcError,
  NO_DRAG_CLASS,
  Tip,
  useT,
  useToastStore,
} from '../ui'
import { type SyncHealth, syncHealth, useSyncStatus } from './sync-status'

const toast = useToastStore.getState().push

interface HealthStyle {
  icon: LucideIcon
  label: MessageKey
  tip: MessageKey
  tone: string
}

const STYLE: Record<Exclude<SyncHealth, 'idle'>, HealthStyle> = {
  ok: { icon: Cloud, label: 'sync.cloud', tip: 'sync.cloudTip', tone: 'text-muted' },
  pending: {
    icon: CloudUpload,
    label: 'sync.pending',
    tip: 'sync.pendingTip',
    tone: 'text-warning',
  },
  error: { icon: CloudOff, label: 'sync.error', tip: 'sync.errorTip', tone: 'text-danger' },
}

// Every edit waits a few seconds for its upload. Only what takes longer is worth a look.
const USUAL_WAIT_MS = 20_000

// How the exchange between devices is doing; a click starts it now.
export function SyncStatusPill() {
  const t = useT()
  const status = useSyncStatus()
  const [isBusy, setIsBusy] = useState(false)
  const health = status ? syncHealth(status) : 'idle'
  const isLate = useLasting(health === 'pending', status?.lastPushAt)
  // Stands after the hooks, which have to run on every render. Below it health can't be 'idle',
  // for which STYLE has no entry.
  if (health === 'idle') return null

  // The last error takes the place of the usual tip. Its final full stop is cut because more text
  // is appended: 'No network.' becomes 'No network'.
  const tip = status?.lastError?.replace(/\.$/, '') || t(STYLE[health].tip)
  // Softens only the look; the tip and data-state still follow the real health.
  const style = STYLE[health === 'pending' && !isLate ? 'ok' : health]
  const label = t(style.label)
  const Icon = isBusy ? RefreshCw : style.icon

  const showMore = {
    label: t('sync.showMore'),
    onClick: () => useAppStore.getState().openSettings('sync'),
  }

  async function run() {
    setIsBusy(true)
    try {
      // A run can be answered and still have failed, which lastError tells; the catch below is for
      // a request that got no answer at all.
      const { lastError } = await invoke('sync:run')
      // The pill alone would only stay red.
      if (lastError) toast(lastError, 'error', { actions: [showMore] })
    } catch (error) {
      toast(localizeIpcError(error, t('sync.errorToast')), 'error')
    } finally {
      setIsBusy(false)
    }
  }

  return (
    <Tip wrapDisabled content={tip + t('sync.clickToSync')}>
      <Button
        size="sm"
        disabled={isBusy}
        aria-label={t('sync.aria', { label })}
        data-testid="sync-status-pill"
        data-state={health}
        className={cn('font-text text-chrome-xs', style.tone, NO_DRAG_CLASS)}
        onClick={() => void run()}
      >
        <Icon aria-hidden size={ICON_SM} className={cn(isBusy && 'animate-spin')} />
        {label}
      </Button>
    </Tip>
  )
}

// Whoever writes on and on has always something to upload: each upload counts anew.
function useLasting(isPending: boolean, lastPushAt: string | null | undefined): boolean {
  const [isLate, setIsLate] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    // A change of either dependency starts again from not late, and the cleanup has cancelled the
    // timer before.
    setIsLate(false)
    if (!isPending) return
    // The third argument is handed to the callback, so this calls setIsLate(true).
    const timer = setTimeout(setIsLate, USUAL_WAIT_MS, true)
    return () => clearTimeout(timer)
  }, [isPending, lastPushAt])
  return isLate
}
