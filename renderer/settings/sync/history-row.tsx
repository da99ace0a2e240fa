/*
 * Draws one past conflict: the page's title, how it was settled, where and when it arose, and what
 * can still be done with it. The comparison is opened and closed in place, and the losing text can
 * be recovered as a copy. A deleted page has nothing to compare with, so its toggle is left out,
 * while the recover button stays but is disabled with an explanation.
 */
import { Lock } from 'lucide-react'
import { useState } from 'react'
import type { SyncConflictHistoryEntry } from '../../../shared/channels/sync'
import type { MessageKey } from '../../../shared/messages'
import { formatRelativeToNow } from '../../../shared/schedule/days'
import { ConflictComparison, useComparison } from '../../sync'
import {
  Button,
  CutText,
  cn,
  ICON_SM,
  invoke,
  localizeIpcError,
  Tip,
  translateCached,
  useLocaleTag,
  useT,
  useToastStore,
} from '../../ui'

export function HistoryRow({ entry }: { entry: SyncConflictHistoryEntry }) {
  const t = useT()
  const locale = useLocaleTag()
  const { shown, toggle } = useComparison(entry)
  const { createdAt, itemTitle, locked, node, projectName, resolvedAt } = entry
  // Only null means deleted; a page with an empty title still counts as present.
  const isDeleted = itemTitle === null
  return (
    <li className="py-2.5">
      <div className="flex items-baseline gap-3">
        <p className="flex min-w-0 flex-1 gap-1.5 font-current">
          {locked && <Lock aria-hidden size={ICON_SM} className="mt-0.5 shrink-0 text-subtle" />}
          {isDeleted ? (
            <span className="text-muted">{t('syncConflicts.pageDeleted')}</span>
          ) : (
            <CutText>{itemTitle}</CutText>
          )}
        </p>
        <span
          className={cn(
            'shrink-0 rounded-sm px-1.5 text-chrome-xs',
            resolvedAt ? 'bg-success-tint text-success' : 'bg-warning-tint text-warning',
          )}
        >
          {t(outcomeOf(entry))}
        </span>
      </div>
      <p className="text-chrome-xs text-subtle wrap-anywhere">
        {projectName && `${projectName} · `}
        {t('syncConflicts.device', { node })} · {formatRelativeToNow(createdAt, locale)}
      </p>
      <div className="mt-1 flex flex-wrap items-center gap-x-3 gap-y-1">
        {!isDeleted && (
          <Button
            variant="text"
            size="xs"
            aria-expanded={shown !== null}
            className="text-chrome-xs"
            onClick={toggle}
          >
            {t(shown ? 'syncConflicts.hide' : 'syncConflicts.compare')}
          </Button>
        )}
        <RecoverButton entry={entry} />
      </div>
      {shown && (
        <ConflictComparison
          sides={shown}
          locked={locked}
          currentLabel={t('syncConflicts.paneCurrent')}
          otherLabel={t('syncConflicts.paneLosing', { node })}
        />
      )}
    </li>
  )
}

// What the program settled by itself was never open.
function outcomeOf({ createdAt, resolvedAt }: SyncConflictHistoryEntry): MessageKey {
  // Equal times mean that the conflict was settled in the moment it was recorded. Created at 1000
  // and resolved at 1000 is automatic, resolved at 1500 is the user's doing, and no resolved time
  // is still open.
  if (!resolvedAt) return 'syncConflicts.unresolved'
  return resolvedAt === createdAt ? 'syncConflicts.resolvedAuto' : 'syncConflicts.resolvedByUser'
}

// Makes a page of its own of the text that lost.
function RecoverButton({ entry }: { entry: SyncConflictHistoryEntry }) {
  const t = useT()
  // Null lets the button be pressed. Both other values disable it, so a row makes no second copy
  // while it stays mounted.
  const [progress, setProgress] = useState<'running' | 'done' | null>(null)
  const { itemTitle, locked, versionId } = entry
  // Either reason is enough to refuse, and the tip then says which one applies.
  const isRefused = locked || itemTitle === null

  async function recover() {
    // Taken from the store directly, so the message can still be shown if the row is gone when the
    // answer comes.
    const toast = useToastStore.getState().push
    setProgress('running')
    try {
      await invoke('versions:restore-as-copy', { id: versionId })
      setProgress('done')
      toast(translateCached('syncConflicts.recovered'))
    } catch (error) {
      // Back to null, so that the user can try again after a failure.
      setProgress(null)
      toast(localizeIpcError(error, translateCached('syncConflicts.recoverFailed')), 'error')
    }
  }

  // For a page that is both locked and deleted, the lock is the reason given.
  const refusal = t(locked ? 'syncConflicts.recoverLockedTip' : 'syncConflicts.pageDeletedTip')
  return (
    <Tip wrapDisabled content={isRefused ? refusal : undefined}>
      <Button
        variant="text"
        size="xs"
        className="text-chrome-xs"
        disabled={isRefused || progress !== null}
        onClick={() => void recover()}
      >
        {t(progress === 'done' ? 'syncConflicts.copyCreated' : 'syncConflicts.recoverButton')}
      </Button>
    </Tip>
  )
}
