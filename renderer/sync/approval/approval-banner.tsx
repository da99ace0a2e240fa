/*
 * Shows one of three things over the window: the dialog for the request being viewed, a banner for
 * the first request not put aside, or a chip that counts those put aside. With none of these it
 * renders nothing. The requests come by push event and by a repeated fetch of the whole list, and
 * both are merged through the pure functions of ./requests. The viewed request is held apart from
 * that list, so a newer list can't close the dialog.
 */
import { Laptop, X } from 'lucide-react'
import { type MouseEvent, useEffect, useState } from 'react'
import type { SyncEnrollRequest } from '../../../shared/channels/sync'
import {
  Button,
  cn,
  FLOATING_CLASS,
  ICON_MD,
  ICON_SM,
  invoke,
  on,
  useT,
  useToastInsetRef,
} from '../../ui'
import { startPoll } from '../poll'
import { ApprovalDialog } from './approval-dialog'
import {
  NO_REQUESTS,
  type Requests,
  visibleOf,
  withHidden,
  withList,
  withoutRequest,
  withRequest,
} from './requests'

// Over the settings and the set-up wizard: a device can let another one in while its own wizard
// is open.
const LAYER_CLASS = 'fixed z-225'

// Says that a device asks to join the fleet, whatever else the window shows.
export function SyncApprovalBanner() {
  const { state, setState } = useRequests()
  const [active, setActive] = useState<SyncEnrollRequest | null>(null)
  const [first] = visibleOf(state)

  // Checked before the list: the dialog keeps its own copy of the request, and no banner shows
  // beneath it.
  if (active) {
    return (
      <ApprovalDialog
        request={active}
        onSettled={() => setState(now => withoutRequest(now, active.id))}
        onClose={() => setActive(null)}
      />
    )
  }
  if (first) {
    return (
      <Banner
        onView={() => setActive(first)}
        onHide={() => setState(now => withHidden(now, first.id))}
      />
    )
  }
  // Reached only when no request is visible, so the chip and the banner never show together.
  if (state.hidden.size === 0) return null
  return (
    <Chip
      count={state.hidden.size}
      onClick={() => setState(now => ({ ...now, hidden: new Set() }))}
    />
  )
}

const FIRST_LIST_MS = 1500
const ENROLL_LIST_POLL_MS = 20_000

/**
 * Every change uses the updater form of setState: the effect runs once, and its callbacks would
 * otherwise go on working with the first, empty state.
 */
function useRequests() {
  const [state, setState] = useState<Requests>(NO_REQUESTS)
  useEffect(() => {
    const stopListening = on('sync:enroll-incoming', request =>
      setState(now => withRequest(now, request)),
    )
    const stopPoll = startPoll(FIRST_LIST_MS, async isOver => {
      // A failed fetch becomes null and leaves the known requests as they are; the next try still
      // comes after the usual 20 seconds.
      const list = await invoke('sync:enroll-list').catch(() => null)
      // Asked after the await, since the component may be gone by the time the answer arrives.
      if (list && !isOver()) setState(now => withList(now, list))
      return ENROLL_LIST_POLL_MS
    })
    return () => {
      stopListening()
      stopPoll()
    }
  }, [])
  return { state, setState }
}

// These buttons go when they are pressed: who was writing goes on writing.
function keepFocus(event: MouseEvent) {
  // Cancelling mousedown stops the focus from moving to the button; the click still fires.
  event.preventDefault()
}

function Banner({ onView, onHide }: { onView(): void; onHide(): void }) {
  const t = useT()
  return (
    <div
      ref={useToastInsetRef()}
      role="status"
      className={cn(
        LAYER_CLASS,
        FLOATING_CLASS,
        'bottom-8 left-1/2 flex w-max max-w-[calc(100%-24px)] -translate-x-1/2 items-center gap-2 py-2 pr-2 pl-3.5 text-chrome-sm',
      )}
    >
      <Laptop aria-hidden size={ICON_MD} className="text-accent" />
      <p className="mr-2 min-w-0 text-pretty">{t('syncApproval.bannerStorage')}</p>
      <Button
        variant="primary"
        size="sm"
        className="shrink-0 px-2.5"
        onMouseDown={keepFocus}
        onClick={onView}
      >
        {t('syncApproval.view')}
      </Button>
      <Button
        size="xs"
        aria-label={t('syncApproval.hide')}
        onMouseDown={keepFocus}
        onClick={onHide}
      >
        <X aria-hidden size={ICON_MD} />
      </Button>
    </div>
  )
}

function Chip({ count, onClick }: { count: number; onClick(): void }) {
  const t = useT()
  return (
    <button
      type="button"
      className={cn(
        LAYER_CLASS,
        FLOATING_CLASS,
        'right-4 bottom-8 flex h-control items-center gap-1.5 rounded-full px-3 text-chrome-xs text-muted hover:text-fg',
      )}
      onMouseDown={keepFocus}
      onClick={onClick}
    >
      <Laptop aria-hidden size={ICON_SM} />
      {t('syncApproval.pendingChip')}
      {count > 1 && ` (${count})`}
    </button>
  )
}
