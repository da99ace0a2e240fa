import { Check, SlidersHorizontal } from 'lucide-react'
import { Suspense, useEffect, useRef, useState } from 'react'
import { useAppStore } from '../shell'
import { cn, ICON_MD, ICON_SM, ModalShell, scrollToAnchorTarget, useT, useToastStore } from '../ui'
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

// Lives as long as the dialog is open.
export function SettingsDialog() {
  const t = useT()
  const state = useDraft()
  const settings = draftOf(state)
  const { tab, reveal, select } = useShownTab()
  const page = useRef<HTMLDivElement>(null)
  const hasStayed = useRef(false)

  useEffect(() => {
    useDraft.setState({ status: null })
    readSettings().catch(error => {
      console.error('settings:get failed:', error)
      if (useDraft.getState().stored) return
      // Nothing to show: better no dialog than one that can't be seen and holds the keys.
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
    nameEmptyPriorities()
    try {
      await saveNow()
    } catch {
      // Who was told once may go: what isn't stored is kept and tried again at the exit.
      if (!hasStayed.current) {
        hasStayed.current = true
        return false
      }
    }
    useAppStore.getState().setSettingsOpen(false)
    return true
  }

  const View = TAB_VIEWS[tab]
  return (
    <ModalShell
      open={settings !== null}
      onClose={() => void leave()}
      closeOnBackdrop
      title={t('settings.title')}
      titleBar
      titleIcon={<SlidersHorizontal aria-hidden size={ICON_MD} className="text-subtle" />}
      headerActions={<SaveStatusBadge status={state.status} />}
      // What a tab asks lies above it.
      backdropClassName="z-190"
      className="flex h-[min(85vh,720px)] max-w-[56rem] flex-col overflow-hidden"
    >
      <div className="flex min-h-0 flex-1">
        <SettingsTabBar tabs={shownTabs()} active={tab} onChange={select} />
        <div
          key={tab}
          ref={page}
          className="min-w-0 flex-1 overflow-y-auto overflow-x-hidden px-6 py-5"
        >
          {settings && View && (
            <Suspense>
              <View settings={settings} change={changeSettings} leave={leave} />
              <Reveal page={page} {...reveal} />
            </Suspense>
          )}
        </div>
      </div>
    </ModalShell>
  )
}

interface RevealRequest {
  anchorId: string | null
  // The same control may be asked for again.
  nonce: number
}

function useShownTab() {
  const asked = useAppStore(state => state.settingsInitialTab)
  const [shown, setShown] = useState(() => ({
    asked,
    tab: resolveSettingsTab(asked ?? readLastSettingsTab()),
  }))
  const [reveal, setReveal] = useState<RevealRequest>({ anchorId: null, nonce: 0 })
  // Something asked for another tab while the dialog is open.
  if (asked !== shown.asked) {
    setShown({ asked, tab: asked === null ? shown.tab : resolveSettingsTab(asked) })
  }
  useEffect(() => writeLastSettingsTab(shown.tab), [shown.tab])

  function select(tab: SettingsTab, anchorId: string | null = null) {
    setShown({ asked, tab })
    setReveal(({ nonce }) => ({ anchorId, nonce: nonce + 1 }))
  }
  return { tab: shown.tab, reveal, select }
}

const ANCHOR_MARGIN_PX = 12

// Mounts with the tab: by its effect the control can be found.
function Reveal({
  page,
  anchorId,
  nonce,
}: RevealRequest & { page: React.RefObject<HTMLElement | null> }) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request reveals anew
  useEffect(() => {
    const scroller = page.current
    const target =
      anchorId && scroller?.querySelector<HTMLElement>(`[${ANCHOR_ATTR}="${anchorId}"]`)
    if (!scroller || !target) return
    const distance = target.getBoundingClientRect().top - scroller.getBoundingClientRect().top
    scrollToAnchorTarget(scroller, scroller.scrollTop + distance - ANCHOR_MARGIN_PX, target)
  }, [page, anchorId, nonce])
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
