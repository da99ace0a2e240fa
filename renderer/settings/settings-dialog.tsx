import { Check, SlidersHorizontal } from 'lucide-react'
import { type RefObject, useDeferredValue, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useAppStore } from '../shell'
import { cn, ICON_MD, ICON_SM, ModalShell, scrollToAnchorTarget, useT, useToastStore } from '../ui'
import { holdKeysOfDialog } from '../workspace'
import { forgetConnectionCheck } from './connection/connection-check'
import { applyTypedEndpoints, forgetTypedEndpoints } from './connection/endpoint-apply'
import {
  changeSettings,
  draftOf,
  nameEmptyPriorities,
  readSettings,
  type SettingsSaveStatus,
  saveNow,
  useDraft,
} from './draft'
import {
  readLastSettingsTab,
  resolveSettingsTab,
  shownTabs,
  writeLastSettingsTab,
} from './opened-tab'
import { isCalendarRangeValid } from './stored-fields'
import { SettingsTabBar } from './tab-bar'
import type { SettingsTab } from './tab-table'
import { TAB_VIEWS } from './tabs'
import { ANCHOR_ATTR } from './widgets'
import './settings.css'

// Lives as long as the dialog is open. It has the keyboard at once and shows when its first tab has
// loaded: what is typed in between is for its search, not for the page behind.
export function SettingsDialog() {
  const t = useT()
  const state = useDraft()
  const settings = draftOf(state)
  const { chosen, select } = useChosenTab()
  // Nothing, or the tab before, stays until this one has loaded.
  const shown = useDeferredValue(chosen)
  // False at first, also when all is known: a tab that must load would hold up the whole dialog.
  const isReady = useDeferredValue(settings !== null, false)
  const page = useRef<HTMLDivElement>(null)
  const hasStayed = useRef(false)

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each opening
  useEffect(() => {
    useDraft.setState({ status: null })
    forgetConnectionCheck()
    forgetTypedEndpoints()
    readSettings().catch(error => {
      console.error('settings:get failed:', error)
      if (useDraft.getState().stored) return
      // A dialog that can't be seen would only hold the keys.
      useToastStore.getState().push(t('settings.loadFailed'), 'error')
      useAppStore.getState().setSettingsOpen(false)
    })
  }, [])

  // False: it stays open, and the user is told why.
  async function leave(): Promise<boolean> {
    const { calendar } = useDraft.getState().changed
    if (calendar && !isCalendarRangeValid(calendar)) {
      useToastStore.getState().push(t('settings.workDayEndError'), 'warn')
      select('calendar')
      return false
    }
    if (!(await applyTypedEndpoints())) {
      select('connection')
      return false
    }
    nameEmptyPriorities()
    const writeHeldKeys = holdKeysOfDialog()
    try {
      await saveNow()
    } catch {
      // Who was told once may go: what isn't stored is kept and tried again at the exit.
      if (!hasStayed.current) {
        hasStayed.current = true
        writeHeldKeys()
        return false
      }
    }
    // The dialog's end gives the focus back. After a second Escape it is gone, and may be open anew.
    if (page.current) flushSync(() => useAppStore.getState().setSettingsOpen(false))
    writeHeldKeys()
    return true
  }

  const View = TAB_VIEWS[shown.tab]
  return (
    <ModalShell
      open
      onClose={() => void leave()}
      closeOnBackdrop
      title={t('settings.title')}
      titleBar
      titleIcon={<SlidersHorizontal aria-hidden size={ICON_MD} className="text-subtle" />}
      headerActions={<SaveStatusBadge status={state.status} />}
      // What a tab asks lies above it.
      backdropClassName={cn('z-190', !isReady && 'animate-none opacity-0')}
      className="flex h-[min(85vh,720px)] max-w-[56rem] flex-col overflow-hidden"
    >
      <div className="flex min-h-0 flex-1">
        <SettingsTabBar tabs={shownTabs()} active={chosen.tab} onChange={select} />
        <div
          ref={page}
          // The bar that scrolls it has its place beforehand, so that all tabs are equally wide. A
          // tab with a list of its own has it there.
          className={cn(
            'min-w-0 flex-1 overflow-y-auto overflow-x-hidden px-6 py-5',
            shown.tab !== 'trash' && 'pr-3.5 [scrollbar-gutter:stable]',
          )}
        >
          {isReady && settings && View && (
            <>
              <View settings={settings} change={changeSettings} leave={leave} />
              <Reveal page={page} choice={shown} />
            </>
          )}
        </div>
      </div>
    </ModalShell>
  )
}

interface Choice {
  tab: SettingsTab
  // What to show of it. Absent: its beginning.
  anchorId?: string
}

function useChosenTab() {
  const asked = useAppStore(state => state.settingsInitialTab)
  const [answered, setAnswered] = useState(asked)
  const [chosen, setChosen] = useState<Choice>(() => ({
    tab: resolveSettingsTab(asked ?? readLastSettingsTab()),
  }))
  // Something asks for another tab while the dialog is open.
  if (asked !== answered) {
    setAnswered(asked)
    if (asked !== null) setChosen({ tab: resolveSettingsTab(asked) })
  }
  useEffect(() => writeLastSettingsTab(chosen.tab), [chosen.tab])

  function select(tab: SettingsTab, anchorId?: string) {
    // The same wish can come again.
    useAppStore.setState({ settingsInitialTab: null, feedbackFocusRequested: false })
    setChosen({ tab, anchorId })
  }
  return { chosen, select }
}

const ANCHOR_MARGIN_PX = 12

interface RevealProps {
  page: RefObject<HTMLElement | null>
  // The same one chosen again is a new choice.
  choice: Choice
}

// Mounts with the tab: by its effect the control is there.
function Reveal({ page, choice }: RevealProps) {
  useEffect(() => {
    const scroller = page.current
    if (!scroller) return
    if (!choice.anchorId) {
      scroller.scrollTop = 0
      return
    }
    const anchor = `[${ANCHOR_ATTR}="${choice.anchorId}"]`
    const target = scroller.querySelector<HTMLElement>(anchor)
    if (!target) return
    const distance = target.getBoundingClientRect().top - scroller.getBoundingClientRect().top
    scrollToAnchorTarget(scroller, scroller.scrollTop + distance - ANCHOR_MARGIN_PX, target)
  }, [page, choice])
  return null
}

function SaveStatusBadge({ status }: { status: SettingsSaveStatus | null }) {
  const t = useT()
  return (
    <span
      role="status"
      className={cn(
        'flex items-center gap-1 text-chrome-xs text-subtle',
        status === 'invalid' && 'text-warning',
        status === 'error' && 'text-danger',
      )}
    >
      {status === 'saved' && (
        <>
          <Check aria-hidden size={ICON_SM} />
          {t('settings.saved')}
        </>
      )}
      {status === 'invalid' && t('settings.notSaved')}
      {status === 'error' && t('settings.saveError')}
    </span>
  )
}
