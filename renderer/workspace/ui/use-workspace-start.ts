import { useShell } from '../../app'
import { createOperations } from '../../items'
import { recordRendererEvent } from '../../shell'
import { invoke } from '../../ui'
import { useStartupLanding } from '../open/use-startup-landing'
import { useSessionRestore } from '../session/session-restore'

// Brings back the tabs of the last session, or lands on the page last worked on.
export function useWorkspaceStart(): void {
  const { isReady } = useShell()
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
