/*
 * Keeps a switch in step with what the system reports. It reads the state at mount and again
 * whenever the window gets focus or becomes visible, and a change is followed by a fresh read
 * instead of being taken for granted. A shared counter discards answers that were overtaken, and a
 * flag keeps reads and further changes out while a write runs.
 */
import { useEffect, useRef, useState } from 'react'
import type { SystemEntryState } from '../../../shared/channels/system-entries'
import type { MessageKey } from '../../../shared/messages'
import { invoke, translateCached as t, useToastStore } from '../../ui'

export interface EntryChannels {
  read: 'autostart:os-status' | 'osOpenWith:status'
  write: 'autostart:set' | 'osOpenWith:set'
}

interface Entry {
  // Null: not asked yet. Unknown: the system didn't say.
  state: SystemEntryState | 'unknown' | null
  intent: boolean
}

export function useSystemEntry(
  { read, write }: EntryChannels,
  initialIntent: boolean,
  failed: MessageKey,
) {
  const [entry, setEntry] = useState<Entry>({ state: null, intent: initialIntent })
  const [isBusy, setBusy] = useState(false)
  // Answers can overtake each other: only the newest counts.
  const newest = useRef(0)
  // A ref, not the isBusy state: the focus listeners keep the closures of the first render and
  // would see that state as false for good.
  const isChanging = useRef(false)

  async function look() {
    if (isChanging.current || document.hidden) return
    newest.current += 1
    const turn = newest.current
    const next = await invoke(read).catch(() => null)
    if (turn === newest.current) {
      setEntry(({ intent }) => next ?? { state: 'unknown', intent })
    }
  }

  async function change(enabled: boolean) {
    if (isChanging.current) return
    isChanging.current = true
    setBusy(true)
    // Makes a read that is still under way stale, so its answer from before the write can't land.
    newest.current += 1
    const answer = await invoke(write, { enabled }).catch(() => null)
    if (answer?.outcome !== 'confirmed') useToastStore.getState().push(t(failed), 'error')
    // Must be cleared before look(), which returns at once while it is set.
    isChanging.current = false
    setBusy(false)
    await look()
  }

  // The user can change it elsewhere meanwhile.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each visit
  useEffect(() => {
    const lookAgain = () => void look()
    lookAgain()
    window.addEventListener('focus', lookAgain)
    document.addEventListener('visibilitychange', lookAgain)
    return () => {
      newest.current += 1
      window.removeEventListener('focus', lookAgain)
      document.removeEventListener('visibilitychange', lookAgain)
    }
  }, [])

  const { state, intent } = entry
  // In the other states the switch shows the intent: drifted with intent true is drawn as on.
  const isKnown = state === 'on' || state === 'off'
  return { state, isOn: isKnown ? state === 'on' : intent, isBusy, change }
}
