/*
 * Lays out the sync settings once a storage is set up: the full set of sections while sync is
 * enabled, and a short card with two ways on while it is off. The rules in fleet-rules get the
 * status, devices and backup state together, and their answers decide which sections appear.
 * Presses call the fleet's methods, and what those change comes back as new props. Conflicts go
 * another way: their plate reads the conflict store itself. The plates for conflicts and for a
 * lost backup stand outside the enabled test, so switching sync off doesn't hide them.
 */
import { CloudUpload, GitMerge, LifeBuoy, Power } from 'lucide-react'
import { useState } from 'react'
import type { SyncBackupState, SyncStatus } from '../../../shared/channels/sync'
import { Disclosure } from '../../item-panel'
import { useSyncConflictStore } from '../../sync'
import { Button, ICON_SM, useT } from '../../ui'
import { bringIntoView, EnvStatusLine, EnvStatusPlate, Hint, SettingsSection } from '../widgets'
import { AccessForm } from './access-form'
import { BackupSection } from './backup-section'
import { DeviceList } from './device-list'
import { canAuthorFleet, canManageBackup, isSoloRisk, storageSummary } from './fleet-rules'
import { PhraseReveal } from './phrase-reveal'
import { StatusPanel } from './status-panel'
import type { FleetActions } from './use-fleet'

interface StatusViewProps {
  status: SyncStatus
  fleet: FleetActions
  /**
   * Both are shown as buttons while sync is off: one resumes with the storage already set up, the
   * other leads back to the choice of setup.
   */
  onEnable(): void
  onStartOver(): void
}

export function StatusView({ status, fleet, onEnable, onStartOver }: StatusViewProps) {
  const t = useT()
  const { backup, devices, isBusy } = fleet
  // The rules take one object, so the panel, the guide and the sections below judge from the same
  // snapshot.
  const known = { status, devices, backup }
  return (
    <div className="flex flex-col gap-3.5">
      <ConflictsPlate />
      {fleet.lostBackup && <LostBackup fleet={fleet} />}
      {status.enabled ? (
        <>
          <StatusPanel
            status={status}
            isSoloRisk={isSoloRisk(known)}
            isBusy={isBusy}
            remedy={<Remedy status={status} fleet={fleet} />}
            onRun={() => void fleet.runNow()}
          />
          {canAuthorFleet(known) && <ConnectGuide backup={backup} />}
          <div>
            {backup?.supported && canManageBackup(known) && (
              <BackupSection fleet={fleet} backup={backup} />
            )}
            {devices.length > 0 && (
              <DeviceList fleet={fleet} ownNode={status.node} mayChange={canAuthorFleet(known)} />
            )}
            <SettingsSection title={t('syncSettings.advanced')}>
              <StorageSection
                status={status}
                isBusy={isBusy}
                onDisable={() => void fleet.setEnabled(false)}
              />
            </SettingsSection>
          </div>
        </>
      ) : (
        <section className="setting-card p-3">
          <p className="font-current">{t('syncSettings.disabledLabel')}</p>
          <Hint className="wrap-anywhere">{storageSummary(status, t)}</Hint>
          <div className="mt-3 flex flex-wrap gap-2">
            <Button
              variant="primary"
              size="sm"
              className="px-3 text-chrome-sm"
              disabled={isBusy}
              onClick={onEnable}
            >
              {t('syncSettings.enableBtn')}
            </Button>
            <Button
              variant="outline"
              size="sm"
              className="px-3 text-chrome-sm"
              disabled={isBusy}
              onClick={onStartOver}
            >
              {t('syncSettings.reconfigureBtn')}
            </Button>
          </div>
        </section>
      )}
    </div>
  )
}

function Remedy({ status, fleet }: Pick<StatusViewProps, 'status' | 'fleet'>) {
  const t = useT()
  // Kept here and not in the form, because this component decides whether the form stays mounted.
  // If typing has begun and the status then loses its "sign in" remedy, isTyping alone keeps the
  // form.
  const [isTyping, setTyping] = useState(false)
  // The next exchange may fail for another reason: a form in which one types stays.
  if (status.remedy === 'sign in' || isTyping) {
    return <AccessForm fleet={fleet} onTyping={setTyping} />
  }
  // Reached when nobody is typing in the access form, so these two remedies wait until the form
  // reports that typing is over.
  if (status.remedy === 'say what counts') return <CountingState fleet={fleet} />
  if (status.remedy !== 'upload again') return null
  return (
    <Button
      variant="outline"
      size="sm"
      className="self-start px-3 text-chrome-sm"
      disabled={fleet.isBusy}
      onClick={() => void fleet.uploadAgain()}
    >
      <CloudUpload aria-hidden size={ICON_SM} />
      {t('syncSettings.uploadAgainBtn')}
    </Button>
  )
}

function CountingState({ fleet }: Pick<StatusViewProps, 'fleet'>) {
  const t = useT()
  // With as const the values keep their literal types, which lets t accept them as message keys;
  // the property names are the very values that countState sends to the backend.
  const choices = {
    own: 'syncSettings.countOwnBtn',
    others: 'syncSettings.countOthersBtn',
  } as const
  return (
    <>
      <div className="flex flex-wrap gap-2">
        {(['own', 'others'] as const).map(of => (
          <Button
            key={of}
            variant="outline"
            size="sm"
            className="px-3 text-chrome-sm"
            disabled={fleet.isBusy}
            onClick={() => void fleet.countState(of)}
          >
            {t(choices[of])}
          </Button>
        ))}
      </div>
      <Hint>{t('syncSettings.countHint')}</Hint>
    </>
  )
}

function ConflictsPlate() {
  const t = useT()
  // Selecting the length, not the list, means a redraw happens when the number changes and not for
  // other changes to the store.
  const count = useSyncConflictStore(state => state.conflicts.length)
  const openResolver = useSyncConflictStore(state => state.openResolver)
  if (count === 0) return null
  return (
    <EnvStatusPlate
      tone="warn"
      icon={GitMerge}
      action={{ label: t('syncSettings.resolveBtn'), onClick: openResolver }}
    >
      {t('syncSettings.conflictsBanner', { count })}
    </EnvStatusPlate>
  )
}

function LostBackup({ fleet }: { fleet: FleetActions }) {
  const t = useT()
  const { createPhrase, forgetPhrase, isBusy, lostBackup, phrase } = fleet
  const isPhrase = lostBackup === 'phrase'
  // New words come before the notice. createPhrase sets the phrase while lostBackup is still set,
  // so the words appear in the place of the warning; forgetPhrase then clears both and this
  // component goes away.
  if (phrase) return <PhraseReveal phrase={phrase} onDone={forgetPhrase} />
  const action = {
    label: t(isPhrase ? 'syncSettings.phraseRenewBtn' : 'syncSettings.phraseCreateBtn'),
    disabled: isBusy,
    // A phrase is the way out in both cases: a lost cloud key is also answered with new words, not
    // by storing the key again.
    onClick: () => void createPhrase(),
  }
  // The notice stands above the device list where the revocation was confirmed, so it is brought
  // into view; the alert role has it announced by screen readers.
  return (
    <div ref={bringIntoView} role="alert" className="scroll-my-3">
      <EnvStatusPlate tone="warn" icon={LifeBuoy} action={action}>
        {t(isPhrase ? 'syncSettings.phraseLost' : 'syncSettings.cloudKeyLost')}
      </EnvStatusPlate>
    </div>
  )
}

function ConnectGuide({ backup }: { backup: SyncBackupState | null }) {
  const t = useT()
  // The parts form one sentence, closed by the literal full stop. A cloud key takes precedence:
  // with both a cloud key and a phrase, just the cloud key part is added, and with backup null the
  // first part stands alone.
  return (
    <div>
      <h4 className="font-current text-chrome-sm">{t('syncSettings.connectNewDevice')}</h4>
      <Hint>
        {t('syncSettings.manualConnect')}
        {backup?.cloudKey && t('syncSettings.manualConnectCloudKey')}
        {!backup?.cloudKey && backup?.wrapPhrase && t('syncSettings.manualConnectPhrase')}.
      </Hint>
    </div>
  )
}

interface StorageSectionProps {
  status: SyncStatus
  isBusy: boolean
  onDisable(): void
}

function StorageSection({ status, isBusy, onDisable }: StorageSectionProps) {
  const t = useT()
  // conditionalWrites picks the tone: true gives the "ok" line, false a warning whose words differ
  // between a folder and other storages.
  const { backendType, conditionalWrites, folderPath } = status
  const isFolder = backendType === 'folder'
  // For a folder the summary names just its last part, so the opened section spells out the whole
  // path; other storages repeat the summary there.
  const summary = storageSummary(status, t)
  return (
    <Disclosure label={t('syncSettings.storageLabel')} summary={summary}>
      <div className="flex flex-col items-start gap-2 pt-1 pb-2">
        <p className="select-text text-chrome-sm wrap-anywhere">
          {isFolder ? t('syncSettings.folderPath', { path: folderPath || '—' }) : summary}
        </p>
        {conditionalWrites ? (
          <EnvStatusLine tone="ok">{t('syncSettings.storageDurable')}</EnvStatusLine>
        ) : (
          <EnvStatusLine tone="warn">
            {t(
              isFolder
                ? 'syncSettings.storageBestEffortFolder'
                : 'syncSettings.storageBestEffortOther',
            )}
          </EnvStatusLine>
        )}
        <Button
          variant="outline"
          size="sm"
          className="px-3 text-chrome-sm"
          disabled={isBusy}
          onClick={onDisable}
        >
          <Power aria-hidden size={ICON_SM} />
          {t('syncSettings.disableBtn')}
        </Button>
        <Hint>{t('syncSettings.storageChangeHint')}</Hint>
      </div>
    </Disclosure>
  )
}
