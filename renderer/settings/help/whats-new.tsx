/*
 * Shows a card with the releases the user hasn't seen and notes the running version as seen once
 * it is confirmed. `useWhatsNew` reads the settings on mount and lets `decideWhatsNew` choose what
 * to do: show the card, or stamp the version silently. Both buttons and the closing of the dialog
 * go through `confirm`, which closes the card only after the stamp is saved. A stamp requested
 * through the app store is written without the card.
 */
import { useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { decideWhatsNew, type ReleaseEntry } from '../../../shared/app/changelog'
import { CHANGELOG } from '../../../shared/app/changelog-entries'
import { useAppStore, useBuildInfoStore, workspacePorts } from '../../shell'
import {
  Button,
  DIALOG_BUTTON_CLASS,
  invoke,
  isAnyModalOpen,
  ModalShell,
  PANEL_AUTOFOCUS_ATTR,
  useLocale,
  useT,
  useToastStore,
} from '../../ui'
import { ChangelogItems, changelogEntryTitle } from './changelog-items'

// After the program was updated: what came since the version whose news the user has seen. It
// mounts when the store is open and the running version known.
export function WhatsNewModal() {
  const { releases, saving, confirm } = useWhatsNew()
  return (
    releases && (
      <WhatsNewCard
        releases={releases}
        saving={saving}
        onConfirm={() => void confirm()}
        onChangelog={async () => {
          // The help opens only after the version is noted; when the save fails, the user stays at
          // the card.
          if (await confirm()) useAppStore.getState().openHelpAbout()
        }}
      />
    )
  )
}

function useWhatsNew() {
  const t = useT()
  const [releases, setReleases] = useState<readonly ReleaseEntry[] | null>(null)
  const [saving, setSaving] = useState(false)
  const isStampPending = useAppStore(state => state.changelogStampPending)

  useEffect(() => {
    if (!isStampPending) return
    // The flag is cleared before the save, so one request leads to one attempt. A failure is
    // logged and not tried again through this flag.
    useAppStore.getState().clearChangelogStampPending()
    stampQuietly()
  }, [isStampPending])

  // Decided once for each page load.
  useEffect(() => {
    let isCurrent = true
    invoke('settings:get').then(
      settings => {
        // An answer that comes after unmount is dropped: it neither stamps nor shows anything.
        if (!isCurrent) return
        // Read when the settings arrive and not at mount, so that the decision uses the state of
        // that moment.
        const { storageLocked, onboardedThisSession } = useAppStore.getState()
        const { appVersion } = useBuildInfoStore.getState()
        const known = { appVersion, settings, storageLocked, onboardedThisSession }
        const decision = decideWhatsNew({ entries: CHANGELOG, ...known })
        if (decision.kind === 'stamp') stampQuietly()
        // Over another dialog it would be in the way: it comes at the next start.
        if (decision.kind === 'show' && !isAnyModalOpen()) setReleases(decision.releases)
      },
      error => console.error('settings:get failed:', error),
    )
    return () => {
      isCurrent = false
    }
  }, [])

  // Whoever goes on where he was writing at the start doesn't see the card yet.
  const writeHeldKeys = useRef(async () => {})
  // Keys are held for as long as there are releases to show. The function that ends this goes to
  // `confirm` through the ref, so that it can be awaited there. The cleanup calls it as well, so
  // it has to bear being called twice.
  useEffect(() => {
    if (!releases) return
    const end = workspacePorts.holdKeysOfQuestion()
    writeHeldKeys.current = end
    return () => void end()
  }, [releases])

  // True: it is written down, and the card closed.
  async function confirm(): Promise<boolean> {
    // A second call during a save changes nothing, and its false keeps the changelog button from
    // opening the help.
    if (saving) return false
    setSaving(true)
    try {
      await stamp()
      // `flushSync` takes the card out of the page before the next line runs. With a plain update
      // the card would still be there while the held keys are dealt with.
      flushSync(() => setReleases(null))
      await writeHeldKeys.current()
      return true
    } catch {
      useToastStore.getState().push(t('whatsNew.saveFailed'), 'error')
      return false
    } finally {
      // Runs after success and failure alike, so the buttons of a card that stays can be used
      // again.
      setSaving(false)
    }
  }
  return { releases, saving, confirm }
}

/**
 * A failed save is passed on to the caller: `confirm` shows a toast, `stampQuietly` only logs.
 * With no known version nothing is sent, and the call still succeeds.
 */
async function stamp(): Promise<void> {
  const { appVersion } = useBuildInfoStore.getState()
  if (appVersion !== null) await invoke('settings:save', { changelogSeenVersion: appVersion })
}

function stampQuietly(): void {
  stamp().catch(error => console.error('changelogSeenVersion was not saved:', error))
}

interface WhatsNewCardProps {
  releases: readonly ReleaseEntry[]
  saving: boolean
  onConfirm(): void
  onChangelog(): void
}

function WhatsNewCard({ releases, saving, onConfirm, onChangelog }: WhatsNewCardProps) {
  const t = useT()
  const { locale } = useLocale()
  // The title takes its version from the first release, so the list has to come with the newest
  // one in front. An empty list shows no card.
  const newest = releases[0]
  if (!newest) return null
  return (
    <ModalShell
      open
      onClose={onConfirm}
      closeDisabled={saving}
      title={t('whatsNew.title', { version: newest.version })}
      className="flex max-h-[80vh] max-w-[34rem] flex-col overflow-hidden"
    >
      <div className="list-fade min-h-0 flex-1 overflow-y-auto">
        {releases.map(release => {
          const { heading, meta } = changelogEntryTitle(release, locale)
          return (
            <section key={release.version} className="pb-4">
              <p className="mb-1.5 text-chrome-xs text-muted">
                <span className="font-code">{heading}</span> · {meta}
              </p>
              <ChangelogItems items={release.items} locale={locale} />
            </section>
          )
        })}
      </div>
      <div className="mt-3 flex justify-end gap-2">
        <Button
          variant="outline"
          className={DIALOG_BUTTON_CLASS}
          disabled={saving}
          onClick={onChangelog}
        >
          {t('help.changelogTitle')}
        </Button>
        <Button
          {...{ [PANEL_AUTOFOCUS_ATTR]: '' }}
          variant="primary"
          className={DIALOG_BUTTON_CLASS}
          disabled={saving}
          onClick={onConfirm}
        >
          {t('whatsNew.gotIt')}
        </Button>
      </div>
    </ModalShell>
  )
}
