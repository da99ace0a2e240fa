/*
 * Shows the dialog for the columns of a board, either for one project or for the whole space. Both
 * views use the same settings editor: a project's adds hints and a list of stored ids that can be
 * forgotten, and the space's adds a table of projects against columns. The views read the app
 * store themselves, so the dialog passes them little more than the project. Forgetting an id goes
 * through the remap confirmation before it is stored, and the checkboxes get their state from
 * selectionOf.
 */
import type { ReactNode } from 'react'
import { kanbanColumnLabel } from '../../../shared/board/column-labels'
import { inertSelectedColumnIds, resolveSelectedColumnIds } from '../../../shared/projects/spaces'
import type { Project } from '../../../shared/records'
import { Disclosure } from '../../item-panel'
import { useActiveSpace, useRemapConfirm } from '../../projects'
import { useAppStore } from '../../shell'
import { Button, CutText, ModalShell, useT } from '../../ui'
import { saveProjectColumns } from '../column-selection'
import { selectionOf } from './column-edits'
import { KanbanSettingsEditor, ProjectCheckbox } from './kanban-settings-editor'

interface BoardColumnsDialogProps {
  open: boolean
  // Absent: the board shows the whole space.
  project: Project | undefined
  onClose(): void
}

export function BoardColumnsDialog({ open, project, onClose }: BoardColumnsDialogProps) {
  const t = useT()
  // No scope and a name of mere blanks both come out as an empty string, which picks the title
  // that names no space, even when a project is given.
  const space = useAppStore(state => state.kanbanScope?.spaceName.trim() ?? '')
  const title = !space
    ? t('board.columnsDialogTitle')
    : project
      ? t('board.columnsDialogTitleProject', { space, project: project.name })
      : t('board.columnsDialogTitleSpace', { space })
  return (
    <ModalShell
      open={open}
      title={title}
      titleBar
      closeOnBackdrop
      className="w-[520px]"
      onClose={onClose}
    >
      <div className="flex flex-col gap-3 p-5">
        <Hint>{t('board.columnsSpaceScopeHint')}</Hint>
        {project ? <ProjectColumns project={project} space={space} /> : <SpaceColumns />}
      </div>
    </ModalShell>
  )
}

/**
 * Edits the selection of one project within the columns of its space.
 */
function ProjectColumns({ project, space }: { project: Project; space: string }) {
  const t = useT()
  const kanban = useAppStore(state => state.kanban)
  const stored = useAppStore(state => state.kanbanColumnsByProject[project.id])
  // selectionOf is a plain call, made in a loop further down as well, so it can't subscribe to the
  // store. The two values read above are what draws this again after a change.
  const selection = selectionOf(project.id)
  // Found by holding the project's stored ids against the space's columns. The rows below show the
  // bare id.
  const inert = inertSelectedColumnIds(kanban, stored)

  // Starts from what is stored, without falling back to all columns as toggleColumnSelected does,
  // since an id listed here comes from the stored ones. With a, b, x stored, forgetting x sends a,
  // b as the new list and a, b, x as what it began from.
  function forget(id: string) {
    const began = resolveSelectedColumnIds(stored)
    const columns = began.filter(each => each !== id)
    void useRemapConfirm
      .getState()
      .request({ kind: 'set-project-columns', projectId: project.id, columns, began }, () => {
        // Runs from the confirmation's callback, so nothing is stored by the press alone.
        void saveProjectColumns(project.id, columns, began)
      })
  }

  // An empty space name would leave a gap in the scope hint, so the dialog's general title stands
  // in for it.
  return (
    <>
      <KanbanSettingsEditor projectId={project.id} selection={selection} />
      {selection.isFailSafe && <Hint>{t('board.columnVisibilityFailSafe')}</Hint>}
      <Hint>
        {t('board.projectScopeHint', {
          project: project.name,
          space: space || t('board.columnsDialogTitle'),
        })}
      </Hint>
      {inert.length > 0 && (
        <Disclosure label={t('board.inertSelectionSection', { count: inert.length })}>
          {inert.map(id => (
            <div key={id} className="flex items-center justify-between text-chrome-xs">
              <span className="truncate">{id}</span>
              <Button size="xs" onClick={() => forget(id)}>
                {t('board.forgetInertSelection')}
              </Button>
            </div>
          ))}
        </Disclosure>
      )}
    </>
  )
}

/**
 * The editor gets null for both project and selection here, as no single project is being edited.
 * The table compares projects, so it is offered from two active ones on.
 */
function SpaceColumns() {
  const t = useT()
  const { activeProjects } = useActiveSpace()
  return (
    <>
      <KanbanSettingsEditor projectId={null} selection={null} />
      {activeProjects.length > 1 && (
        <Disclosure label={t('board.matrixSection')}>
          <BoardColumnsMatrix projects={activeProjects} />
        </Disclosure>
      )}
    </>
  )
}

/**
 * Has a row for each column of the space and a checkbox in it for each project, the same checkbox
 * component that the dialog's editor module provides.
 */
function BoardColumnsMatrix({ projects }: { projects: readonly Project[] }) {
  const t = useT()
  const { columns } = useAppStore(state => state.kanban)
  // The dialog is drawn anew with every change of the project's own columns.
  useAppStore(state => state.kanbanColumnsByProject)
  // Worked out once per project and shared by all cells below it: 3 projects and 4 columns take 3
  // selections for 12 boxes. The hint under the table reads them too, and one project in the
  // fail-safe state is enough to show it.
  const selections = projects.map(project => ({ project, selection: selectionOf(project.id) }))
  return (
    <div className="overflow-x-auto text-chrome-xs">
      <table>
        <thead>
          <tr>
            <td />
            {projects.map(project => (
              <th key={project.id} scope="col" className="max-w-24 px-2 py-1 font-text text-muted">
                <CutText className="block">{project.name}</CutText>
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {columns.map(column => (
            <tr key={column.id}>
              <th scope="row" className="py-1 pr-2 text-left font-text">
                {kanbanColumnLabel(column, t)}
              </th>
              {selections.map(({ project, selection }) => (
                <td key={project.id} className="px-2">
                  <div className="grid place-items-center">
                    <ProjectCheckbox
                      projectId={project.id}
                      projectName={project.name}
                      column={column}
                      selection={selection}
                    />
                  </div>
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      {selections.some(({ selection }) => selection.isFailSafe) && (
        <Hint>{t('board.matrixFailSafeHint')}</Hint>
      )}
    </div>
  )
}

function Hint({ children }: { children: ReactNode }) {
  return <p className="text-chrome-xs text-pretty text-subtle">{children}</p>
}
