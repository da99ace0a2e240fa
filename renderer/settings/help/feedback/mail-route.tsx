/*
 * Offers the way through the system's mail program and finds out whether there is one. MailRoute
 * keeps only the state of its own attempt, while the hook is called by the parent and its answer
 * comes in as a prop. A missing program brings a warning but doesn't disable the button.
 */
import { useEffect, useState } from 'react'
import { invoke, useT } from '../../../ui'
import { EnvStatusLine } from '../../widgets'
import { ActionButton } from '../action-button'

interface MailRouteProps {
  report: string
  email: string
  hasMailProgram: boolean
}

// Hands the report to the system's mail program. Another report begins it anew.
export function MailRoute({ report, email, hasMailProgram }: MailRouteProps) {
  const t = useT()
  const [state, setState] = useState<'idle' | 'opening' | 'failed'>('idle')

  async function open() {
    setState('opening')
    try {
      await invoke('feedback:mail', { report })
      setState('idle')
    } catch {
      setState('failed')
    }
  }

  return (
    <div className="flex flex-col items-start gap-1.5">
      <ActionButton
        label={state === 'opening' ? 'help.feedbackMailPending' : 'help.feedbackMail'}
        otherLabels={['help.feedbackMail', 'help.feedbackMailPending']}
        disabled={state === 'opening'}
        onClick={() => void open()}
      />
      {state === 'failed' && (
        <EnvStatusLine tone="error">{t('help.feedbackMailFailed')}</EnvStatusLine>
      )}
      {!hasMailProgram && (
        <EnvStatusLine tone="warn">{t('help.feedbackNoMailClient', { email })}</EnvStatusLine>
      )}
    </div>
  )
}

// A mail program can be set up while the form is open: it is asked again when the user is back.
export function useHasMailProgram(): boolean {
  // Starts as true, so no warning flashes up before the first answer. A failed question counts as
  // "unknown", which also leaves it true; only "absent" brings the warning.
  const [hasOne, setHasOne] = useState(true)
  useEffect(() => {
    // Numbers the questions, since answers can come out of order. If the second is asked while the
    // first is still open, newest is 2, and the late answer of the first, with own 1, is dropped.
    let newest = 0
    function ask() {
      newest += 1
      const own = newest
      const tell = (state: string) => own === newest && setHasOne(state !== 'absent')
      invoke('feedback:mail-status').then(
        ({ state }) => tell(state),
        () => tell('unknown'),
      )
    }
    function onVisible() {
      if (document.visibilityState === 'visible') ask()
    }
    ask()
    window.addEventListener('focus', ask)
    document.addEventListener('visibilitychange', onVisible)
    return () => {
      // Makes each open question outdated, so no answer sets state after the cleanup.
      newest += 1
      window.removeEventListener('focus', ask)
      document.removeEventListener('visibilitychange', onVisible)
    }
  }, [])
  return hasOne
}
