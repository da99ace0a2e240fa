/*
 * Lists the deleted items and lets the user restore one, purge one or empty the trash, all through
 * invoke. The list is loaded at mount and again at each items:changed event. After a successful
 * restore or purge the row is taken out of the local list without waiting for a new load. A failed
 * load is shown in the tab itself, while a failed action ends in a toast.
 */
import { type Ref, useEffect, useState } from 'react'
import { type Components, Virtuoso } from 'react-virtuoso'
import type { TrashEntry } from '../../../shared/channels/items'
import { TRASH_TTL_DAYS } from '../../../shared/limits'
import { Button, ConfirmDialog, invoke, localizeIpcError, on, useT, useToastStore } from '../../ui'
import { EnvStatusLine, Hint, TabHeader } from '../widgets'
import { TRASH_ROW_HEIGHT_PX, TrashRow } from './trash-row'

/**
 * One kind at a time, so a list that is loading or failed is not taken for an empty one: the empty
 * hint needs 'known' with no entries.
 */
type Trash =
  | { kind: 'loading' }
  | { kind: 'unknown'; reason: string }
  | { kind: 'known'; entries: readonly TrashEntry[] }

const LIST_PARTS: Components<TrashEntry> = {
  // Any element will do for the list's measuring.
  List: ({ context: _, ref, ...props }) => <ul ref={ref as Ref<HTMLUListElement>} {...props} />,
  // Virtuoso hands over context and item along with the attributes. They are taken out here, as
  // they are no attributes of an li.
  Item: ({ context: _, item: __, ...props }) => <li {...props} />,
}

export function TrashTab() {
  const t = useT()
  const toast = useToastStore(state => state.push)
  const [trash, setTrash] = useState<Trash>({ kind: 'loading' })
  // A set, since work on several rows can overlap; the other rows stay usable.
  const [busyIds, setBusyIds] = useState<ReadonlySet<string>>(new Set())
  const [isAsking, setAsking] = useState(false)

  // Empty as well while loading or after a failed load, which hides the list and the button that
  // empties the trash.
  const entries = trash.kind === 'known' ? trash.entries : []

  // Both outcomes are handled here, so callers can drop the promise with void. A failed reload
  // puts the reason in place of a list that was already shown.
  const load = () =>
    invoke('items:trash-list').then(
      entries => setTrash({ kind: 'known', entries }),
      error => {
        const reason = localizeIpcError(error, t('trashTab.loadFailed'))
        setTrash({ kind: 'unknown', reason })
      },
    )
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each visit
  useEffect(() => {
    // The result of on goes back to React as the cleanup, run when the tab unmounts.
    void load()
    // A deletion can be taken back over the open settings.
    return on('items:changed', () => void load())
  }, [])

  // work has to catch its own errors, as restore and purge do: a rejection would skip the last
  // step and leave the row's buttons off.
  async function whileBusy(id: string, work: () => Promise<void>) {
    // Built from the newest set, so rows that work at the same time don't undo each other: with a
    // and b busy, the end of a leaves b. The copy is needed because React skips a state that is
    // the same object.
    setBusyIds(ids => new Set(ids).add(id))
    await work()
    setBusyIds(ids => new Set([...ids].filter(other => other !== id)))
  }

  const restore = ({ id, title, project_name }: TrashEntry) =>
    whileBusy(id, async () => {
      try {
        // A false answer is not an error: it brings a warning, and the row is not taken out here.
        if (await invoke('items:trash-restore', { id })) {
          // The row goes at once. For an item without a project, the load that follows also renews
          // the project names of the other rows.
          leaveOut(id)
          // The page came back with its project, which the other pages have again.
          if (project_name === null) void load()
          toast(t('trashTab.restored', { title: title || t('trashTab.untitled') }))
        } else toast(t('trashTab.restoreGone'), 'warn')
      } catch (error) {
        toast(localizeIpcError(error, t('trashTab.restoreFailed')), 'error')
      }
    })

  const purge = ({ id }: TrashEntry) =>
    whileBusy(id, async () => {
      try {
        // The row leaves only after the call has succeeded; on an error it stays and can be tried
        // again.
        await invoke('items:trash-purge', { id })
        leaveOut(id)
      } catch (error) {
        toast(localizeIpcError(error, t('trashTab.purgeFailed')), 'error')
      }
    })

  async function empty() {
    // Closed before the call starts, so the dialog does not stay open to be confirmed twice.
    setAsking(false)
    try {
      await invoke('items:trash-empty')
      // Success means an empty list, so it is set directly and not asked for.
      setTrash({ kind: 'known', entries: [] })
      toast(t('trashTab.emptied'))
    } catch (error) {
      toast(localizeIpcError(error, t('trashTab.emptyFailed')), 'error')
      // Some of the pages may be gone.
      void load()
    }
  }

  function leaveOut(id: string) {
    // Works on the newest state, since a load may have finished during the call. A list that is
    // not known stays as it is, and an id that is already gone removes nothing.
    setTrash(now =>
      now.kind === 'known'
        ? { kind: 'known', entries: now.entries.filter(entry => entry.id !== id) }
        : now,
    )
  }

  return (
    // The list scrolls under its heading.
    <div className="@container flex h-full flex-col">
      <TabHeader
        title={t('trashTab.title')}
        hint={t('trashTab.hint', { days: TRASH_TTL_DAYS })}
        actions={
          entries.length > 0 && (
            <Button
              variant="text"
              size="sm"
              className="text-chrome-sm text-danger"
              onClick={() => setAsking(true)}
            >
              {t('trashTab.emptyButton', { count: entries.length })}
            </Button>
          )
        }
      />
      {trash.kind === 'loading' && <Hint>{t('trashTab.loading')}</Hint>}
      {trash.kind === 'unknown' && (
        <div role="alert">
          <EnvStatusLine tone="error">{trash.reason}</EnvStatusLine>
        </div>
      )}
      {trash.kind === 'known' && entries.length === 0 && <Hint>{t('trashTab.empty')}</Hint>}
      {entries.length > 0 && (
        <Virtuoso
          components={LIST_PARTS}
          tabIndex={-1}
          className="-mx-6 -mb-5 min-h-0 flex-1 [scrollbar-gutter:stable]"
          data={entries}
          fixedItemHeight={TRASH_ROW_HEIGHT_PX}
          computeItemKey={(_index, { id }) => id}
          // Rows are drawn before they are scrolled to.
          increaseViewportBy={400}
          itemContent={(_index, entry) => (
            <TrashRow
              entry={entry}
              isBusy={busyIds.has(entry.id)}
              onRestore={restore}
              onPurge={purge}
            />
          )}
        />
      )}
      <ConfirmDialog
        open={isAsking}
        title={t('trashTab.emptyConfirmTitle')}
        message={t('trashTab.emptyConfirmMessage')}
        confirmLabel={t('trashTab.emptyConfirmLabel')}
        destructive
        onConfirm={() => void empty()}
        onCancel={() => setAsking(false)}
      />
    </div>
  )
}
