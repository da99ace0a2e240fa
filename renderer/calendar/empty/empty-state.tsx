/*
 * Lays a card over an empty calendar that says so and offers a way on. The kind of info picks one
 * of three bodies: a jump to the nearest day with an event, a button for a new task with the
 * projects that have dates, or that button with a hint. The component looks nothing up itself; its
 * buttons act directly on the grid, the quick add and the app's scope.
 */
import { SCOPE_ALL } from '../../../shared/projects/scope'
import { formatDateTimePreview } from '../../../shared/schedule/schedule-labels'
import { useDragContext } from '../../dnd'
import { findProject, ProjectBullet } from '../../projects'
import { useAppStore } from '../../shell'
import { Button, useLocaleTag, useT } from '../../ui'
import { shownGrid } from '../grid/grid-api'
import { quickAddCommands } from '../quick-add/quick-add-commands'
import type { CalendarEmptyInfo } from './empty-lookup'

export function CalendarEmptyState({ info }: { info: CalendarEmptyInfo }) {
  const t = useT()
  const locale = useLocaleTag()
  // What is dragged here needs to see the days.
  const isDragging = useDragContext(({ state }) => state.phase === 'dragging')
  // Comes after the hooks, which have to run in the same order in every render.
  if (isDragging) return null
  // The layer covers the whole grid but lets the pointer through; only the buttons take it. The
  // days around and beneath the card can still be clicked.
  return (
    <div className="calendar-empty pointer-events-none absolute inset-0 z-20 grid place-items-center p-4">
      <div className="[&_button]:pointer-events-auto flex max-w-md flex-col items-center gap-3 rounded-lg border border-surface-border bg-surface px-8 py-6 text-center text-chrome-md">
        {info.kind === 'range' && (
          <>
            <p>{t('calendar.emptyRange')}</p>
            <Button
              variant="outline"
              size="sm"
              className="px-2.5"
              onClick={() => shownGrid()?.gotoDate(info.nearestDay)}
            >
              {t('calendar.emptyNearest', {
                date: formatDateTimePreview(info.nearestDay, true, locale),
              })}
            </Button>
          </>
        )}
        {info.kind === 'project' && (
          <>
            <p>{t('calendar.emptyProjectAhead')}</p>
            <AddTask />
            <Routes routes={info.routes} />
          </>
        )}
        {info.kind === 'space' && (
          <>
            <p>{t('calendar.emptySpaceAhead')}</p>
            <AddTask />
            <p className="text-chrome-xs text-subtle">{t('calendar.emptyHint')}</p>
          </>
        )}
      </div>
    </div>
  )
}

/**
 * Hands the button's box to the quick add, measured at the click, so it is right also after the
 * layout has changed.
 */
function AddTask() {
  const t = useT()
  return (
    <Button
      variant="primary"
      size="sm"
      className="px-2.5"
      onClick={event =>
        quickAddCommands.startFromButton(event.currentTarget.getBoundingClientRect())
      }
    >
      {t('calendar.emptyCreateTask')}
    </Button>
  )
}

/**
 * Leads to other projects by switching the active scope, in the order in which they are given. The
 * button for all projects is there even if none of them is found.
 */
function Routes({ routes }: { routes: readonly { id: string }[] }) {
  const t = useT()
  // Read without subscribing: only the setter is needed, so changes of the store don't render this
  // again.
  const { setActiveScope } = useAppStore.getState()
  return (
    <>
      <p className="text-chrome-xs text-subtle">{t('calendar.emptyWhere')}</p>
      <div className="flex flex-wrap justify-center gap-1.5">
        {routes.map(({ id }) => {
          // A project that isn't found gets no button, so there may be fewer than routes.
          const project = findProject(id)
          return (
            project && (
              <Button
                key={id}
                variant="outline"
                size="sm"
                className="px-2.5"
                onClick={() => setActiveScope({ kind: 'project', projectId: id })}
              >
                <ProjectBullet color={project.color} />
                <span className="max-w-40 truncate">{project.name}</span>
              </Button>
            )
          )
        })}
        <Button
          variant="outline"
          size="sm"
          className="px-2.5"
          onClick={() => setActiveScope(SCOPE_ALL)}
        >
          {t('calendar.emptyAllProjects')}
        </Button>
      </div>
    </>
  )
}
