/*
 * Puts the sign for open conflicts next to the sync pill. Each reads its own state and draws
 * nothing when it has nothing to tell, so both can be absent.
 */
import { GitMerge } from 'lucide-react'
import { Button, ICON_SM, Tip, useT } from '../ui'
import { useSyncConflictStore } from './conflicts/conflict-store'
import { SyncStatusPill } from './sync-pill'

export function SyncSigns() {
  return (
    <>
      <ConflictSign />
      <SyncStatusPill />
    </>
  )
}

// What the user has to decide waits for him, however the exchange is doing.
function ConflictSign() {
  const t = useT()
  // Selects the number, not the list, so the sign is drawn again only when the count changes.
  const count = useSyncConflictStore(state => state.conflicts.length)
  const openResolver = useSyncConflictStore(state => state.openResolver)
  if (count === 0) return null
  return (
    <Tip content={t('palette.resolveSyncConflicts')}>
      <Button size="sm" className="font-text text-chrome-xs text-warning" onClick={openResolver}>
        <GitMerge aria-hidden size={ICON_SM} />
        {t('sync.conflicts', { count })}
      </Button>
    </Tip>
  )
}
