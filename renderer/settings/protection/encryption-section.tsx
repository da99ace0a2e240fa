/*
 * Shows whether the store is protected by a password and offers the actions that fit that state.
 * `useStorageStatus` supplies the status and the news about attachments; a protected store gets
 * the full set of controls, an unprotected one a single button, an unknown one just a text.
 * Buttons don't act on protection themselves: they set one question, which opens the matching
 * modal. Modals that change what is shown here call `load` when they are done, so that the section
 * follows the new status.
 */
import { type ReactNode, useState } from 'react'
import {
  attachmentsProblem,
  ChangePasswordModal,
  isAttachmentsFullyEncrypted,
  lockStorageAfterFlush,
  ProtectStorageModal,
  SetupRecoveryModal,
  SyncKeyWarning,
  UnprotectStorageModal,
  useSyncKey,
} from '../../protection'
import { Button, Select, useT } from '../../ui'
import { BUTTON_CLASS } from '../backups/backup-texts'
import type { TabProps } from '../tabs'
import { DangerZone, EnvStatusLine, SettingsRow, SettingsSection } from '../widgets'
import { type AttachmentsEncryption, useStorageStatus } from './use-storage-status'

/**
 * Each value opens one modal.
 */
type Question = 'protect' | 'change' | 'unprotect' | 'recovery'

// Whether a password protects the store, and all that can be done about it.
export function EncryptionSection({ settings, change }: TabProps) {
  const t = useT()
  const { status, attachments, load } = useStorageStatus()
  // A single value, so two of the modals can't be open together. Null closes them all.
  const [asking, setAsking] = useState<Question | null>(null)
  const close = () => setAsking(null)
  return (
    <SettingsSection title={t('settings.encryption')}>
      {status?.protection === 'protected' && (
        <ProtectedStore
          hasRecovery={status.isRecoverySaved}
          attachments={attachments}
          settings={settings}
          change={change}
          onAsk={setAsking}
        />
      )}
      {status?.protection === 'unprotected' && (
        <>
          <Text>{t('settings.encryptionOff')}</Text>
          <Button
            variant="primary"
            size="sm"
            className={BUTTON_CLASS}
            onClick={() => setAsking('protect')}
          >
            {t('settings.protectStorage')}
          </Button>
        </>
      )}
      {status?.protection === 'unknown' && <Text>{t('settings.encryptionStatusUnknown')}</Text>}
      <ProtectStorageModal
        open={asking === 'protect'}
        canTrustDevice={status?.safeStorageAvailable ?? false}
        onClose={close}
        onProtected={load}
      />
      <ChangePasswordModal open={asking === 'change'} onClose={close} />
      <UnprotectStorageModal open={asking === 'unprotect'} onClose={close} onUnprotected={load} />
      <SetupRecoveryModal
        open={asking === 'recovery'}
        regenerate={status?.isRecoverySaved ?? false}
        onClose={close}
        onDone={load}
      />
    </SettingsSection>
  )
}

function Text({ children }: { children: ReactNode }) {
  return <p className="mb-3 text-pretty text-chrome-sm text-muted">{children}</p>
}

interface ProtectedStoreProps extends Pick<TabProps, 'settings' | 'change'> {
  /**
   * Filled from `isRecoverySaved`, not from the status field that is itself called `hasRecovery`.
   * It picks the wording and colour of the recovery row.
   */
  hasRecovery: boolean
  attachments: AttachmentsEncryption
  /**
   * Takes the setter of the parent's question. Locking is the one button below that goes without
   * it and acts at once.
   */
  onAsk(question: Question): void
}

function ProtectedStore({
  hasRecovery,
  attachments,
  settings,
  change,
  onAsk,
}: ProtectedStoreProps) {
  const t = useT()
  // `isOpen` must be exactly false for the stronger text. A value that isn't known yet therefore
  // gets the cautious one, as true does. The same object is spread into the warning, so both speak
  // of one state.
  const syncKey = useSyncKey()
  // Claimed only where it is known that nothing but the password opens the notes.
  const text = syncKey.isOpen === false ? 'settings.encryptionOn' : 'settings.encryptionOnSafe'
  return (
    <>
      <Text>{t(text)}</Text>
      <div className="mb-3 empty:hidden">
        <SyncKeyWarning {...syncKey} />
      </div>
      <AttachmentsLines {...attachments} />
      <div className="mb-4 flex flex-wrap gap-2">
        <Button
          variant="outline"
          size="sm"
          className={BUTTON_CLASS}
          onClick={() => onAsk('change')}
        >
          {t('settings.changePassword')}
        </Button>
        <Button
          variant="outline"
          size="sm"
          className={BUTTON_CLASS}
          onClick={() => void lockStorageAfterFlush()}
        >
          {t('settings.lockNow')}
        </Button>
      </div>
      <SettingsRow label={t('settings.autoLockIdle')}>
        <Select
          ariaLabel={t('settings.autoLockIdle')}
          variant="subtle"
          inputSize="sm"
          fullWidth={false}
          className="min-w-28"
          value={String(settings.storage.autoLockMinutes)}
          options={AUTO_LOCKS.map(([minutes, key]) => ({ value: String(minutes), label: t(key) }))}
          onChange={minutes => change({ storage: { autoLockMinutes: Number(minutes) } })}
        />
      </SettingsRow>
      <div className="setting-row flex-wrap gap-y-2">
        <p className="flex-[1_1_14rem] text-pretty">
          {t('settings.recoveryPhraseLabel')}{' '}
          <span className={hasRecovery ? 'text-success' : 'text-warning'}>
            {t(hasRecovery ? 'settings.recoveryConfigured' : 'settings.recoveryNotConfigured')}
          </span>
          {t('settings.recoveryHint')}
        </p>
        <Button
          variant="outline"
          size="sm"
          className={BUTTON_CLASS}
          onClick={() => onAsk('recovery')}
        >
          {t(hasRecovery ? 'settings.updatePhrase' : 'settings.createPhrase')}
        </Button>
      </div>
      <DangerZone
        title={t('settings.dangerZone')}
        hint={t('settings.unprotectDanger')}
        className="mt-5"
      >
        <Button
          variant="destructiveOutline"
          size="sm"
          className={BUTTON_CLASS}
          onClick={() => onAsk('unprotect')}
        >
          {t('settings.unprotect')}
        </Button>
      </DangerZone>
    </>
  )
}

/**
 * Minutes paired with their label keys; 0 is the choice that turns the lock off. The select works
 * with strings, so 15 becomes '15' as its value and `Number` turns it back before it is stored. A
 * new choice needs a row here and a translation for its key.
 */
const AUTO_LOCKS = [
  [0, 'settings.autoLockOff'],
  [5, 'settings.autoLock5'],
  [15, 'settings.autoLock15'],
  [30, 'settings.autoLock30'],
  [60, 'settings.autoLock60'],
] as const

/**
 * Shows up to two lines: one for a run in progress, one for an outcome that left something
 * unencrypted. A single failed file, `failed: 1`, already turns the progress line into an error
 * with another text. A complete outcome shows nothing, and with no line at all the wrapper is
 * empty and hides, so its margin leaves no gap.
 */
function AttachmentsLines({ progress, outcome }: AttachmentsEncryption) {
  const t = useT()
  return (
    <div className="mb-3 empty:hidden">
      {progress && (
        <EnvStatusLine tone={progress.failed > 0 ? 'error' : 'neutral'}>
          {t(
            progress.failed > 0
              ? 'attachmentsEncryption.runningFailed'
              : 'settings.encryptingAttachments',
            { ...progress },
          )}
        </EnvStatusLine>
      )}
      {outcome && !isAttachmentsFullyEncrypted(outcome) && (
        <EnvStatusLine tone="error">{attachmentsProblem(outcome, t)}</EnvStatusLine>
      )}
    </div>
  )
}
