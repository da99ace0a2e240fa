/*
 * Shows a floating welcome card and records that the onboarding is done. The store's stage decides
 * whether the card is mounted. Import, the primary button, Escape and a successful demo all end in
 * the same completing step, which clears the stage first and then saves the settings. That order
 * makes a second call harmless, for instance when a demo finishes after the user has left by
 * import. The rest of the window stays usable, so the Escape listener first checks whether
 * something else that is open has a claim to the key.
 */
import { Eye, FilePlus2, FolderInput, X } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { hasDemoCorpus, useProjectsStore } from '../projects'
import { areaOf, commandOf, hasSettingsTab, useAppStore, useBuildInfoStore } from '../shell'
import {
  Button,
  cn,
  FLOATING_POPOVER_ATTR,
  ICON_MD,
  invoke,
  isAnyModalOpen,
  isEditableTarget,
  isInsideEscOwner,
  useT,
  useToastStore,
} from '../ui'
import { seedDemo } from './seed-demo'

// Shown while the first start asks for it, or the user.
export function Welcome() {
  const isWelcoming = useAppStore(state => state.onboardingStage === 'welcome')
  const hasDemo = useProjectsStore(state => hasDemoCorpus(state.projects.map(({ id }) => id)))
  return isWelcoming && <OnboardingWelcome onSeedDemo={seedDemo} demoPresent={hasDemo} />
}

export interface OnboardingWelcomeProps {
  // False: it failed, and the user was told.
  onSeedDemo(): Promise<boolean>
  /**
   * Takes away the demo button with its hint, and turns the primary button into a plain close.
   */
  demoPresent: boolean
}

// Greets on the first start, and again when asked to. It floats above the window and
// leaves the rest of it usable.
export function OnboardingWelcome({ onSeedDemo, demoPresent }: OnboardingWelcomeProps) {
  const t = useT()
  const isReentry = useAppStore(state => state.onboardingReentry)
  const folder = useBuildInfoStore(state => state.dataFolder)
  const email = useBuildInfoStore(state => state.reports?.email)
  const [isSeeding, setIsSeeding] = useState(false)
  const primary = useRef<HTMLButtonElement>(null)
  // Undefined when no registered area offers the command, and then the import button isn't drawn.
  const importNotes = commandOf('importNotes')
  // Changes only the icon and the text of the primary button. Its click completes the onboarding
  // either way.
  const closeOnly = demoPresent || isReentry || !areaOf('workspace')

  useEffect(() => {
    // Who has asked for a page by then is writing in it. Who has asked for this one isn't.
    const isWriting = !isReentry && isEditableTarget(document.activeElement)
    if (!isWriting) primary.current?.focus({ preventScroll: true })
  }, [isReentry])

  async function complete() {
    // Read from the store at the time of the call, because the values of the render may be old
    // once the demo has been made.
    const { onboardingStage, setOnboardingStage, markOnboardedThisSession } = useAppStore.getState()
    // The user left the welcome by another way while the demo was being made.
    if (onboardingStage === null) return
    // Comes before the save, so the card closes at once and a second call stops at the check
    // above. A failed save doesn't bring it back.
    setOnboardingStage(null)
    // Null stands for two cases, a re-entry and a version not known yet, and in both the save
    // leaves the version out. Only the first start marks the session: '1.4.0' is saved and passes
    // false, an unknown version passes true so that the stamp stays pending.
    const version = isReentry ? null : useBuildInfoStore.getState().appVersion
    // Who starts with this version needs no news about it.
    if (!isReentry) markOnboardedThisSession(version === null)
    try {
      await invoke('settings:save', {
        onboardingComplete: true,
        ...(version !== null && { changelogSeenVersion: version }),
      })
    } catch {
      useToastStore.getState().push(t('onboarding.saveFailed'))
    }
  }

  // Calls the prop, not the import of the same name. On false the card stays and its buttons work
  // again. The prop has to report failure by that value and not by rejecting, since the flag is
  // reset only after the await.
  async function seedDemo() {
    setIsSeeding(true)
    const isSeeded = await onSeedDemo()
    setIsSeeding(false)
    if (isSeeded) await complete()
  }

  useEscape(() => {
    // The same as the primary button, which waits for the demo too.
    if (!isSeeding) void complete()
  })

  return createPortal(
    <div className="pointer-events-none fixed inset-0 z-180 flex items-center justify-center p-6">
      <section
        role="dialog"
        aria-label={t('onboarding.dialogLabel')}
        data-testid="onboarding-welcome"
        className={cn(
          'pointer-events-auto max-h-full w-full max-w-[32rem] overflow-y-auto p-7',
          'rounded-xl bg-raised text-pretty text-chrome-md shadow-dialog',
          'transition-[scale,opacity] duration-240 ease-in starting:scale-95 starting:opacity-0',
          'motion-reduce:transition-none',
        )}
      >
        <h2 className="font-heading text-page-title">Zelkora</h2>
        <p className="mt-2 font-current text-chrome-lg">{t('onboarding.tagline')}</p>
        <p className="mt-1 text-muted">{t('onboarding.taglineSub')}</p>
        <p className="wrap-anywhere mt-3 text-muted">
          {t(hasSettingsTab('protection') ? 'onboarding.localFirst' : 'onboarding.localOnly', {
            folder,
          })}
        </p>
        <p
          data-testid="onboarding-beta"
          className="mt-4 rounded-lg border border-border-strong px-3 py-2 text-chrome-sm text-muted"
        >
          <strong className="font-strong text-fg">{t('onboarding.betaLabel')}</strong>
          {'. '}
          {email ? t('onboarding.betaBodyMail', { email }) : t('onboarding.betaBody')}
        </p>
        <div className="mt-5 flex gap-2 empty:hidden">
          {importNotes && (
            <Button
              variant="outline"
              className="h-control-lg flex-1 px-3 text-chrome-sm"
              onClick={() => {
                // Runs up to its save before it returns, so the stage is already cleared when the
                // import starts. The save itself isn't waited for.
                void complete()
                importNotes()
              }}
            >
              <FolderInput aria-hidden size={ICON_MD} />
              {t('onboarding.import')}
            </Button>
          )}
          {!demoPresent && (
            <Button
              variant="outline"
              className="h-control-lg flex-1 px-3 text-chrome-sm"
              disabled={isSeeding}
              onClick={() => void seedDemo()}
            >
              <Eye aria-hidden size={ICON_MD} />
              {t(isSeeding ? 'onboarding.demoSeeding' : 'onboarding.demo')}
            </Button>
          )}
        </div>
        {!demoPresent && (
          <p className="mt-2 text-chrome-xs text-muted">{t('onboarding.demoHint')}</p>
        )}
        <Button
          ref={primary}
          variant="primary"
          className="mt-5 h-9 w-full text-chrome-md"
          disabled={isSeeding}
          onClick={() => void complete()}
        >
          {closeOnly ? <X aria-hidden size={ICON_MD} /> : <FilePlus2 aria-hidden size={ICON_MD} />}
          {t(closeOnly ? 'onboarding.close' : 'onboarding.blank')}
        </Button>
        <p className="mt-4 text-center text-chrome-xs text-subtle">{t('onboarding.footer')}</p>
      </section>
    </div>,
    document.body,
  )
}

// The card is in nobody's way: whatever lies open beside or above it gets the key first.
function useEscape(dismiss: () => void): void {
  // An effect event sees the latest dismiss, and with it the current seeding state, although the
  // listener is added only once.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    // During composition Escape belongs to the input method. A key that is taken is left
    // untouched, so it goes on to whatever is open.
    if (event.key !== 'Escape' || event.isComposing || isEscapeTaken(event.target)) return
    event.preventDefault()
    // Keeps the key from later listeners on the document and from all handlers further along its
    // path.
    event.stopImmediatePropagation()
    // A key held down closed something else before.
    if (!event.repeat) dismiss()
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => onKey(event)
    // Capturing on the document runs before the handlers inside the page. None of them can have
    // claimed the key yet, so the card has to look for other claims itself.
    document.addEventListener('keydown', listen, true)
    return () => document.removeEventListener('keydown', listen, true)
  }, [])
}

function isEscapeTaken(target: EventTarget | null): boolean {
  // Read when the key arrives, so a panel opened a moment ago counts already. One claim is enough:
  // an open panel or modal, a target inside an element that owns Escape, or a floating popover
  // anywhere in the document.
  const { searchOpen, cheatSheetOpen, settingsOpen, importWizardOpen } = useAppStore.getState()
  return (
    searchOpen ||
    cheatSheetOpen ||
    settingsOpen ||
    importWizardOpen ||
    isAnyModalOpen() ||
    isInsideEscOwner(target) ||
    document.querySelector(`[${FLOATING_POPOVER_ATTR}]`) !== null
  )
}
