import { Cloud, CloudOff, CloudUpload, type LucideIcon, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import type { MessageKey } from '../../shared/messages'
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

// How the exchange between devices is doing; a click starts it now.
export function SyncStatusPill() {
  const t = useT()
  const status = useSyncStatus()
  const [isBusy, setIsBusy] = useState(false)
  const health = status ? syncHealth(status) : 'idle'
  if (health === 'idle') return null

  const style = STYLE[health]
  const label = t(style.label)
  const Icon = isBusy ? RefreshCw : style.icon

  async function run() {
    setIsBusy(true)
    try {
      await invoke('sync:run')
    } catch (error) {
      const message = localizeIpcError(error, t('sync.errorToast'))
      useToastStore.getState().push(message, 'error')
    } finally {
      setIsBusy(false)
    }
  }

  return (
    <Tip wrapDisabled content={t(style.tip) + t('sync.clickToSync')}>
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
