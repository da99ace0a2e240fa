import { Lock, type LucideIcon, Network, SquareCheck, Trash2, Undo2 } from 'lucide-react'
import type { TrashEntry } from '../../../shared/channels/items'
import type { MessageKey } from '../../../shared/messages'
import { PAGE_ICON } from '../../items'
import { Button, CutText, ICON_MD, ICON_SM, Tip, useLocaleTag, useT } from '../../ui'
import { daysLeft } from './days-left'

const TYPES: Record<string, { icon: LucideIcon; labelKey: MessageKey }> = {
  note: { icon: PAGE_ICON, labelKey: 'trashTab.typeNote' },
  task: { icon: SquareCheck, labelKey: 'trashTab.typeTask' },
  diagram: { icon: Network, labelKey: 'trashTab.typeDiagram' },
}

interface TrashRowProps {
  entry: TrashEntry
  now: number
  isBusy: boolean
  onRestore(): void
  onPurge(): void
}

export function TrashRow({ entry, now, isBusy, onRestore, onPurge }: TrashRowProps) {
  const t = useT()
  const type = TYPES[entry.type]
  const Icon = type?.icon ?? PAGE_ICON
  const isOrphan = entry.project_name === null
  return (
    <div className="px-6">
      <div className="flex items-center gap-2.5 border-surface-border border-b py-2">
        <Icon aria-hidden size={ICON_MD} className="shrink-0 text-subtle" />
        <div className="min-w-0 flex-1">
          <div className="flex items-center gap-1.5">
            <CutText>{entry.title || t('trashTab.untitled')}</CutText>
            {entry.locked && (
              <Lock
                role="img"
                aria-label={t('trashTab.lockedAria')}
                size={ICON_SM}
                className="shrink-0 text-subtle"
              />
            )}
          </div>
          <p className="truncate text-chrome-xs text-subtle tabular-nums">
            {type ? t(type.labelKey) : entry.type}
            {' · '}
            {isOrphan ? (
              <span className="text-warning">{t('trashTab.projectDeletedInline')}</span>
            ) : (
              entry.project_name
            )}
            {' · '}
            <Deletion deletedAt={entry.deleted_at} now={now} />
          </p>
        </div>
        <Tip
          wrapDisabled
          content={t(isOrphan ? 'trashTab.restoreOrphanedTip' : 'trashTab.restore')}
        >
          <Button
            variant="outline"
            size="sm"
            className="gap-1.5 px-2.5 text-chrome-xs"
            disabled={isOrphan || isBusy}
            onClick={onRestore}
          >
            <Undo2 aria-hidden size={ICON_SM} />
            {t('trashTab.restore')}
          </Button>
        </Tip>
        <Tip wrapDisabled content={t('trashTab.purge')}>
          <Button
            size="sm"
            className="px-1.5 text-danger"
            aria-label={t('trashTab.purge')}
            disabled={isBusy}
            onClick={onPurge}
          >
            <Trash2 aria-hidden size={ICON_MD} />
          </Button>
        </Tip>
      </div>
    </div>
  )
}

function Deletion({ deletedAt, now }: { deletedAt: string; now: number }) {
  const t = useT()
  const localeTag = useLocaleTag()
  const date = new Date(deletedAt)
  const day = Number.isNaN(date.getTime())
    ? ''
    : date.toLocaleDateString(localeTag, { day: 'numeric', month: 'short', year: 'numeric' })
  const left = daysLeft(deletedAt, now)
  return `${t('trashTab.deletedAt')} ${day} · ${
    left > 0 ? t('trashTab.daysLeft', { count: left }) : t('trashTab.expiring')
  }`
}
