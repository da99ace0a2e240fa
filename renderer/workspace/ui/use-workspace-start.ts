import { createOperations } from '../../items'
import { useProjectsStore } from '../../projects'
import { recordRendererEvent, useAppStore } from '../../shell'
import { invoke } from '../../ui'
import { useStartupLanding } from '../open/use-startup-landing'
import { useSessionRestore } from '../session/session-restore'

// Brings back the tabs of the last session, or lands on the page last worked on.
export function useWorkspaceStart(): void {
  const isReady = useIsWorkspaceReady()
  useSessionRestore({ ready: isReady, record: recordRendererEvent })
  useStartupLanding(landing)
}

const landing = {
  createDraft(projectId: string) {
    void createOperations.createInProject('note', projectId, null, { yieldToExternalNav: true })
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
