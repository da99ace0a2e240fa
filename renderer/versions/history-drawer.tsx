/*
 * Draws the drawer with the versions of one item and switches it between the list and a single
 * comparison. Its state holds just the id of the compared version: the version itself is looked up
 * in the history as last loaded, so the list comes back if that id is no longer there. The list
 * stays mounted behind a comparison, and with it the state of its checkbox and dialogs. Checkout
 * and copy run through plain functions outside the components, which catch failures and report by
 * toast.
 */
import { ChevronLeft } from 'lucide-react'
import { useEffect, useEffectEvent, useId, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { HistoryBundle, HistoryVersion } from '../../shared/channels/history'
import type { ItemSummary } from '../../shared/records'
import { useAppStore } from '../shell'
import {
  Button,
  Checkbox,
  cn,
  ICON_MD,
  invoke,
  localizeIpcError,
  ModalShell,
  translateCached,
  useLocaleTag,
  useT,
  useToastStore,
} from '../ui'
import { focusSidePage, leaveKeyboard, writesText } from '../workspace'
import type { DiffLayout } from './diff-text'
import { HistoryTimeline } from './history-timeline'
import { useHistory } from './use-history'
import { checkoutVersion } from './version-checkout'
import { VersionCompare } from './version-compare'
import { VersionDeleteDialog, VersionNameDialog } from './version-dialogs'
import { formatVersionWhen, resolveCheckoutState, versionTitles } from './version-rules'
import { VersionCreateDialog } from './version-save-dialog'

interface HistoryDrawerProps {
  item: ItemSummary
  // Opens with this version compared.
  compareVersionId: string | null
  /**
   * Held by the parent, because this component is unmounted on closing and would forget the
   * choice.
   */
  layout: DiffLayout
  onLayoutChange(layout: DiffLayout): void
  onClose(): void
}

// All versions of a page: to look at, to compare and to go back to.
export default function HistoryDrawer(props: HistoryDrawerProps) {
  const { item, layout, onLayoutChange, onClose } = props
  const t = useT()
  const load = useHistory(item.id)
  // The prop is read at mounting only. A later value for the same open drawer changes nothing, and
  // going back to the list doesn't have to tell the parent.
  const [comparedId, setComparedId] = useState(props.compareVersionId)
  const history = load.kind === 'loaded' ? load.history : null
  const compared = history?.versions.find(({ id }) => id === comparedId)
  // Decides the width alone. A diagram keeps the narrow drawer even where the split layout is
  // chosen, and so does the list.
  const isSplit = compared && layout === 'split' && item.type !== 'diagram'

  // Where the keyboard was in the list.
  const opener = useRef<Element>(null)
  const list = useRef<HTMLDivElement>(null)
  function compare(versionId: string) {
    // Has to be read before the state changes: afterwards the list is invisible, and the pressed
    // button can't keep the focus.
    opener.current = document.activeElement
    setComparedId(versionId)
  }
  function backToList() {
    // What can't be seen takes no focus.
    flushSync(() => setComparedId(null))
    // The button may have left the document meanwhile, as the list draws only a part of its rows
    // and is built anew for another active version. Without an opener, as when the drawer opened
    // with a comparison, the list itself takes the focus, which its tabIndex of -1 allows.
    const target = opener.current?.isConnected ? opener.current : list.current
    if (target instanceof HTMLElement) target.focus()
  }
  // In the list no letter has a use: it is for the page, which may have got another text by it.
  const typeOn = useEffectEvent((event: KeyboardEvent) => {
    // Free are keys whose target encloses the list, or lies in it if the key isn't a space. Keys
    // in the title bar are left alone, and so are all keys while the history loads, since there is
    // no list to compare with.
    const target = event.target as Element
    const isInList = list.current?.contains(target)
    // A space presses a button or scrolls.
    const isFree = target.contains(list.current) || (isInList && event.key !== ' ')
    if (compared || !isFree || !writesText(event)) return
    // The drawer must be gone before the focus moves, and both must happen within this keydown:
    // the browser enters the character only after it, so the first letter already lands where the
    // focus is then. A render put off until later would lose that letter.
    flushSync(onClose)
    if (useAppStore.getState().selectedItemId === item.id) focusSidePage()
    else leaveKeyboard()
  })
  // One listener serves for the whole life of the drawer. The effect event reads the newest props
  // and state at each key, so the empty list of dependencies leaves nothing stale.
  useEffect(() => {
    const listen = (event: KeyboardEvent) => typeOn(event)
    document.addEventListener('keydown', listen)
    return () => document.removeEventListener('keydown', listen)
  }, [])

  return (
    <ModalShell
      open
      closeOnBackdrop
      titleBar
      title={
        history && compared ? versionTitles(history.versions, t)(compared) : t('history.title')
      }
      titleIcon={
        compared && (
          <Button
            autoFocus
            size="xs"
            className="-ml-2 gap-1 pr-2 text-chrome-sm"
            onClick={backToList}
          >
            <ChevronLeft aria-hidden size={ICON_MD} />
            {t('history.back')}
          </Button>
        )
      }
      backdropClassName="justify-end p-0"
      className={cn(
        'zelkora-drawer-in relative flex h-full flex-col overflow-hidden rounded-none',
        // Two texts side by side need the room of two.
        isSplit ? 'max-w-[56rem]' : 'max-w-[28rem]',
      )}
      onClose={onClose}
    >
      {compared && history && (
        <VersionCompare
          key={compared.id}
          item={item}
          history={history}
          version={compared}
          layout={layout}
          onLayoutChange={onLayoutChange}
        />
      )}
      {history ? (
        // Behind a comparison it waits as it was.
        <div
          ref={list}
          tabIndex={-1}
          className={cn(
            'flex min-h-0 flex-1 flex-col outline-none',
            compared && 'invisible absolute inset-x-0 top-12 bottom-0',
          )}
        >
          <History item={item} history={history} onCompare={compare} />
        </div>
      ) : (
        <p className="px-4 py-3 text-chrome-sm text-subtle">
          {load.kind === 'failed' ? load.message : t('history.loading')}
        </p>
      )}
    </ModalShell>
  )
}

/**
 * One value for all dialogs, so no two can be open at once, and those that work on a version can't
 * open without one.
 */
type Dialog = { kind: 'create' } | { kind: 'name' | 'delete'; version: HistoryVersion }

interface HistoryProps {
  item: ItemSummary
  history: HistoryBundle
  onCompare(versionId: string): void
}

function History({ item, history, onCompare }: HistoryProps) {
  const t = useT()
  const locale = useLocaleTag()
  const showAllId = useId()
  const [showAll, setShowAll] = useState(false)
  const [isCheckingOut, setCheckingOut] = useState(false)
  const [dialog, setDialog] = useState<Dialog | null>(null)
  // The notice with the way back needs both values. If either is missing, it isn't drawn.
  const { activeVersion, returnTarget } = useMemo(() => resolveCheckoutState(history), [history])

  // The flag disables the checkout buttons and the way back, so that no second checkout starts
  // from here during the first. It is reset without a finally, which works because showVersion
  // catches its errors itself. If it threw, the buttons would stay disabled.
  async function goTo(version: HistoryVersion, toast: string) {
    setCheckingOut(true)
    await showVersion(version, toast)
    setCheckingOut(false)
  }

  return (
    <>
      <div className="flex shrink-0 flex-col gap-2.5 border-surface-border border-b px-4 py-3">
        {activeVersion && returnTarget && (
          <div className="rounded-md bg-selected px-3 py-2 text-chrome-sm">
            <p>
              {t('history.viewingVersionFrom', {
                when: formatVersionWhen(activeVersion.created_at, locale),
              })}
            </p>
            <Button
              variant="text"
              className="text-accent"
              disabled={isCheckingOut}
              onClick={() => void goTo(returnTarget, t('history.returnedToLatest'))}
            >
              {t('history.returnToLatest')}
            </Button>
          </div>
        )}
        <Button
          variant="outline"
          className="h-control-lg w-full justify-center text-chrome-sm"
          onClick={() => setDialog({ kind: 'create' })}
        >
          {t('history.saveVersion')}
        </Button>
        <label htmlFor={showAllId} className="flex w-fit items-center gap-2 text-chrome-sm">
          <Checkbox
            id={showAllId}
            checked={showAll}
            onChange={event => setShowAll(event.target.checked)}
          />
          {t('history.showAllSaves')}
        </label>
      </div>
      <HistoryTimeline
        itemId={item.id}
        history={history}
        showAll={showAll}
        isCheckingOut={isCheckingOut}
        onCompare={onCompare}
        onCheckout={version => {
          const when = formatVersionWhen(version.created_at, locale)
          void goTo(version, t('history.openedVersionFrom', { when }))
        }}
        onCopy={restoreAsCopy}
        onName={version => setDialog({ kind: 'name', version })}
        onDelete={version => setDialog({ kind: 'delete', version })}
      />
      {dialog?.kind === 'create' && (
        <VersionCreateDialog itemId={item.id} onClose={() => setDialog(null)} />
      )}
      {dialog?.kind === 'name' && (
        <VersionNameDialog version={dialog.version} onClose={() => setDialog(null)} />
      )}
      {dialog?.kind === 'delete' && (
        <VersionDeleteDialog
          version={dialog.version}
          name={versionTitles(history.versions, t)(dialog.version)}
          onClose={() => setDialog(null)}
        />
      )}
    </>
  )
}

/**
 * Taken from the store directly, not by a hook, since the functions below run outside of
 * rendering.
 */
const toast = useToastStore.getState().push

async function showVersion({ id, item_id }: HistoryVersion, success: string): Promise<void> {
  try {
    // The id is known already, but checkoutVersion wants a function that yields it. A result
    // without an item raises no error, and no success is reported then.
    const item = await checkoutVersion(item_id, async () => id)
    if (item) toast(success, 'info')
  } catch (error) {
    toast(localizeIpcError(error, translateCached('history.switchFailed')), 'info')
  }
}

/**
 * Changes nothing in the open drawer itself: the toast with the title of the copy is the only sign
 * of success.
 */
async function restoreAsCopy({ id }: HistoryVersion): Promise<void> {
  try {
    const { title } = await invoke('versions:restore-as-copy', { id })
    toast(translateCached('history.copyCreated', { title }), 'info')
  } catch (error) {
    toast(localizeIpcError(error, translateCached('history.copyFailed')), 'info')
  }
}
