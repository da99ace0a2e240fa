/*
 * Shows the board's undated tasks as a row of chips under a head that folds it. `useTrayTasks`
 * picks the tasks and `CalendarBoardTray` draws them, or nothing when there are none. `TrayRow`
 * makes its chips draggable for FullCalendar, while each chip also begins the app's own drag on
 * pointer down. The two meet in the chip's attributes: the row reads title and colour from the
 * DOM, not from the task. One context menu serves the whole tray.
 */
import { Draggable } from '@fullcalendar/interaction'
import { ChevronDown, ChevronUp } from 'lucide-react'
import {
  type CSSProperties,
  type MouseEvent,
  useEffect,
  useMemo,
  useRef,
  useState,
  type WheelEvent,
} from 'react'
import { getPriorityLevel } from '../../../shared/board/priorities'
import type { Item } from '../../../shared/records'
import {
  filterUnscheduledBoardTasks,
  TRAY_DROP_DURATION_MINUTES,
} from '../../../shared/schedule/calendar-slots'
import { BoardQuestions, ItemMenu, runBoardItemAction, useCardFocus } from '../../board'
import {
  boardItemAttrs,
  buildItemActionMenu,
  type ItemActionFacts,
  resolveBoardItemIdAtTarget,
  useBoardItems,
} from '../../items'
import {
  activeProjects,
  projectDoneColumns,
  useActiveSpace,
  useProjectsStore,
} from '../../projects'
import { places, useAppStore } from '../../shell'
import {
  BOARD_COLUMN_RENDER_CAP,
  CutText,
  DynamicIcon,
  ICON_SM,
  ShowMoreRow,
  useListRenderCap,
  useT,
  useToastInsetRef,
} from '../../ui'
import type { CalendarScope } from '../calendar-scope'
import { beginTreeDrag } from '../drag/tree-drag'
import { TrayDropLayer } from './tray-drop'

// The tasks of the board that have no date yet, to be dragged onto the grid.

export function useTrayTasks({
  currentProjectId,
  spaceProjectIds,
}: CalendarScope): readonly Item[] {
  const items = useBoardItems(useActiveSpace().projects)
  const kanban = useAppStore(state => state.kanban)
  const kanbanColumnsByProject = useAppStore(state => state.kanbanColumnsByProject)
  return useMemo(() => {
    // Which column means done depends on the project, so the test below looks it up for each item.
    const doneColumn = projectDoneColumns({ kanban, kanbanColumnsByProject })
    // The scope may cover fewer projects than the active space whose items were fetched, hence the
    // second filter by project.
    const inSpace = new Set(spaceProjectIds)
    return filterUnscheduledBoardTasks(items, currentProjectId, item => {
      return item.status === doneColumn(item.project_id)
    }).filter(item => inSpace.has(item.project_id))
  }, [items, kanban, kanbanColumnsByProject, currentProjectId, spaceProjectIds])
}

interface CalendarBoardTrayProps {
  tasks: readonly Item[]
  scope: CalendarScope
}

export function CalendarBoardTray({ tasks, scope }: CalendarBoardTrayProps) {
  const t = useT()
  const toastInset = useToastInsetRef()
  // Passed as a function, so the stored state is read at the first render and not at each one.
  const [isCollapsed, setCollapsed] = useState(() => readCollapsed())
  const menu = useTaskMenu(tasks)
  // Has to stay below the hooks, which React needs in the same order at every render. It removes
  // the drop layer along with the tray.
  if (tasks.length === 0) return null

  function toggle() {
    saveCollapsed(!isCollapsed)
    setCollapsed(!isCollapsed)
  }

  // Points the way the row will go: up when a click opens it, down when a click folds it.
  const Chevron = isCollapsed ? ChevronUp : ChevronDown
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the tasks' menu opens by its key too
    <div
      ref={toastInset}
      className="calendar-tray relative px-4 pb-3"
      onContextMenu={menu.onContextMenu}
    >
      <section className="tray" aria-label={t('calendar.trayTitle')}>
        <button type="button" className="tray-head" aria-expanded={!isCollapsed} onClick={toggle}>
          <b>{t('calendar.trayTitle')}</b>
          <span className="tray-count">{tasks.length}</span>
          <span className="ml-auto truncate">{!isCollapsed && t('calendar.trayHint')}</span>
          <Chevron aria-hidden size={ICON_SM} />
        </button>
        {!isCollapsed && <TrayRow tasks={tasks} scope={scope} />}
      </section>
      <TrayDropLayer />
      {menu.element}
      <BoardQuestions />
    </div>
  )
}

function TrayRow({ tasks, scope }: CalendarBoardTrayProps) {
  // Names the list for the render cap. A different scope or set of projects gives a different
  // text, even if the tasks happen to be the same.
  const identity = `${scope.key}:${scope.spaceProjectIds.join()}`
  const { visible, hiddenCount, nextChunk, showMore } = useListRenderCap(
    tasks,
    BOARD_COLUMN_RENDER_CAP,
    identity,
  )
  // The grid takes what is dragged from here.
  const row = useRef<HTMLDivElement>(null)
  // Bound once to the row, not to each chip. FullCalendar looks for `itemSelector` when a drag
  // starts, so chips that come with "show more" need no setup. Folding the tray unmounts the row,
  // and the cleanup then takes the listeners away.
  useEffect(() => {
    const source = new Draggable(row.current!, {
      itemSelector: '[data-zelkora-item-id]',
      // `duration` gives the preview on the grid its length. With `create: false` FullCalendar
      // reports the drop but adds no event of its own, which would otherwise stand beside the one
      // from the store.
      eventData: chip => ({
        title: chip.getAttribute('data-title'),
        duration: { minutes: TRAY_DROP_DURATION_MINUTES },
        create: false,
        // For its picture on the grid. The event itself comes with the answer of the store.
        extendedProps: { source: { project_color: chip.style.getPropertyValue('--own') } },
      }),
    })
    return () => source.destroy()
  }, [])
  useCardFocus(row)
  return (
    <div ref={row} className="tray-row" onWheel={scrollAlong}>
      {visible.map(task => (
        <TrayChip key={task.id} task={task} />
      ))}
      {hiddenCount > 0 && <ShowMoreRow className="shrink-0" count={nextChunk} onClick={showMore} />}
    </div>
  )
}

// A wheel turns up and down. Sideways the browser scrolls by itself.
function scrollAlong({ currentTarget, ctrlKey, deltaX, deltaY, shiftKey }: WheelEvent) {
  // With Ctrl a wheel zooms, and a sideways delta already scrolls the row, so both are left alone.
  // Otherwise a `deltaY` of 100 moves the row 100 pixels to the right.
  if (!ctrlKey && !shiftKey && deltaX === 0) currentTarget.scrollLeft += deltaY
}

/**
 * `data-zelkora-item-id`, `data-title` and `--own` are what `TrayRow` reads when a drag starts.
 * Renaming one here breaks the drag or its preview there.
 */
function TrayChip({ task }: { task: Item }) {
  const { id, title, priority, project_id, recurrence } = task
  // Selects just the colour, so a change to anything else in the projects doesn't draw the chip
  // again.
  const color = useProjectsStore(
    state => state.projects.find(project => project.id === project_id)?.color,
  )
  const priorities = useAppStore(state => state.priorities)
  const level = getPriorityLevel(priorities, priority)
  return (
    <button
      type="button"
      {...boardItemAttrs(id)}
      data-zelkora-item-id={id}
      data-title={title}
      className="tray-chip"
      style={{ '--own': color ?? 'var(--color-subtle)' } as CSSProperties}
      onClick={() => useAppStore.getState().openItem(id)}
      onPointerDown={event => {
        // Other buttons start no drag; the right one is for the menu.
        if (event.button !== 0) return
        const recurring = Boolean(recurrence)
        // `onBoard` needs no check, as the tray holds nothing but tasks of the board.
        beginTreeDrag({ itemId: id, onBoard: true, recurring }, { endsByItself: true })
      }}
    >
      {level?.emphasis && level.icon && (
        <DynamicIcon aria-hidden name={level.icon} size={12} color={level.color} />
      )}
      <CutText className="truncate">{title}</CutText>
    </button>
  )
}

function useTaskMenu(tasks: readonly Item[]) {
  const t = useT()
  // Keeps the id and not the task, so the rows are built from the task as it is now.
  const [menu, setMenu] = useState<{ anchor: { x: number; y: number }; id: string } | null>(null)
  // The menu closes with its task: that may get a date elsewhere.
  const task = tasks.find(each => each.id === menu?.id)

  function onContextMenu(event: MouseEvent) {
    const id = resolveBoardItemIdAtTarget(event.target)
    // A right click beside the chips is left to whatever else handles it.
    if (!id) return
    event.preventDefault()
    setMenu({ anchor: { x: event.clientX, y: event.clientY }, id })
  }

  const element = menu && task && (
    <ItemMenu
      anchor={menu.anchor}
      rows={buildItemActionMenu('boardMenu', factsOf(task), t)}
      onAction={id => {
        // The board would follow into the task's project.
        if (id === 'open') useAppStore.getState().openItem(task.id)
        else void runBoardItemAction(id, [task], { clearsSelection: false })
      }}
      onClose={() => setMenu(null)}
    />
  )
  return { onContextMenu, element }
}

/**
 * Much of this is fixed by what the tray shows: its tasks are on the board, undated and not done.
 * What can differ between them is the recurrence and the lock.
 */
function factsOf(task: Item): ItemActionFacts {
  return {
    selectionCount: 1,
    onBoard: true,
    done: false,
    recurring: Boolean(task.recurrence),
    hasSchedule: false,
    canOpenFullscreen: false,
    canDuplicate: !task.locked,
    canMoveToTree: activeProjects(useProjectsStore.getState().projects).length > 0,
    canMoveToBoard: false,
    canArchive: true,
    moveToBoardClearsDate: false,
  }
}

const TRAY_COLLAPSED_KEY = 'qz.calendar.trayCollapsed'

function readCollapsed(): boolean {
  // Anything but '1' counts as open, so the tray starts open when nothing has been stored.
  return places.getItem(TRAY_COLLAPSED_KEY) === '1'
}

function saveCollapsed(isCollapsed: boolean): void {
  places.setItem(TRAY_COLLAPSED_KEY, isCollapsed ? '1' : '0')
}
