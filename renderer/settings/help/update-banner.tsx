/*
 * Shows a floating strip about a version that can be downloaded or installed, with the buttons
 * that fit its state. What it shows comes from the update store. A click sends a command to the
 * backend, and the outcome comes back as a new status in that store. `useArming` covers the time
 * between the wish to install on quit and the answer to it.
 */
import { CircleArrowUp, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { UpdateStatus } from '../../../shared/channels/app'
import { useUpdateStore } from '../../shell'
import { Button, ICON_MD, invoke, useT, useToastInsetRef, useToastStore } from '../../ui'
import { ActionButton } from './action-button'
import { WhatsNewLink } from './update-check'

// Floats over every screen while a newer version can be had or installed.
export function UpdateBanner() {
  const t = useT()
  const { ready, available, installOnQuit, status, bannerDismissed } = useUpdateStore()
  const { isArming, arm, disarm } = useArming(status, installOnQuit)
  const toastInset = useToastInsetRef()
  // A version that is ready wins over one that is only available: with ready 1.2.0 and available
  // 1.3.0 the banner is about 1.2.0.
  const version = ready ?? available
  // This return stands below the hooks, so that they run in the same order whether or not the
  // banner shows.
  if (bannerDismissed || version === null) return null

  const isStaging = status?.phase === 'staging'
  // The wish is dropped first. The component stays mounted while dismissed, so a wish still
  // waiting would say its own toast later, after the one chosen here.
  function dismiss() {
    disarm()
    useUpdateStore.getState().dismissBanner()
    // Nothing is downloaded yet, so there is nothing to say about an install.
    if (ready === null) return
    if (isStaging) tell(t('updateBanner.stagingContinues'))
    else tell(t(installOnQuit ? 'updateBanner.installOnNextExit' : 'updateBanner.waitsInSettings'))
  }

  return (
    <div
      ref={toastInset}
      role="status"
      className="-translate-x-1/2 fixed bottom-8 left-1/2 z-30 flex w-max max-w-[calc(100%-24px)] items-center gap-2 rounded-lg bg-raised py-2 pr-2 pl-3.5 text-chrome-sm shadow-float"
    >
      <CircleArrowUp aria-hidden size={ICON_MD} className="shrink-0 text-accent" />
      <p className="mr-2 min-w-0">
        {t(ready === null ? 'updateBanner.available' : 'updateBanner.ready', { version })}
      </p>
      <WhatsNewLink version={version} />
      {ready === null ? (
        <ActionButton
          label="updateBanner.download"
          variant="primary"
          onClick={() => void invoke('app:download-update')}
        />
      ) : (
        <>
          <ActionButton
            label="updateBanner.restart"
            variant="primary"
            disabled={isStaging}
            onClick={() => void invoke('app:install-update')}
          />
          {!installOnQuit && (
            <ActionButton label="updateBanner.onQuit" disabled={isArming} onClick={arm} />
          )}
        </>
      )}
      <Button size="xs" aria-label={t('updateBanner.later')} onClick={dismiss}>
        <X aria-hidden size={ICON_MD} />
      </Button>
    </div>
  )
}

// The user wants the update at the exit: the backend agrees by a status, or refuses by an error
// that is newer than the wish.
function useArming(status: UpdateStatus | null, installOnQuit: boolean) {
  const t = useT()
  const [armed, setArmed] = useState<{ at: UpdateStatus | null } | null>(null)
  // Compared by identity with the status at the click: an error that already stood then is no
  // refusal, a different error object is one.
  const isRefused = armed !== null && status !== armed.at && status?.phase === 'error'
  if (isRefused) setArmed(null)
  const isAgreed = armed !== null && installOnQuit
  // biome-ignore lint/correctness/useExhaustiveDependencies: said once, in the language of then
  useEffect(() => {
    if (!isAgreed) return
    // This makes `isAgreed` false again, so that a later wish can run the effect anew.
    setArmed(null)
    useUpdateStore.getState().dismissBanner()
    tell(t('updateBanner.installOnNextExit'))
  }, [isAgreed])

  return {
    isArming: armed !== null,
    arm() {
      // Keeps the status the user saw when clicking, as the mark from which a later one counts as
      // newer.
      setArmed({ at: status })
      void invoke('app:install-update-on-quit')
    },
    disarm: () => setArmed(null),
  }
}

function tell(message: string): void {
  useToastStore.getState().push(message, 'info', { variant: 'subtle' })
}
