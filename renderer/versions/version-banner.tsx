import { useEffect, useState } from 'react'
import type { HistoryVersion } from '../../shared/channels/history'
import type { VersionCheckoutInfo } from '../../shared/channels/versions'
import { itemById, useItemsStore } from '../items'
import { places } from '../shell'
import {
  Button,
  holdUntilSeen,
  invoke,
  localizeIpcError,
  on,
  translateCached,
  useLocaleTag,
  useT,
  useToastStore,
} from '../ui'
import { saveTab } from '../workspace'
import { checkoutVersion, useVersionEpochStore } from './version-checkout'
import { formatVersionWhen } from './version-rules'

// Tells that a page shows an older version, and leads back.
export function VersionCheckoutBanner({ itemId }: { itemId: string }) {
  return <BannerOfItem key={itemId} itemId={itemId} />
}

function BannerOfItem({ itemId }: { itemId: string }) {
  const t = useT()
  const locale = useLocaleTag()
  const checkout = useCheckoutState(itemId)
  const [isReturning, setReturning] = useState(false)
  const newerId = checkout?.headVersionId
  const olderId = checkout?.activeVersionId
  const when = checkout && formatVersionWhen(checkout.activeCreatedAt, locale)
  useEffect(() => {
    if (!newerId || !olderId || !when) return
    const left = olderLeft(itemId)
    const former = left?.newerId === newerId ? left.former : left
    const older = { newerId, olderId, when, former }
    places.setItem(olderPlace(itemId), JSON.stringify(older))
    if (fetchedOf(older)) withdrawOffer(itemId)
    return () => void offerNewerText(itemId, older).catch(() => {})
  }, [itemId, newerId, olderId, when])
  useEffect(() => {
    const left = olderLeft(itemId)
    if (left) void offerNewerText(itemId, left).catch(() => {})
  }, [itemId])
  if (!checkout || !when) return null
  const { activeLabel } = checkout
  return (
    <div
      data-testid="version-checkout-banner"
      className="flex h-[34px] shrink-0 items-center gap-3 border-surface-border border-b bg-selected px-3 text-chrome-sm"
    >
      <span className="min-w-0 truncate">
        {t('versionBanner.viewing', { when })}
        {activeLabel && t('versionBanner.labelSuffix', { label: activeLabel })}
      </span>
      <Button
        variant="text"
        className="shrink-0 text-accent"
        disabled={isReturning}
        onClick={async () => {
          setReturning(true)
          await returnToHead(itemId)
          setReturning(false)
        }}
      >
        {t('versionBanner.returnToHead')}
      </Button>
    </div>
  )
}

function returnToHead(itemId: string): Promise<boolean> {
  return returnTo(itemId, async () => {
    // What was typed a moment ago may be the newest text by now.
    const checkout = await invoke('versions:checkout-state', { itemId })
    return checkout?.headVersionId ?? null
  })
}

// Answers whether the page shows that version now.
async function returnTo(
  itemId: string,
  findVersion: () => Promise<string | null>,
  goneOnFrom?: string,
): Promise<boolean> {
  const toast = useToastStore.getState().push
  try {
    const item = await checkoutVersion(itemId, findVersion, goneOnFrom)
    if (item) toast(translateCached('versionBanner.returnedToast'), 'info')
    return item !== null
  } catch (error) {
    toast(localizeIpcError(error, translateCached('versionBanner.returnFailedToast')), 'info')
    return false
  }
}

// He may read on for a while before he looks up.
const OFFER_MS = 30_000

interface OlderVersion {
  newerId: string
  olderId: string
  // Of the older one.
  when: string
  // That from which it had gone on before, while the text newer than that was still offered.
  former?: OlderVersion | undefined
}

// The offer whose text he has fetched himself from the list of versions, and goes on from.
function fetchedOf({ olderId, former }: OlderVersion): OlderVersion | undefined {
  return former && (former.newerId === olderId ? former : fetchedOf({ ...former, olderId }))
}

// Where a page that shows one is remembered. Once it is closed, a task can go on from it on the board or in the
// calendar, and any page on another computer: that is told when it is opened again.
const olderPlace = (itemId: string) => `older-version:${itemId}`
const offerGroup = (itemId: string) => `newer-text:${itemId}`

function olderLeft(itemId: string): OlderVersion | undefined {
  const left = places.getItem(olderPlace(itemId))
  return left ? JSON.parse(left) : undefined
}

// Whoever touches a key while he only reads an older version goes on from that one, and what he wrote
// last stands no more in the page. Also who closes it by the next key.
async function offerNewerText(itemId: string, older: OlderVersion): Promise<void> {
  await saveTab(itemId)
  if (await invoke('versions:checkout-state', { itemId })) return
  const { versions } = await invoke('history:load', { itemId })
  // One of a deleted version can't be kept.
  const isDeleted = [older.newerId, older.olderId].some(id => !versions.some(v => v.id === id))
  const done = isDeleted ? older : fetchedOf(older)
  const next = done ? done.former : older
  if (!next || isBack(versions, next)) places.removeItem(olderPlace(itemId))
  else offer(itemId, next)
}

// The page shows the newer text, or a press has brought it back, as a version of its own.
function isBack(versions: readonly HistoryVersion[], { newerId }: OlderVersion): boolean {
  const place = versions.findIndex(({ id }) => id === newerId)
  return (
    place < 1 ||
    versions
      .slice(0, place)
      .some(({ kind, text_key }) => kind === 'named' && text_key === versions[place]?.text_key)
  )
}

function withdrawOffer(itemId: string): void {
  const { dismiss, toasts } = useToastStore.getState()
  for (const { id, key } of toasts) if (key === offerGroup(itemId)) dismiss(id)
}

// Another window can have brought the newer text back. Fetched twice, it would stand there twice.
async function withdrawIfBack(itemId: string): Promise<void> {
  if (!olderLeft(itemId)) return
  const { versions } = await invoke('history:load', { itemId })
  const left = olderLeft(itemId)
  // Whoever only looks at another older version is still offered what he wrote before.
  const isOwed = (older: OlderVersion | undefined): boolean =>
    older !== undefined && (!isBack(versions, older) || isOwed(older.former))
  if (left && !isOwed(left)) withdrawOffer(itemId)
}

function offer(itemId: string, older: OlderVersion): void {
  const { former, newerId, olderId, when } = older
  const place = JSON.stringify(older)
  places.setItem(olderPlace(itemId), place)
  const { push } = useToastStore.getState()
  // He can look at another page by now.
  const title =
    itemById(useItemsStore.getState().items, itemId)?.title ||
    translateCached('pageHeader.untitled')
  const toastId = push(translateCached('versionBanner.goesOn', { title, when }), 'info', {
    actions: [
      {
        label: translateCached('versionBanner.bringNewerBack'),
        onClick: async () => {
          const isBack = await returnTo(itemId, async () => newerId, olderId)
          const next = isBack ? former : older
          if (!next) return
          await offerNewerText(itemId, next).catch(() => offer(itemId, next))
        },
      },
    ],
    durationMs: OFFER_MS,
    group: offerGroup(itemId),
    // Whoever ends the program before that finds it at the next start.
    onDismiss: () => {
      if (places.getItem(olderPlace(itemId)) === place) places.removeItem(olderPlace(itemId))
    },
  })
  // Another computer can have gone on from it while nobody is here.
  holdUntilSeen(toastId)
}

function useCheckoutState(itemId: string): VersionCheckoutInfo | null {
  const [checkout, setCheckout] = useState<VersionCheckoutInfo | null>(null)
  const epoch = useVersionEpochStore(state => state.epoch)
  const itemProjectId = useItemsStore(state => itemById(state.items, itemId)?.project_id)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the epoch asks for reading again
  useEffect(() => {
    let newest = 0
    const read = async () => {
      newest += 1
      const run = newest
      const answer = await invoke('versions:checkout-state', { itemId }).catch(() => null)
      if (run === newest) setCheckout(answer)
    }
    void read()
    const stop = on('items:changed', ({ items, projectId }) => {
      if (projectId !== undefined && projectId !== itemProjectId) return
      void read()
      // Whoever only writes on brings nothing back.
      if (!items) withdrawIfBack(itemId).catch(() => {})
    })
    return () => {
      stop()
      newest = -1
    }
  }, [itemId, itemProjectId, epoch])
  return checkout
}
