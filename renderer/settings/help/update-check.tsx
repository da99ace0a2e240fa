/*
 * Renders the updating part of the settings: the mode selector and a row of actions that follows
 * the update store. Clicks only send commands to the backend; progress, results and errors come
 * back as statuses, which `updateHint` turns into one line of text with a tone. `useCheck` adds
 * what the statuses can't tell: that a check was asked for and not answered yet, or that the wait
 * for it was given up.
 */
import { LoaderCircle } from 'lucide-react'
import { useEffect, useState } from 'react'
import { changelogPageUrl } from '../../../shared/app/changelog'
import type { UpdateStatus } from '../../../shared/channels/app'
import type { Translate } from '../../../shared/translate'
import { openWebLink, useUpdateStore } from '../../shell'
import { ICON_SM, invoke, useT } from '../../ui'
import { EnvStatusLine, type EnvTone, Hint } from '../widgets'
import { ActionButton } from './action-button'
import { UpdateModeSelector } from './update-mode'

/**
 * Milliseconds from the click until the wait for an answer is given up.
 */
const STALLED_MS = 25_000

// Looks for a newer version, and brings it in. All that happens is told by the statuses that
// the backend sends.
export function UpdateCheck() {
  return (
    <div className="flex flex-col gap-2.5">
      <UpdateModeSelector />
      <UpdateActions />
    </div>
  )
}

function UpdateActions() {
  const t = useT()
  const { status, ready, installOnQuit, available } = useUpdateStore()
  const { checking, stalled, check } = useCheck(status)
  const phase = status?.phase
  const isStaging = phase === 'staging'
  // The phase is tested here again because `isStaging` doesn't narrow the type of `status`, and
  // `stale` is read only from a staging status.
  const isStale = status?.phase === 'staging' && status.stale

  // While a version is ready it takes over the whole row: no check button and no download,
  // whatever the status says.
  if (ready !== null) {
    // Only a hand-over or an error adds a line here. With both flags false the text depends on the
    // status alone.
    const hint = isStaging || phase === 'error' ? updateHint(status, false, false, t) : null
    return (
      <>
        <p>
          {t('help.updateReadyPrefix')}
          <span className="font-code">{ready}</span>
          {t('help.updateReadySuffix')}
        </p>
        <div className="flex flex-wrap items-center gap-2">
          <ActionButton
            label="help.restartInstall"
            variant="primary"
            disabled={isStaging}
            onClick={() => void invoke('app:install-update')}
          />
          <WhatsNewLink version={ready} />
          {installOnQuit ? (
            <Hint>{t('help.willInstallOnQuit')}</Hint>
          ) : (
            <ActionButton
              label="help.installOnQuit"
              disabled={isStaging}
              onClick={() => void invoke('app:install-update-on-quit')}
            />
          )}
          {isStaging && !isStale && <Spinner />}
          {hint && <EnvStatusLine tone={hint.tone}>{hint.text}</EnvStatusLine>}
        </div>
      </>
    )
  }

  // Busy from either side: the local wait that begins with the click, or a phase of the backend
  // that is still under way.
  const isBusy = checking || phase === 'checking' || phase === 'downloading' || isStaging
  const hint = updateHint(status, checking, stalled, t)
  return (
    <div className="flex flex-wrap items-center gap-2">
      <ActionButton label="help.checkUpdates" disabled={isBusy} onClick={check} />
      {available !== null && !isBusy && (
        <>
          <ActionButton
            label="help.downloadUpdate"
            variant="primary"
            onClick={() => void invoke('app:download-update')}
          />
          <WhatsNewLink version={available} />
        </>
      )}
      {isBusy && !isStale && <Spinner />}
      {hint && <EnvStatusLine tone={hint.tone}>{hint.text}</EnvStatusLine>}
    </div>
  )
}

// The backend answers a check by a status. One that doesn't come is not waited for.
function useCheck(status: UpdateStatus | null) {
  const [state, setState] = useState<'idle' | 'checking' | 'stalled'>('idle')
  // The last status handled. A change is noticed while rendering, so no outdated frame is drawn as
  // it would be with an effect.
  const [seen, setSeen] = useState(status)
  if (status !== seen) {
    setSeen(status)
    // A 'checking' status only says that the check has begun, so the wait and its timer go on. Any
    // other change ends the wait and also clears 'stalled': when 'up-to-date' comes after the wait
    // was given up, the hint shows that result.
    if (status?.phase !== 'checking') setState('idle')
  }
  useEffect(() => {
    if (state !== 'checking') return
    const timer = setTimeout(() => setState('stalled'), STALLED_MS)
    // An answer after 10 seconds changes the state, and this cleanup drops the timer, so that it
    // can't report a stall at 25 seconds. It does the same on unmount.
    return () => clearTimeout(timer)
  }, [state])

  function check() {
    // Set before the first status comes, so that the button is disabled from the click on.
    setState('checking')
    void invoke('app:check-for-update')
  }
  return { checking: state === 'checking', stalled: state === 'stalled', check }
}

/**
 * The order of the tests decides. A running check hides the older status, and a 'checking' phase
 * also wins over a stall; only then does the phase choose the text. Null means there is nothing to
 * say, as with no status yet or with 'ready'.
 */
function updateHint(
  status: UpdateStatus | null,
  checking: boolean,
  stalled: boolean,
  t: Translate,
): { text: string; tone: EnvTone } | null {
  const neutral = (text: string) => ({ text, tone: 'neutral' }) as const
  if (checking || status?.phase === 'checking') return neutral(t('help.hintChecking'))
  if (stalled) return neutral(t('help.hintStalled'))
  switch (status?.phase) {
    case 'up-to-date':
      return neutral(t('help.hintUpToDate'))
    case 'available': {
      const { requiresAction, version } = status
      return neutral(
        t(requiresAction ? 'help.hintAvailableAction' : 'help.hintAvailable', { version }),
      )
    }
    case 'downloading': {
      const { version, percent } = status
      return neutral(t('help.hintDownloading', { version, percent }))
    }
    case 'staging':
      return status.stale
        ? { text: t('help.hintStagingStale'), tone: 'error' }
        : neutral(t('help.hintStaging', { version: status.version }))
    case 'error':
      // The message comes from the backend and is shown as it is, without a translation key.
      return { text: status.message, tone: 'error' }
    default:
      return null
  }
}

function Spinner() {
  return <LoaderCircle aria-hidden size={ICON_SM} className="animate-spin text-muted" />
}

export function WhatsNewLink({ version }: { version: string }) {
  return (
    <ActionButton label="whatsNew.open" onClick={() => openWebLink(changelogPageUrl(version))} />
  )
}
