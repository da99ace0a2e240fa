/*
 * Ties the board to the shell as a side effect of being imported: it hands over the saving of the
 * card order and registers the area. The screen itself is loaded when it is first drawn.
 */
import { LayoutGrid } from 'lucide-react'
import { lazy } from 'react'
import { connectWorkspacePorts, registerArea, useAppStore } from '../shell'
import { on } from '../ui'
import { useSidebarSurfaceMode } from '../workspace'
import { resumeCardOrder, saveCardOrder } from './card-order'
import { flushColumnWrites, showStoredColumns } from './column-set-writer'

connectWorkspacePorts({ saveCardOrder })

registerArea({
  id: 'board',
  view: lazy(async () => ({ default: (await import('./board-screen')).BoardScreen })),
  rail: {
    label: 'viewRail.board',
    tip: 'viewRail.boardTip',
    icon: LayoutGrid,
    useIsActive() {
      // Documents can lie over the board while the current view is still 'board'.
      const isCovered = useSidebarSurfaceMode() === 'documents'
      return useAppStore(state => state.currentView) === 'board' && !isCovered
    },
    open: () => useAppStore.getState().setCurrentView('board'),
  },
  listen() {
    const stops = [
      on('settings:columns-changed', () => void showStoredColumns()),
      on('items:changed', ({ projectId }) => projectId === undefined && resumeCardOrder()),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  },
  async beforeExit() {
    // The catch keeps a failed column write from rejecting the whole wait.
    await Promise.all([saveCardOrder(), flushColumnWrites().catch(() => {})])
  },
})
