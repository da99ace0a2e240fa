import { TriangleAlert } from 'lucide-react'
import type { MessageKey } from '../../../shared/messages'
import { useT } from '../../ui'
import { EnvStatusPlate, SettingsSwitchRow } from '../widgets'
import { type EntryChannels, useSystemEntry } from './use-system-entry'

interface SystemEntryProps {
  channels: EntryChannels
  // Until the system has answered.
  initialIntent: boolean
  texts: Record<'label' | 'hint' | 'failed' | 'drifted' | 'again', MessageKey> & {
    // Absent: the system can't switch this one off by itself.
    blocked?: MessageKey
  }
}

// A switch for something that the system keeps. It shows what the system says, not what was asked.
export function SystemEntry({ channels, initialIntent, texts }: SystemEntryProps) {
  const t = useT()
  const { state, isOn, isBusy, change } = useSystemEntry(channels, initialIntent, texts.failed)
  if (state === null || state === 'unavailable') return null
  const trouble = (state === 'drifted' || state === 'blocked') && texts[state]
  return (
    <div className="flex flex-col gap-1.5">
      <SettingsSwitchRow
        label={t(texts.label)}
        hint={t(texts.hint)}
        checked={isOn}
        onCheckedChange={change}
      />
      {trouble && (
        <EnvStatusPlate
          tone="warn"
          icon={TriangleAlert}
          action={{ label: t(texts.again), disabled: isBusy, onClick: () => change(true) }}
        >
          {t(trouble)}
        </EnvStatusPlate>
      )}
    </div>
  )
}
