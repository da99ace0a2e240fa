/*
 * Shows one row per space with its number of board columns and, if there are some, the number of
 * active projects with a column selection of their own. The button of a row leaves the settings,
 * selects that space and switches to the board. The counts are worked out on each render from the
 * project and app stores, and nothing is edited here.
 */
import {
  filterProjectsBySpace,
  resolveKanbanForSpace,
  resolveSelectedColumnIds,
} from '../../../shared/projects/spaces'
import { activeProjects, selectSpace, useActiveSpace, useProjectsStore } from '../../projects'
import { useAppStore } from '../../shell'
import { Button, CutText, useT } from '../../ui'
import type { TabProps } from '../tabs'
import { SettingsSection } from '../widgets'

// Leads to the boards of the spaces: their columns are changed there.
export function SpacesOverview({ leave }: Pick<TabProps, 'leave'>) {
  const t = useT()
  const { spaces, workspaceFolders } = useActiveSpace()
  const projects = useProjectsStore(state => state.projects)
  const kanbanBySpace = useAppStore(state => state.kanbanBySpace)
  const columnsByProject = useAppStore(state => state.kanbanColumnsByProject)
  // A single space needs no overview. The return stands below the hooks because React requires the
  // same hooks in the same order on each render.
  if (spaces.length < 2) return null

  async function openBoard(spaceId: string) {
    // The order matters: if leaving is refused, the space isn't touched, and if the space can't be
    // selected, the view stays as it is. Each step is awaited before the next begins.
    if (!(await leave()) || !(await selectSpace(spaceId))) return
    useAppStore.getState().setCurrentView('board')
  }

  return (
    <SettingsSection title={t('settings.kanbanSpacesSection')}>
      {spaces.map(({ id, name }) => {
        const { columns } = resolveKanbanForSpace({ kanbanBySpace }, id, workspaceFolders)
        // Keeps the active projects of this space whose resolved selection isn't empty. With
        // selections of 2, 0 and 1 columns the count is 2; with none left, that part of the text
        // is omitted.
        const curated = activeProjects(
          filterProjectsBySpace(projects, workspaceFolders, id),
        ).filter(project => resolveSelectedColumnIds(columnsByProject[project.id]).length > 0)
        return (
          <div key={id} className="setting-row py-1.5">
            <CutText className="flex-1">{name}</CutText>
            <span className="shrink-0 text-chrome-xs text-subtle tabular-nums">
              {t('settings.kanbanSpaceColumnsCount', { count: columns.length })}
              {curated.length > 0 &&
                ` · ${t('settings.kanbanSpaceCuratedCount', { count: curated.length })}`}
            </span>
            <Button
              variant="outline"
              size="sm"
              className="px-2.5 text-chrome-xs"
              aria-label={t('settings.kanbanSpaceOpenBoardAria', { space: name })}
              onClick={() => void openBoard(id)}
            >
              {t('settings.kanbanSpaceOpenBoard')}
            </Button>
          </div>
        )
      })}
    </SettingsSection>
  )
}
