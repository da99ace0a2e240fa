import { createOperations } from '../../items'
import { useProjectsStore } from '../../projects'
import { isStartupLandingClaimed, recordRendererEvent, useAppStore } from '../../shell'
import { invoke } from '../../ui'
import { useEditorStore } from '../editor-store'
import { useStartupLanding } from '../open/use-startup-landing'
import { discardFreshDraft } from '../save/fresh-drafts'
import { useSessionRestore } from '../session/session-restore'
import { tabOf } from '../state'

// Brings back the tabs of the last session, or lands on the page last worked on.
export function useWorkspaceStart(): void {
  const isReady = useIsWorkspaceReady()
  useSessionRestore({ ready: isReady, record: recordRendererEvent })
  useStartupLanding(landing)
}

const landing = {
  async createDraft(projectId: string) {
    const options = { yieldToExternalNav: true }
    const draft = await createOperations.createInProject('note', projectId, null, options)
    if (!draft || tabOf(useEditorStore.getState(), draft.id)) return
    // The draft gave way to something else: nobody will ever close it.
    if (isStartupLandingClaimed()) await discardFreshDraft(draft.id)
  },
  // The window shows itself soon in any case: a second call changes nothing.
  markUiReady: () => void invoke('app:ui-ready').catch(() => {}),
}

// Everything is read that restoring tabs and opening files depend on.
function useIsWorkspaceReady(): boolean {
  const isStoreOpen = useAppStore(state => state.storageOpen)
  const hasProjects = useProjectsStore(state => state.bootstrapped)
  const hasBoundary = useAppStore(state => state.activeSpaceProjectIds !== null)
  return isStoreOpen && hasProjects && hasBoundary
}
