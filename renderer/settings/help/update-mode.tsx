/*
 * Lets the user pick the update mode by radio buttons and stores each choice at once. The stored
 * mode is read on mount, and nothing shows until it is there. A choice is displayed before it is
 * saved; when the save fails, the selection goes back to the last mode known to be stored.
 */
import { useEffect, useRef, useState } from 'react'
import type { MessageKey } from '../../../shared/messages'
import type { AppSettings } from '../../../shared/settings/record'
import { invoke, useT, useToastStore } from '../../ui'

type UpdateMode = AppSettings['updateMode']

const UPDATE_MODE_OPTIONS: readonly { id: UpdateMode; label: MessageKey; hint: MessageKey }[] = [
  { id: 'auto', label: 'help.updateModeAuto', hint: 'help.updateModeAutoDesc' },
  { id: 'check', label: 'help.updateModeCheck', hint: 'help.updateModeCheckDesc' },
  { id: 'manual', label: 'help.updateModeManual', hint: 'help.updateModeManualDesc' },
]

// How much of updating the program does by itself.
export function UpdateModeSelector() {
  const t = useT()
  const [mode, setMode] = useState<UpdateMode | null>(null)
  // Both are refs because `choose` reads them after an await, when values taken from its own
  // render may be outdated.
  const saved = useRef<UpdateMode | null>(null)
  const choices = useRef(0)
  useEffect(() => {
    // If this fails, `mode` stays null and the selector doesn't appear.
    invoke('settings:get').then(
      ({ updateMode }) => {
        saved.current = updateMode
        setMode(updateMode)
      },
      error => console.error('settings:get failed:', error),
    )
  }, [])

  async function choose(updateMode: UpdateMode) {
    setMode(updateMode)
    choices.current += 1
    // The first choice gets 1, the second 2. If the first fails while the second is under way, 1
    // differs from 2, and the selection is left alone.
    const own = choices.current
    try {
      await invoke('settings:save', { updateMode })
      saved.current = updateMode
    } catch {
      // A later choice stands until its own answer comes.
      if (own !== choices.current) return
      // Goes back to what is stored, not to what was shown before the click: with 'check' stored,
      // and 'auto' and then 'manual' both failing, the result is 'check'.
      setMode(saved.current)
      useToastStore.getState().push(t('help.updateModeSaveFailed'), 'error')
    }
  }

  if (mode === null) return null
  return (
    <fieldset className="flex flex-col gap-1">
      <legend className="mb-1 text-chrome-xs text-subtle">{t('help.updateModeTitle')}</legend>
      {UPDATE_MODE_OPTIONS.map(({ id, label, hint }) => (
        <label key={id} className="flex items-baseline gap-2 text-chrome-sm">
          <input
            type="radio"
            name="update-mode"
            className="translate-y-0.5 accent-accent-solid"
            checked={id === mode}
            onChange={() => void choose(id)}
          />
          <span>
            {t(label)} <span className="text-subtle">— {t(hint)}</span>
          </span>
        </label>
      ))}
    </fieldset>
  )
}
