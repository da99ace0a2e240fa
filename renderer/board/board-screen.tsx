/*
 * Puts the board's page together: header, cards as columns or as a list, the empty state over
 * them, and the toolbar, menu and questions that act on them. BoardScreen builds the view model
 * once and provides it, and what lies below reads it from there. The chosen view belongs to a
 * scope and is stored for it, whereas filters and selection last only until the page is left.
 */
import { Columns3, List, SquareKanban } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { hasSettingsTab, useAppStore } from '../shell'
import { Button, ICON_MD, SegmentedControl, useT } from '../ui'
import { BoardEmptyState } from './board-empty-state'
import { BoardFilterPopover } from './board-filter-popover'
import { askBoard, BoardQuestions } from './board-questions'
import { boardCommands } from './board-store'
import { type BoardView, loadBoardViewMode, saveBoardViewMode } from './board-ui-state'
import { saveCardOrder } from './card-order'
import { Board } from './columns/board-columns'
import { useCardDraftsOfGoneColumns } from './columns/card-drafts'
import { BoardColumnsDialog } from './columns-dialog/board-columns-dialog'
import { useCardSurface } from './drag/use-card-surface'
import { TaskList } from './list/task-list'
import { useBoardItemMenu } from './menu/item-menu'
import { KanbanSelectionToolbar } from './menu/selection-toolbar'
import { BoardProvider, useBoard, useBoardViewModel } from './use-board-view-model'
import { useCardFocus } from './use-card-focus'
import { useSelectionClearing } from './use-selection-clearing'
import './board.css'

export function BoardScreen() {
  const board = useBoardViewModel()
  // Runs on leaving only. The board store lives outside of the components, so without close its
  // filters and selection would still be there at the next visit.
  useEffect(
    () => () => {
      boardCommands.close()
      void saveCardOrder()
    },
    [],
  )
  return (
    <BoardProvider value={board}>
      <Screen />
    </BoardProvider>
  )
}

/**
 * Apart from BoardScreen because useBoard needs the provider above it.
 */
function Screen() {
  const { boardScopeKey } = useBoard()
  const [choice, setChoice] = useState<{ scope: string; view: BoardView } | null>(null)
  // A choice counts only for the scope it was made in. After 'list' was chosen in 'p1', moving to
  // 'p2' ignores it and reads what is stored for 'p2', with no effect needed to reset the state.
  const view = choice?.scope === boardScopeKey ? choice.view : loadBoardViewMode(boardScopeKey)
  const menu = useBoardItemMenu()
  useCardSurface(view)
  useSelectionClearing()
  useCardDraftsOfGoneColumns()
  // Wraps both views, so the ref and the context menu stay in place when the view changes.
  const cards = useRef<HTMLDivElement>(null)
  useCardFocus(cards)

  function show(next: BoardView) {
    // Choosing the present view again must not cost the user the selection.
    if (next === view) return
    // The state remembers one choice only. Once another scope has had one, this scope's view comes
    // from storage.
    saveBoardViewMode(boardScopeKey, next)
    // What was selected in one view doesn't carry over to the other.
    boardCommands.clearSelection()
    setChoice({ scope: boardScopeKey, view: next })
  }

  return (
    <div className="flex h-full flex-col bg-surface">
      <BoardHeader view={view} onView={show} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: cards have their menu by keyboard too */}
      <div
        ref={cards}
        className="relative flex min-h-0 flex-1 flex-col"
        onContextMenu={menu.onContextMenu}
      >
        {view === 'board' ? (
          <Board onArchive={items => askBoard('archive', items)} />
        ) : (
          <TaskList />
        )}
        <BoardEmptyState />
      </div>
      <KanbanSelectionToolbar />
      {menu.element}
      <BoardQuestions />
    </div>
  )
}

/**
 * Holds no view of its own: it shows the one it is given and reports a click through onView. Only
 * whether the columns dialog is open is kept here.
 */
function BoardHeader({ view, onView }: { view: BoardView; onView(view: BoardView): void }) {
  const t = useT()
  const { currentProjectId, projectById } = useBoard()
  const [isDialogOpen, setDialogOpen] = useState(false)
  return (
    <header className="flex min-h-bar-toolbar shrink-0 flex-wrap items-center gap-1 px-4 py-0.5 text-chrome-xs">
      <h1 className="mr-3 font-heading text-chrome-lg">{t('board.title')}</h1>
      <SegmentedControl
        ariaLabel={t('board.viewAria')}
        value={view}
        onChange={onView}
        items={[
          {
            id: 'board',
            label: t('board.viewBoard'),
            icon: <SquareKanban aria-hidden size={ICON_MD} />,
          },
          { id: 'list', label: t('board.viewList'), icon: <List aria-hidden size={ICON_MD} /> },
        ]}
      />
      <span aria-hidden className="mx-2 h-4 w-px bg-border-strong" />
      <BoardFilterPopover />
      <Button size="sm" onClick={() => setDialogOpen(true)}>
        <Columns3 aria-hidden size={ICON_MD} />
        {t('board.columnsButton')}
      </Button>
      <DemoDataNotice />
      <BoardColumnsDialog
        open={isDialogOpen}
        project={projectById.get(currentProjectId ?? '')}
        onClose={() => setDialogOpen(false)}
      />
    </header>
  )
}

// Demo data goes where all data is looked after.
function DemoDataNotice() {
  const t = useT()
  const { currentProjectId, projectById } = useBoard()
  // With all projects shown, the id is null and the empty key stands in for it, so no project is
  // found and the notice stays away.
  const isDemo = projectById.get(currentProjectId ?? '')?.origin === 'demo'
  // Without that settings tab the button would lead nowhere.
  if (!isDemo || !hasSettingsTab('data')) return null
  return (
    <p className="ml-auto flex items-center gap-1.5 text-subtle">
      {t('project.demoBadge')}
      <span aria-hidden>·</span>
      <button
        type="button"
        className="text-accent hover:underline"
        onClick={() => useAppStore.getState().openSettings('data')}
      >
        {t('settings.demoRemove')}
      </button>
    </p>
  )
}
