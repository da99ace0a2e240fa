import { LayoutGrid } from 'lucide-react'
import { lazy } from 'react'
import { connectWorkspacePorts, registerArea, useAppStore } from '../shell'
import { on } from '../ui'
import { useSidebarSurfaceMode } from '../workspace'
import { saveCardOrder } from './card-order'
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
      const isCovered = useSidebarSurfaceMode() === 'documents'
      return useAppStore(state => state.currentView) === 'board' && !isCovered
    },
    open: () => useAppStore.getState().setCurrentView('board'),
  },
  listen: () => on('settings:columns-changed', () => void showStoredColumns()),
  async beforeExit() {
    await Promise.all([saveCardOrder(), flushColumnWrites().catch(() => {})])
  },
})
