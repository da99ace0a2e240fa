/*
 * Shows the versions of a page in a popover, from where one can save a new version, open the whole
 * history or compare a single version. The wish to see all saves is held at the top, while the
 * state of the popover and of the save dialog starts afresh with each page. The list loads the
 * history, filters it and draws it in portions. A picked row passes its id back up, where the
 * popover closes and the history opens at that version.
 */
import { History, Tag } from 'lucide-react'
import { useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import type { HistoryVersion } from '../../shared/channels/history'
import { usePageActionsStore } from '../items'
import {
  Button,
  Checkbox,
  cn,
  ICON_MD,
  MENU_ITEM_CLASS,
  MenuSeparator,
  Popover,
  useLocaleTag,
  useT,
} from '../ui'
import { useHistory } from './use-history'
import { filterVisibleVersions, formatVersionWhen, versionTitles } from './version-rules'
import { VersionCreateDialog } from './version-save-dialog'

// The versions of the page that matter at a glance.
export function VersionsPopover({ itemId }: { itemId: string }) {
  const [showAll, setShowAll] = useState(false)
  return (
    // Another page: whatever is open closes, only the wish to see all stays.
    <VersionsOfItem key={itemId} {...{ itemId, showAll, setShowAll }} />
  )
}

interface VersionsOfItemProps {
  itemId: string
  showAll: boolean
  setShowAll(showAll: boolean): void
}

function VersionsOfItem({ itemId, showAll, setShowAll }: VersionsOfItemProps) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  // The dialog is drawn beside the popover, not in it, as the popover's content goes away on
  // closing and would take the dialog along.
  const [isCreating, setCreating] = useState(false)
  const showAllId = useId()

  // Taken without subscribing: changes in that store don't draw this component anew.
  const { openHistory } = usePageActionsStore.getState()

  // Each way out of the popover goes through here, so that it doesn't stay open over the dialog or
  // the history.
  function leave(next: () => void) {
    setOpen(false)
    next()
  }

  return (
    <>
      <Popover
        open={isOpen}
        onOpenChange={setOpen}
        align="right"
        label={t('workspacePane.versions')}
        contentClassName="w-[288px] overflow-hidden"
        trigger={
          <Button size="sm">
            <History aria-hidden size={ICON_MD} />
          </Button>
        }
      >
        <div className="flex max-h-[min(60vh,420px)] flex-col">
          <button
            type="button"
            className={MENU_ITEM_CLASS}
            onClick={() => leave(() => setCreating(true))}
          >
            {t('history.saveVersion')}
          </button>
          <label htmlFor={showAllId} className={MENU_ITEM_CLASS}>
            <Checkbox
              id={showAllId}
              checked={showAll}
              onChange={event => setShowAll(event.target.checked)}
            />
            {t('history.showAllSaves')}
          </label>
          <MenuSeparator />
          <div className="min-h-0 overflow-y-auto">
            <VersionList
              itemId={itemId}
              showAll={showAll}
              onPick={id => leave(() => openHistory(itemId, id))}
            />
          </div>
          <MenuSeparator />
          <button
            type="button"
            className={MENU_ITEM_CLASS}
            onClick={() => leave(() => openHistory(itemId))}
          >
            {t('history.allVersions')}
          </button>
        </div>
      </Popover>
      {isCreating && <VersionCreateDialog itemId={itemId} onClose={() => setCreating(false)} />}
    </>
  )
}

// Years of versions are drawn as far as one scrolls.
const ROWS_AT_ONCE = 50

// Lives as long as the popover is open: each opening reads the versions anew.
function VersionList(props: { itemId: string; showAll: boolean; onPick(versionId: string): void }) {
  const { itemId, showAll, onPick } = props
  const t = useT()
  const load = useHistory(itemId)
  // With 120 visible versions this goes 50, 100, 150, and then the marker at the end is no longer
  // drawn. The count stays when showAll is switched.
  const [rowCount, setRowCount] = useState(ROWS_AT_ONCE)
  // The returns stand below the hooks because React needs the same hooks in the same order on each
  // render.
  if (load.kind === 'loading') return <Note>{t('history.loading')}</Note>
  if (load.kind === 'failed') return <Note>{load.message}</Note>
  const { activeVersionId, versions } = load.history
  const visible = filterVisibleVersions(versions, { activeVersionId, showAllAutosaves: showAll })
  // The filter keeps the newest version even without showAll, so this is reached only when the
  // page has no versions.
  if (visible.length === 0) {
    return <Note>{t(showAll ? 'history.emptyAll' : 'history.emptyNamed')}</Note>
  }
  // Built from all versions, not from the visible ones, and once for the whole list: finding the
  // latest for each row would repeat the same search.
  const titleOf = versionTitles(versions, t)
  return (
    <>
      {visible.slice(0, rowCount).map(version => (
        <VersionRow
          key={version.id}
          version={version}
          title={titleOf(version)}
          isActive={version.id === activeVersionId}
          onPick={onPick}
        />
      ))}
      {rowCount < visible.length && (
        <EndOfRows key={rowCount} onReach={() => setRowCount(rowCount + ROWS_AT_ONCE)} />
      )}
    </>
  )
}

/**
 * A thin line below the rows that asks for more when it comes into view. The list gives it the row
 * count as its key, so each portion brings a new line and a new observer. An observer reports
 * changes only: one line kept in view after 50 more rows wouldn't ask again.
 */
function EndOfRows({ onReach }: { onReach(): void }) {
  const end = useRef<HTMLDivElement>(null)
  // Lets the effect run once and still call the newest onReach; as a dependency it would set up a
  // new observer on each render.
  const reach = useEffectEvent(onReach)
  useEffect(() => {
    // The first report comes soon after observe, so a line that is in view from the start asks for
    // more without a scroll.
    const observer = new IntersectionObserver(([entry]) => {
      if (entry?.isIntersecting) reach()
    })
    if (end.current) observer.observe(end.current)
    return () => observer.disconnect()
  }, [])
  return <div ref={end} className="h-px" />
}

/**
 * The title comes from the list because it depends on the other versions. The active version is
 * the one the page shows now, which needn't be the newest.
 */
function VersionRow(props: {
  version: HistoryVersion
  title: string
  isActive: boolean
  onPick(versionId: string): void
}) {
  const { version, title, isActive, onPick } = props
  const t = useT()
  const locale = useLocaleTag()
  return (
    <button
      type="button"
      className="flex w-full items-center gap-2 rounded-sm px-2 py-1 text-left text-chrome-xs hover:bg-hover focus-visible:-outline-offset-2"
      onClick={() => onPick(version.id)}
    >
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-1.5">
          {version.kind === 'named' && <Tag aria-hidden size={12} className="text-subtle" />}
          <span className={cn('truncate text-fg', isActive && 'font-current')}>{title}</span>
          {isActive && (
            <span className="shrink-0 rounded-sm bg-selected px-1 text-accent text-compact">
              {t('versionCheckout.current')}
            </span>
          )}
        </span>
        <span className="block truncate text-subtle">
          {formatVersionWhen(version.created_at, locale)} · {t('history.thisDevice')}
        </span>
      </span>
      <span className="shrink-0 text-subtle">{t('history.compare')}</span>
    </button>
  )
}

/**
 * Stands in for the rows while they load, when loading failed and when there are none.
 */
function Note({ children }: { children: string }) {
  return <p className="px-2 py-2 text-chrome-xs text-subtle">{children}</p>
}
