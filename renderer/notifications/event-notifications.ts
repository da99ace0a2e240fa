import { type RefObject, useCallback, useEffect, useRef } from 'react'
import {
  type ClaimedReminders,
  REMINDERS_AT_ONCE,
  SNOOZE_PRESETS,
  type SnoozePreset,
} from '../../shared/channels/notifications'
import type { ItemType } from '../../shared/records'
import type { Locale } from '../../shared/settings/record'
import { countNoun, type Translate } from '../../shared/translate'
import { type Invoke, useAppStore } from '../shell'
import {
  holdUntilSeen,
  invoke,
  on,
  pageBridge,
  type ToastAction,
  useLocaleTag,
  useT,
  useToastStore,
} from '../ui'
import { formatSnoozeTime, PRESET_LABEL, REMINDER_TOAST_MS, snoozeUntil } from './snooze-labels'

export interface ReminderNavigation {
  onOpenItem(reminder: { itemId: string; projectId: string; type: ItemType }): void
  onOpenCalendar(): void
}

// The backend keeps due reminders until a page claims them: at once when it says so,
// otherwise when the user comes back to the window.
export function useEventNotifications(nav: ReminderNavigation) {
  const t = useT()
  const locale = useLocaleTag()
  const latest = useRef({ nav, t, locale })
  useEffect(() => {
    latest.current = { nav, t, locale }
  })

  const isClaiming = useRef(false)
  // Their tickets, by the ids of their toasts.
  const shown = useRef(new Map<string, string | undefined>())
  // While one claim runs others are dropped: it goes on until nothing is due. What there is no room for
  // stays with the backend until another one has gone.
  const claim = useCallback(async () => {
    if (isClaiming.current || !useAppStore.getState().storageOpen) return
    isClaiming.current = true
    try {
      while (shown.current.size < REMINDERS_AT_ONCE) {
        const claimed = await invoke('notifications:claim-pending')
        if (claimed.count === 0) break
        const id = showReminders(claimed, latest, () => {
          shown.current.delete(id)
          if (document.hasFocus()) void claim()
        })
        shown.current.set(id, claimed.snoozeTicket)
      }
    } catch (error) {
      // Tried again soon. A toast for each try would bury the window.
      console.error('claim-pending failed', error)
    } finally {
      isClaiming.current = false
    }
  }, [])

  useEffect(() => {
    if (!pageBridge()) return
    const claimWhenVisible = () => {
      if (document.visibilityState === 'visible') claim()
    }
    // Wherever something was done, deleted or moved: nobody should do it once more.
    const dropOver = async () => {
      for (const [id, ticket] of shown.current) {
        if (!ticket || (await invoke('notifications:still-hold', { ticket }).catch(() => true)))
          continue
        dismiss(id)
        claimWhenVisible()
      }
    }
    claimWhenVisible()
    // Another page can be the one in front.
    const stopListening = on('notifications:due', () => {
      if (document.visibilityState !== 'hidden') claim()
    })
    const stopDropping = on('items:changed', () => void dropOver())
    window.addEventListener('focus', claimWhenVisible)
    document.addEventListener('visibilitychange', claimWhenVisible)
    return () => {
      stopListening()
      stopDropping()
      window.removeEventListener('focus', claimWhenVisible)
      document.removeEventListener('visibilitychange', claimWhenVisible)
    }
  }, [claim])

  return { claim }
}

// Turns the reminder's toast into the choice of times.
function showSnoozePresets(
  invoke: Invoke,
  t: Translate,
  message: string,
  group: string,
  ticket: string,
): void {
  const tomorrow = formatSnoozeTime(snoozeUntil(new Date()))
  toast(message, 'info', {
    group,
    durationMs: REMINDER_TOAST_MS,
    actions: SNOOZE_PRESETS.map(preset => ({
      label: t(PRESET_LABEL[preset]),
      ...(preset === 'tomorrow' && {
        title: t('notifications.snoozeTomorrowTip', { time: tomorrow }),
      }),
      onClick: () => snooze(invoke, t, ticket, preset),
    })),
  })
}

const { push: toast, dismiss } = useToastStore.getState()

// Answers the id of their toast.
function showReminders(
  { count, single, snoozeTicket }: ClaimedReminders,
  latest: RefObject<{ nav: ReminderNavigation; t: Translate; locale: Locale }>,
  onDismiss: () => void,
): string {
  const { t, locale } = latest.current
  const isSingle = count === 1 && single !== undefined
  const message = isSingle
    ? `${single.title} · ${single.projectName}`
    : t('notifications.missedSummary', {
        events: countNoun(locale, count, t('notifications.eventForms')),
      })
  const open: ToastAction = isSingle
    ? {
        label: t('notifications.open'),
        onClick: () =>
          latest.current.nav.onOpenItem({
            itemId: single.itemId,
            projectId: single.projectId,
            type: single.type,
          }),
      }
    : { label: t('notifications.openCalendar'), onClick: () => latest.current.nav.onOpenCalendar() }
  const options = { durationMs: REMINDER_TOAST_MS, onDismiss }
  if (!snoozeTicket) {
    const id = toast(message, 'info', { ...options, actions: [open] })
    holdUntilSeen(id)
    return id
  }
  // Each later toast of the same reminders takes the place of this one.
  const group = `reminder:${snoozeTicket}`
  const tellSeen = () => invoke('notifications:seen', { ticket: snoozeTicket }).catch(() => {})
  const later: ToastAction = {
    label: t(isSingle ? 'notifications.snooze' : 'notifications.snoozeAll'),
    keepOpen: true,
    onClick() {
      // The machine can have slept since the first time.
      tellSeen()
      showSnoozePresets(invoke, t, message, group, snoozeTicket)
    },
  }
  const id = toast(message, 'info', { ...options, group, actions: [open, later] })
  holdUntilSeen(id, tellSeen)
  return id
}

async function snooze(
  invoke: Invoke,
  t: Translate,
  ticket: string,
  preset: SnoozePreset,
): Promise<void> {
  try {
    const answer = await invoke('notifications:snooze', { ticket, preset })
    if (answer.ok) {
      const key =
        preset === 'tomorrow' ? 'notifications.snoozedTomorrow' : 'notifications.snoozedAt'
      const time = formatSnoozeTime(new Date(answer.until))
      toast(t(key, { time }), 'info', { variant: 'subtle' })
    } else {
      const isLocked = answer.reason === 'locked'
      toast(t(isLocked ? 'notifications.snoozeFailed' : 'notifications.snoozeExpired'), 'error')
    }
  } catch {
    toast(t('notifications.snoozeFailed'), 'error')
  }
}
