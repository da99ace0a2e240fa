/*
 * Warns when the system itself blocks notifications, and offers a button that opens its settings.
 * A hook asks for the state on mount and on return to the window, and the component turns the two
 * blocked states into a text.
 */
import { BellOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { invoke, useT, useToastStore } from '../../ui'
import { EnvStatusPlate } from '../widgets'

const TEXTS = {
  'off-global': 'settings.notifyOsOffGlobal',
  'off-app': 'settings.notifyOsOffApp',
} as const

// Shown while the reminders are on, and the system would show none of them.
export function NotificationsOsWarning() {
  const t = useT()
  const state = useOsStatus()
  // A state of unknown shows nothing, so a failed question doesn't pass for a block. The check
  // also narrows the state to the keys of TEXTS.
  if (state !== 'off-global' && state !== 'off-app') return null
  return (
    <EnvStatusPlate
      tone="warn"
      icon={BellOff}
      action={{
        label: t('settings.notifyOsOpenSettings'),
        // A call that fails counts like an answer that isn't ok: either way the user gets the
        // toast.
        onClick: async () => {
          const { ok } = await invoke('notifications:open-os-settings').catch(() => ({ ok: false }))
          if (!ok) useToastStore.getState().push(t('settings.notifyOsOpenFailed'), 'error')
        },
      }}
    >
      {t(TEXTS[state])}
    </EnvStatusPlate>
  )
}

// Asked again whenever the user comes back: he may have changed it meanwhile.
function useOsStatus() {
  const [state, setState] = useState<'off-global' | 'off-app' | 'on' | 'unknown'>('unknown')
  useEffect(() => {
    let newest = 0
    const ask = async () => {
      // A return can fire both events, so questions may overlap; just the answer to the latest one
      // is kept.
      const own = ++newest
      const answer = await invoke('notifications:os-status').catch(() => null)
      if (own === newest) setState(answer?.state ?? 'unknown')
    }
    const askWhenVisible = () => document.visibilityState === 'visible' && void ask()
    void ask()
    window.addEventListener('focus', ask)
    document.addEventListener('visibilitychange', askWhenVisible)
    return () => {
      // Numbers start at 1, so no answer still under way can match after the unmount.
      newest = -1
      window.removeEventListener('focus', ask)
      document.removeEventListener('visibilitychange', askWhenVisible)
    }
  }, [])
  return state
}
