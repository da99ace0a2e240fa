/*
 * Draws one sync conflict as a list item: the page title, where and when the other edit was made,
 * a comparison that can be opened, and three choices. The row settles nothing itself; a click
 * hands the conflict and the chosen action to onResolve. Whether the comparison is open, and what
 * it has read, is kept by useComparison and lasts as long as the row is mounted.
 */
import type { SyncConflict } from '../../../shared/channels/sync'
import { formatRelativeToNow } from '../../../shared/schedule/days'
import { Button, CutText, cn, Tip, useLocaleTag, useT } from '../../ui'
import { ConflictComparison } from './comparison'
import type { ConflictAction } from './resolve-conflict'
import { useComparison } from './use-comparison'

interface ConflictRowProps {
  conflict: SyncConflict
  /**
   * While true, all three choices are disabled; the comparison can still be opened and closed.
   */
  anyBusy: boolean
  onResolve(conflict: SyncConflict, action: ConflictAction): void
}

export function ConflictRow({ conflict, anyBusy, onResolve }: ConflictRowProps) {
  const t = useT()
  const locale = useLocaleTag()
  // Null means closed. While the texts are being read shown is already an object, so the button
  // label and aria-expanded change at once.
  const { shown, toggle } = useComparison(conflict)
  const { itemTitle, node, createdAt, locked } = conflict
  // Props shared by the three choices. Only keep-both passes isRefused, so a locked conflict still
  // offers the other two.
  const choice = (action: ConflictAction, isRefused = false) => ({
    variant: 'outline' as const,
    size: 'sm' as const,
    className: cn(
      'px-3 text-chrome-sm',
      // Nothing is lost by it.
      action === 'keep-both' && 'border-accent text-accent',
    ),
    disabled: anyBusy || isRefused,
    onClick: () => onResolve(conflict, action),
  })
  return (
    <li className="px-5 py-3.5">
      <CutText className="block font-strong">{itemTitle}</CutText>
      <p className="text-chrome-xs text-subtle wrap-anywhere">
        {t('syncConflict.editedHereAndOn', { node })} · {formatRelativeToNow(createdAt, locale)}
      </p>
      <Button
        variant="text"
        size="xs"
        aria-expanded={shown !== null}
        className="mt-1 text-chrome-xs"
        onClick={toggle}
      >
        {t(shown ? 'syncConflict.hideComparison' : 'syncConflict.compareVersions')}
      </Button>
      {shown && (
        <ConflictComparison
          sides={shown}
          locked={locked}
          currentLabel={t('syncConflict.paneCurrent')}
          otherLabel={t('syncConflict.paneIncoming', { node })}
        />
      )}
      <div className="mt-2.5 flex flex-wrap gap-2">
        <Button {...choice('keep-current')}>{t('syncConflict.keepCurrent')}</Button>
        <Button {...choice('take-incoming')}>{t('syncConflict.takeIncoming')}</Button>
        <Tip wrapDisabled content={locked ? t('syncConflict.keepBothLockedTip') : undefined}>
          <Button {...choice('keep-both', locked)}>{t('syncConflict.keepBoth')}</Button>
        </Tip>
      </div>
      {locked && (
        <p className="mt-2 text-pretty text-chrome-xs text-subtle">
          {t('syncConflict.lockedNote')}
        </p>
      )}
    </li>
  )
}
