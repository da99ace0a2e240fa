import { useEffect, useState } from 'react'
import type { VersionCheckoutInfo } from '../../shared/channels/versions'
import { itemById, useItemsStore } from '../items'
import {
  Button,
  invoke,
  localizeIpcError,
  on,
  translateCached,
  useLocaleTag,
  useT,
  useToastStore,
} from '../ui'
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
  if (!checkout) return null
  const { activeCreatedAt, activeLabel } = checkout
  const when = formatVersionWhen(activeCreatedAt, locale)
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

async function returnToHead(itemId: string): Promise<void> {
  const toast = useToastStore.getState().push
  try {
    const item = await checkoutVersion(itemId, async () => {
      // What was typed a moment ago may be the newest text by now.
      const checkout = await invoke('versions:checkout-state', { itemId })
      return checkout?.headVersionId ?? null
    })
    if (item) toast(translateCached('versionBanner.returnedToast'), 'info')
  } catch (error) {
    toast(localizeIpcError(error, translateCached('versionBanner.returnFailedToast')), 'info')
  }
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
    const stop = on('items:changed', ({ projectId }) => {
      if (projectId === undefined || projectId === itemProjectId) void read()
    })
    return () => {
      stop()
      newest = -1
    }
  }, [itemId, itemProjectId, epoch])
  return checkout
}
