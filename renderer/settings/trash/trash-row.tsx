/*
 * Draws one row of the trash: what the item is, its project, when it was deleted and how long it
 * stays, with buttons to restore it and to purge it. The row keeps no state and calls no channel.
 * It hands its whole entry to the callbacks, and the parent answers through isBusy and a changed
 * list. Its height is a constant shared with the list, which places the rows by it.
 */
import { Lock, type LucideIcon, Trash2, Undo2 } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import type { TrashEntry } from '../../../shared/channels/items'
import type { MessageKey } from '../../../shared/messages'
import { dateTag } from '../../../shared/translate'
import { PAGE_ICON, TYPE_ICONS } from '../../items'
import { Button, CutText, DOM_TIP_ATTR, ICON_MD, ICON_SM, useLocaleTag, useT } from '../../ui'

/**
 * Looked up by any string, so a type that is not listed gives undefined and the row has to cope
 * with it. The labels are message keys, translated only when a row is drawn.
 */
const TYPES: Record<string, { icon: LucideIcon; labelKey: MessageKey }> = {
  note: { icon: TYPE_ICONS.note, labelKey: 'trashTab.typeNote' },
  task: { icon: TYPE_ICONS.task, labelKey: 'trashTab.typeTask' },
  diagram: { icon: TYPE_ICONS.diagram, labelKey: 'trashTab.typeDiagram' },
}

// All rows have it, so that none has to be measured.
export const TRASH_ROW_HEIGHT_PX = 53

interface TrashRowProps {
  entry: TrashEntry
  /**
   * Turns off both buttons, so that a second action on this item can't start during the first.
   */
  isBusy: boolean
  /**
   * memo compares the props by identity: a callback made anew by the parent draws the row again,
   * while the same one lets it be skipped.
   */
  onRestore(entry: TrashEntry): void
  onPurge(entry: TrashEntry): void
}

// Each step of scrolling asks for all rows in view again.
export const TrashRow = memo(function TrashRow({
  entry,
  isBusy,
  onRestore,
  onPurge,
}: TrashRowProps) {
  const t = useT()
  // An unlisted type still gets a row, with PAGE_ICON and its raw type as the label.
  const type = TYPES[entry.type]
  const Icon = type?.icon ?? PAGE_ICON
  // Only null counts as a deleted project. It puts a warning in place of the name and changes the
  // tip of the restore button, as the project comes back with the item.
  const isOrphan = entry.project_name === null
  // Whoever hears the buttons hears of which page they are.
  const titleId = `trashed-${entry.id}`
  // The height is set here and not left to the content: the list does not measure, so a taller row
  // would not fit its place.
  return (
    <div className="pr-3.5 pl-6" style={{ height: TRASH_ROW_HEIGHT_PX }}>
      <div className="flex h-full items-center gap-2.5 border-surface-border border-b">
        <Icon aria-hidden size={ICON_MD} className="shrink-0 text-subtle" />
        <div className="min-w-0 flex-1">
          <div id={titleId} className="flex items-center gap-1.5">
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
          {/* A long name of its project never hides how long it stays. */}
          <p className="flex overflow-hidden whitespace-pre text-chrome-xs text-subtle tabular-nums">
            {type ? t(type.labelKey) : entry.type}
            <span className="min-w-3 overflow-hidden text-ellipsis">
              {' · '}
              {isOrphan ? (
                <span className="text-warning">{t('trashTab.projectDeletedInline')}</span>
              ) : (
                entry.project_name
              )}
            </span>
            {' · '}
            <Deletion entry={entry} />
          </p>
        </div>
        <Tipped text={t(isOrphan ? 'trashTab.restoreWithProjectTip' : 'trashTab.restore')}>
          <Button
            variant="outline"
            size="sm"
            className="gap-1.5 px-2.5 text-chrome-xs"
            aria-describedby={titleId}
            disabled={isBusy}
            onClick={() => onRestore(entry)}
          >
            <Undo2 aria-hidden size={ICON_SM} />
            <span className="@max-[32rem]:sr-only">{t('trashTab.restore')}</span>
          </Button>
        </Tipped>
        <Tipped text={t('trashTab.purge')}>
          <Button
            size="sm"
            className="px-1.5 text-danger"
            aria-label={t('trashTab.purge')}
            aria-describedby={titleId}
            disabled={isBusy}
            onClick={() => onPurge(entry)}
          >
            <Trash2 aria-hidden size={ICON_MD} />
          </Button>
        </Tipped>
      </div>
    </div>
  )
})

// A disabled button gets no pointer events: what is around it takes them. Lighter than a tooltip of
// its own for each row that is scrolled to.
function Tipped({ text, children }: { text: string; children: ReactNode }) {
  // The attribute's name is held in a constant, and JSX takes such a name only through a spread
  // object.
  return (
    <span {...{ [DOM_TIP_ATTR]: text }} className="inline-flex *:disabled:pointer-events-none">
      {children}
    </span>
  )
}

/**
 * Gives plain text, so it fits in the line of the row without an element of its own.
 */
function Deletion({ entry }: { entry: TrashEntry }) {
  const t = useT()
  const locale = useLocaleTag()
  const date = new Date(entry.deleted_at)
  // A date that can't be parsed has NaN as its time. The day is then left empty, where
  // toLocaleDateString would give "Invalid Date".
  const day = Number.isNaN(date.getTime())
    ? ''
    : date.toLocaleDateString(dateTag(locale), { day: 'numeric', month: 'short', year: 'numeric' })
  // Comes with the entry and is not counted here. 3 gives the text with the count 3; 0 or less
  // gives the expiring text.
  const left = entry.days_left
  return `${t('trashTab.deletedAt')} ${day} · ${
    left > 0 ? t('trashTab.daysLeft', { count: left }) : t('trashTab.expiring')
  }`
}
