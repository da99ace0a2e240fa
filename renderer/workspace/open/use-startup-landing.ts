import { useEffect, useState, useSyncExternalStore } from 'react'
import { isPage } from '../../../shared/records'
import { itemById, requestEditorFocus, useItemsStore } from '../../items'
import {
  pickLastItem,
  pickStartupProject,
  resolveStartupDraftAction,
  useLastUsedStore,
  useProjectsStore,
} from '../../projects'
import {
  isAfterExchange,
  isSessionRestorePending,
  isStartupLandingClaimed,
  subscribeSessionRestore,
  useAppStore,
} from '../../shell'
import { invoke, pageBridge } from '../../ui'
import { useEditorStore } from '../editor-store'

export interface StartupLandingWork {
  // Makes a blank page in the project and opens it, unless a navigation from outside has
  // claimed the start meanwhile.
  createDraft(projectId: string): void
  markUiReady(): void
}

// What the window shows first, when no tabs come back and nobody has asked for anything:
// the page last worked on, or a new one. To be called after `useSessionRestore`.
export function useStartupLanding({ createDraft, markUiReady }: StartupLandingWork): void {
  const [isProjectPicked, setProjectPicked] = useState(false)
  const [startupProjectId, setStartupProjectId] = useState<string | null>(null)
  const [wasOnboarded, setOnboarded] = useState(false)
  const [isLanded, setLanded] = useState(false)
  const [isDraftDecided, setDraftDecided] = useState(false)

  const projects = useProjectsStore(state => state.projects)
  // The project used last can lie in a space that was left since.
  const spaceIds = useAppStore(state => state.activeSpaceProjectIds)
  useEffect(() => {
    const active = projects.filter(({ status }) => status === 'active')
    if (isProjectPicked || !spaceIds || active.length === 0) return
    const activeIds = active.map(({ id }) => id).filter(id => spaceIds.has(id))
    setProjectPicked(true)
    const { currentProjectId, setCurrentProjectId } = useAppStore.getState()
    const { lastUsedProjectId } = useLastUsedStore.getState()
    // Where another store has just come, the user looks around first.
    const isElsewhere = currentProjectId !== null || isAfterExchange
    const picked = isElsewhere ? null : pickStartupProject(activeIds, lastUsedProjectId)
    if (picked) {
      setStartupProjectId(picked)
      setCurrentProjectId(picked)
    }
    readLayoutSettings().then(
      isComplete => isComplete && setOnboarded(true),
      error => console.error('Startup settings hydration failed', error),
    )
  }, [projects, spaceIds, isProjectPicked])

  // Leaving the welcome counts as having finished it.
  const stage = useAppStore(state => state.onboardingStage)
  const [isWelcomeSeen, setWelcomeSeen] = useState(false)
  useEffect(() => {
    if (stage === 'welcome') setWelcomeSeen(true)
  }, [stage])
  // The next letter is for the page: a state of its own would come too late.
  const isOnboarded = wasOnboarded || (isWelcomeSeen && stage !== 'welcome')

  const isRestoring = useSyncExternalStore(subscribeSessionRestore, isSessionRestorePending)
  const currentProjectId = useAppStore(state => state.currentProjectId)
  const isAtStart = startupProjectId !== null && currentProjectId === startupProjectId
  const canLand = isAtStart && !isRestoring

  // Null: they don't matter, or not any more.
  const items = useItemsStore(state => (canLand && !isLanded ? state.items : null))
  useEffect(() => {
    if (!items || !startupProjectId) return
    if (useEditorStore.getState().tabs.length > 0 || isStartupLandingClaimed()) {
      setLanded(true)
      return
    }
    const lastItemId = pickLastItem(useLastUsedStore.getState(), startupProjectId)
    const item = itemById(items, lastItemId)
    const isHere = item?.project_id === startupProjectId
    const isGone = lastItemId !== null && !isHere && useItemsStore.getState().loadedOnce
    // No page comes by itself, and the next one that the user begins isn't what he was typing for.
    if (isGone || item?.locked) pageBridge()?.takeFirstLetters()
    if (!isHere) return
    setLanded(true)
    if (item.locked) {
      // No editor will come to the front.
      markUiReady()
      return
    }
    if (isPage(item)) requestEditorFocus(item.id)
    // An open draws its tab at once, which React can't do while it runs effects.
    queueMicrotask(() => useAppStore.getState().openItem(item.id, { yieldToExternalNav: true }))
  }, [startupProjectId, items, markUiReady])

  const isImporting = useAppStore(state => state.importWizardOpen)
  useEffect(() => {
    if (isDraftDecided || !canLand || isImporting) return
    const action = resolveStartupDraftAction({
      externalNavClaimed: isStartupLandingClaimed(),
      onboardingDone: isOnboarded,
      editorHasTabs: useEditorStore.getState().tabs.length > 0,
      lastItemId: pickLastItem(useLastUsedStore.getState(), startupProjectId),
    })
    if (action === 'wait') return
    setDraftDecided(true)
    if (action === 'create') queueMicrotask(() => createDraft(startupProjectId))
  }, [isDraftDecided, canLand, isImporting, isOnboarded, startupProjectId, createDraft])
}

// Answers whether the onboarding is done.
async function readLayoutSettings(): Promise<boolean> {
  const settings = await invoke('settings:get')
  const { setSplitLayout, splitOrientation, splitRatio } = useEditorStore.getState()
  setSplitLayout(settings.splitRatio ?? splitRatio, settings.splitOrientation ?? splitOrientation)
  return settings.onboardingComplete === true
}
