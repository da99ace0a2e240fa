/*
 * Shows the help tab with its three views, of which one is visible and the others are hidden but
 * mounted. The facts about the app are loaded here once and handed to the views that need them.
 * Which view is shown follows the user's choice in the header and requests left in the app store
 * by whatever opened the dialog.
 */
import { useEffect, useState } from 'react'
import type { AppAbout } from '../../../shared/channels/app'
import { useAppStore } from '../../shell'
import { cn, invoke, Kbd, SegmentedControl, useT } from '../../ui'
import type { TabProps } from '../tabs'
import { Hint, SettingsSection, TabHeader } from '../widgets'
import { AboutView } from './about-view'
import { ActionButton } from './action-button'
import { FeedbackSection } from './feedback/feedback-section'

type HelpView = 'help' | 'about' | 'feedback'

export function HelpTab({ leave }: TabProps) {
  const about = useAbout()
  const { view, setView } = useView()
  // All of them stay: a report goes on being sent while the user looks at another one.
  const place = (id: HelpView) => cn('-mt-2.5', id !== view && 'hidden')

  async function showOnboarding() {
    // The tab is asked first whether it may be left; if the answer is false, the welcome stage
    // isn't opened and nothing changes.
    if (await leave()) useAppStore.getState().setOnboardingStage('welcome', true)
  }

  return (
    // The release notes scroll for themselves, in the room that is left.
    <div className={cn('flex flex-col', view === 'about' && 'h-full')}>
      <HelpHeader view={view} onChange={setView} />
      <div className={place('help')}>
        <GettingStarted onShowOnboarding={() => void showOnboarding()} />
      </div>
      <div className={cn('flex min-h-0 flex-1 flex-col', place('about'))}>
        <AboutView about={about} />
      </div>
      <div className={place('feedback')}>{about && <FeedbackSection about={about} />}</div>
    </div>
  )
}

function useAbout(): AppAbout | null {
  // Null until the answer is there. The feedback form isn't mounted before that, so a request for
  // its focus simply waits in the store.
  const [about, setAbout] = useState<AppAbout | null>(null)
  useEffect(() => {
    void invoke('app:about').then(setAbout)
  }, [])
  return about
}

// What opens the dialog may ask for a view, also while the tab is shown already.
function useView() {
  // Used as the first state, so the asked view is there from the first render, and watched by the
  // effect for requests that come later. The value "help" counts as no request, which keeps it
  // from overriding what the user has chosen since.
  const asked = useAppStore(state => state.helpInitialView)
  const [view, setView] = useState<HelpView>(asked)
  // This switch is made while rendering, not in an effect: the form's own effect runs before those
  // of this tab, and a textarea that is still hidden can't take the focus. The check of the
  // current view keeps the render from repeating without end.
  const isReportAsked = useAppStore(state => state.feedbackFocusRequested)
  useEffect(() => {
    if (asked === 'help') return
    setView(asked)
    useAppStore.getState().clearHelpInitialView()
  }, [asked])
  // The form clears the request when it takes the focus.
  if (isReportAsked && view !== 'feedback') setView('feedback')
  return { view, setView }
}

function HelpHeader({ view, onChange }: { view: HelpView; onChange(view: HelpView): void }) {
  const t = useT()
  return (
    <TabHeader
      title={t('help.tabTitle')}
      hint={t('help.tabHint')}
      actions={
        <SegmentedControl
          ariaLabel={t('help.headerAria')}
          items={[
            { id: 'help', label: t('help.tabTitle') },
            { id: 'about', label: t('help.aboutTitle') },
            { id: 'feedback', label: t('help.feedbackTitle') },
          ]}
          value={view}
          onChange={onChange}
        />
      }
    />
  )
}

/**
 * The welcome goes through the prop because the tab must be left for it, while the cheat sheet is
 * opened straight from the store.
 */
function GettingStarted({ onShowOnboarding }: { onShowOnboarding(): void }) {
  const t = useT()
  return (
    <>
      <SettingsSection title={t('help.onboardingTitle')}>
        <Hint className="mb-2.5">{t('help.onboardingDesc')}</Hint>
        <ActionButton variant="primary" label="help.showOnboarding" onClick={onShowOnboarding} />
      </SettingsSection>
      <SettingsSection title={t('help.hotkeysTitle')}>
        <Hint className="mb-2.5">
          <Kbd>F1</Kbd> {t('help.hotkeysHint')}
        </Hint>
        <ActionButton
          label="help.openHotkeys"
          onClick={() => useAppStore.getState().setCheatSheetOpen(true)}
        />
      </SettingsSection>
    </>
  )
}
