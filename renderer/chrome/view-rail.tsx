import { Calendar, FileText, LayoutGrid, type LucideIcon, Settings } from 'lucide-react'
import { areaOf, useAppStore } from '../shell'
import { cn, ICON_LG, Tip, useT } from '../ui'
import { captureLocation, useEditorStore, useSidebarSurfaceMode } from '../workspace'

export const VIEW_RAIL_WIDTH_PX = 44

// The window's left edge: one button for each of its surfaces, and the settings.
export function ViewRail() {
  const t = useT()
  const isDocuments = useSidebarSurfaceMode() === 'documents'
  const currentView = useAppStore(state => state.currentView)
  const { setCurrentView, setSettingsOpen } = useAppStore.getState()

  // A rail that leads nowhere would only take its room from the work.
  if (!(['editor', 'board', 'calendar', 'settings'] as const).some(areaOf)) return null
  return (
    <nav
      aria-label={t('viewRail.views')}
      className="flex shrink-0 flex-col items-center gap-1 py-2 shadow-[inset_-1px_0_var(--color-frame-border)]"
      style={{ width: VIEW_RAIL_WIDTH_PX }}
    >
      {areaOf('editor') && (
        <RailItem
          label={t('viewRail.documents')}
          tip={t('viewRail.documentsTip')}
          icon={FileText}
          active={isDocuments}
          onClick={showDocuments}
        />
      )}
      {areaOf('board') && (
        <RailItem
          label={t('viewRail.board')}
          tip={t('viewRail.boardTip')}
          icon={LayoutGrid}
          active={!isDocuments && currentView === 'board'}
          onClick={() => setCurrentView('board')}
        />
      )}
      {areaOf('calendar') && (
        <RailItem
          label={t('viewRail.calendar')}
          tip={t('viewRail.calendar')}
          icon={Calendar}
          active={!isDocuments && currentView === 'calendar'}
          onClick={() => setCurrentView('calendar')}
        />
      )}
      {areaOf('settings') && (
        <div className="mt-auto">
          <RailItem
            label={t('viewRail.settings')}
            tip={t('viewRail.settings')}
            icon={Settings}
            onClick={() => setSettingsOpen(true)}
          />
        </div>
      )}
    </nav>
  )
}

function showDocuments(): void {
  useEditorStore.getState().restoreEditor()
  captureLocation()
}

export interface RailItemProps {
  label: string
  tip: string
  icon: LucideIcon
  // Absent: the button opens something, it is no surface.
  active?: boolean
  onClick(): void
}

export function RailItem({ label, tip, icon: Icon, active, onClick }: RailItemProps) {
  return (
    <Tip side="right" content={tip}>
      <button
        type="button"
        aria-label={label}
        aria-pressed={active}
        className={cn(
          'flex h-control-lg min-w-control-lg items-center justify-center rounded-md',
          'transition-colors duration-(--motion-fast)',
          active
            ? 'bg-current-row text-accent shadow-current-row'
            : 'text-muted hover:bg-hover hover:text-fg',
        )}
        onClick={onClick}
      >
        <Icon aria-hidden size={ICON_LG} />
      </button>
    </Tip>
  )
}
