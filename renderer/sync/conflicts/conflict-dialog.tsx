/*
 * Lists the open conflicts in a dialog, one row each, and passes the choice made in a row on to
 * resolveConflict. The conflicts and the open flag live in the shared store; only the mark of the
 * running decision is kept here. While one decision runs, every row is told so.
 */
import { GitMerge } from 'lucide-react'
import { useState } from 'react'
import type { SyncConflict } from '../../../shared/channels/sync'
import { ICON_MD, ModalShell, useT } from '../../ui'
import { ConflictRow } from './conflict-row'
import { useSyncConflictStore } from './conflict-store'
import { type ConflictAction, resolveConflict } from './resolve-conflict'

// Stays mounted while it is closed: what the user has decided is still on its way then.
export function SyncConflictModal() {
  const t = useT()
  const { conflicts, open, setOpen } = useSyncConflictStore()
  // The versionId of the conflict being resolved, or null. It is the same id that keys the rows,
  // as conflicts are told apart by version and not by item.
  const [busyId, setBusyId] = useState<string | null>(null)

  async function resolve(conflict: SyncConflict, action: ConflictAction) {
    setBusyId(conflict.versionId)
    await resolveConflict(conflict, action)
    setBusyId(null)
  }

  // An empty list closes the dialog by itself, whatever the store's open flag says.
  return (
    <ModalShell
      open={open && conflicts.length > 0}
      closeOnBackdrop
      titleBar
      title={t('syncConflict.title')}
      titleIcon={<GitMerge aria-hidden size={ICON_MD} className="text-warning" />}
      headerActions={
        <span className="rounded-sm bg-warning-tint px-1.5 text-chrome-xs text-warning tabular-nums">
          {conflicts.length}
        </span>
      }
      // What is opened in it opens downwards: the pressed button stays where it is.
      backdropClassName="items-start pt-[12vh]"
      className="flex max-h-[80vh] max-w-[48rem] flex-col overflow-hidden"
      onClose={() => setOpen(false)}
    >
      <p className="shrink-0 text-pretty border-surface-border border-b px-5 py-3 text-chrome-sm text-muted">
        {t('syncConflict.intro')}
      </p>
      <ul className="min-h-0 flex-1 divide-y divide-surface-border overflow-y-auto">
        {conflicts.map(conflict => (
          <ConflictRow
            key={conflict.versionId}
            conflict={conflict}
            anyBusy={busyId !== null}
            onResolve={(...choice) => void resolve(...choice)}
          />
        ))}
      </ul>
    </ModalShell>
  )
}
