/*
 * Shows the two ways to get the fleet's key back, a key kept in the cloud and a recovery phrase,
 * under a heading that sums up which one is set. What is set comes in through the backup prop, and
 * changes go out through the fleet's actions. Setting up either way starts at once, while removing
 * one first opens a warning that must be confirmed. Only whether that warning is open is kept
 * here, separately for each way.
 */
import { LifeBuoy } from 'lucide-react'
import { useState } from 'react'
import type { SyncBackupState } from '../../../shared/channels/sync'
import { Disclosure } from '../../item-panel'
import { Button, ICON_SM, useT } from '../../ui'
import { Hint, SettingsRow, SettingsSwitchRow } from '../widgets'
import { PhraseReveal } from './phrase-reveal'
import type { FleetActions } from './use-fleet'
import { WarningPanel } from './warning-panel'

interface BackupSectionProps {
  fleet: FleetActions
  backup: SyncBackupState
}

// How the fleet's key comes back when this machine is gone.
export function BackupSection({ fleet, backup }: BackupSectionProps) {
  const t = useT()
  const label = (
    <span className="flex items-center gap-1.5">
      <LifeBuoy aria-hidden size={ICON_SM} />
      {t('syncSettings.backupRecovery')}
    </span>
  )
  return (
    <Disclosure label={label} summary={t(summaryOf(backup))}>
      <div className="pt-1 pb-3">
        <Hint className="mb-2">{t('syncSettings.backupIntro')}</Hint>
        <CloudKey fleet={fleet} backup={backup} />
        <Phrase fleet={fleet} backup={backup} />
      </div>
    </Disclosure>
  )
}

/**
 * The cloud key goes first: with both set, the summary names the cloud alone.
 */
function summaryOf({ cloudKey, wrapPhrase }: SyncBackupState) {
  if (cloudKey) return 'syncSettings.backupSummaryCloud'
  return wrapPhrase ? 'syncSettings.backupSummaryPhrase' : 'syncSettings.backupSummaryNone'
}

/**
 * The switch is drawn from backup.cloudKey. While the warning is open it therefore still shows on,
 * and cancelling has nothing to put back.
 */
function CloudKey({ fleet, backup }: BackupSectionProps) {
  const t = useT()
  const [isAsking, setAsking] = useState(false)
  return (
    <>
      <SettingsSwitchRow
        label={t('syncSettings.cloudKeyLabel')}
        hint={t('syncSettings.cloudKeyHint')}
        checked={backup.cloudKey}
        onCheckedChange={enabled => {
          // Switching off only opens the warning; switching on closes one that is still open and
          // goes through directly.
          setAsking(!enabled)
          if (enabled) void fleet.setCloudKey(true)
        }}
      />
      {isAsking && (
        <WarningPanel
          warning={t('syncSettings.cloudKeyOffWarning')}
          confirmLabel={t('syncSettings.cloudKeyOffConfirm')}
          isBusy={fleet.isBusy}
          onConfirm={() => {
            setAsking(false)
            void fleet.setCloudKey(false)
          }}
          onCancel={() => setAsking(false)}
        />
      )}
    </>
  )
}

/**
 * One button serves both directions: without a phrase it creates one, with a phrase it asks before
 * deleting. The new phrase is held by the fleet, not here, and is not revealed while lostBackup is
 * set.
 */
function Phrase({ fleet, backup }: BackupSectionProps) {
  const t = useT()
  const [isAsking, setAsking] = useState(false)
  const { createPhrase, deletePhrase, forgetPhrase, isBusy, lostBackup, phrase } = fleet
  const isSet = backup.wrapPhrase
  return (
    <>
      <SettingsRow
        label={
          <>
            {t('syncSettings.phraseLabel')}
            {isSet && <span className="text-success"> {t('syncSettings.phraseSet')}</span>}
          </>
        }
        hint={t('syncSettings.phraseHint')}
      >
        <Button
          variant="outline"
          size="sm"
          className="shrink-0 px-3 text-chrome-sm"
          disabled={isBusy}
          onClick={() => (isSet ? setAsking(true) : void createPhrase())}
        >
          {t(isSet ? 'syncSettings.phraseDeleteBtn' : 'syncSettings.phraseCreateBtn')}
        </Button>
      </SettingsRow>
      {phrase && !lostBackup && <PhraseReveal phrase={phrase} onDone={forgetPhrase} />}
      {isAsking && (
        <WarningPanel
          warning={t('syncSettings.phraseDeleteWarning')}
          confirmLabel={t('syncSettings.phraseDeleteConfirm')}
          isBusy={isBusy}
          onConfirm={() => {
            // Closed before the deletion runs, so the warning can't be confirmed a second time.
            setAsking(false)
            void deletePhrase()
          }}
          onCancel={() => setAsking(false)}
        />
      )}
    </>
  )
}
