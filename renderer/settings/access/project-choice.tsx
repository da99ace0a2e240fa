/*
 * Provides the parts for choosing projects: a hook that holds the chosen space and derives the
 * visible projects, a row of chips for the spaces, and a list with checkboxes. The components keep
 * no choice of their own; they get the current values and report the new ones. The granted list
 * may hold more ids than the rows show, and the rows take care to keep those.
 */
import { useEffect, useMemo, useState } from 'react'
import {
  filterProjectsBySpace,
  listWorkspaceSpaces,
  type WorkspaceSpace,
} from '../../../shared/projects/spaces'
import type { Project, ProjectFolder } from '../../../shared/records'
import { localizedDefaultSpaceName, useProjectNames, useProjectsStore } from '../../projects'
import { useAppStore } from '../../shell'
import { Checkbox, invoke, useT } from '../../ui'
import { ToggleChip } from '../choices'

/**
 * Stands in for a space id when no filter applies. It shares the state and the chips' keys with
 * real ids, so it must not equal any of them.
 */
export const ALL_SPACES = '__all__'

// The projects to choose from, all or those of one space.
export function useProjectChoice() {
  const t = useT()
  const projects = useProjectsStore(state => state.projects)
  const defaultName = localizedDefaultSpaceName(
    useAppStore(state => state.defaultSpaceName),
    t,
  )
  const [folders, setFolders] = useState<readonly ProjectFolder[]>([])
  const [spaceId, setSpaceId] = useState(ALL_SPACES)
  // Folders are read once on mount. Until they arrive, or if the read fails, the list is empty and
  // the spaces are worked out from the projects alone.
  useEffect(() => {
    invoke('folders:list').then(
      list => setFolders(list ?? []),
      () => {},
    )
  }, [])
  const spaces = useMemo(
    () => listWorkspaceSpaces(folders, projects, defaultName),
    [folders, projects, defaultName],
  )
  const visible = useMemo(
    () => (spaceId === ALL_SPACES ? projects : filterProjectsBySpace(projects, folders, spaceId)),
    [folders, projects, spaceId],
  )
  // Both lists are handed out, so that a caller can tell having no projects at all from having
  // none in the chosen space.
  return { projects, visible, spaces, spaceId, setSpaceId }
}

interface SpaceChipsProps {
  allLabel: string
  spaces: readonly WorkspaceSpace[]
  spaceId: string
  onChoose(spaceId: string): void
}

export function SpaceChips({ allLabel, spaces, spaceId, onChoose }: SpaceChipsProps) {
  // The count leaves out the chip for all spaces. With one space both chips would lead to the same
  // choice, so none is drawn; two spaces give three chips.
  if (spaces.length < 2) return null
  return (
    <div className="flex flex-wrap gap-1">
      {[{ id: ALL_SPACES, name: allLabel }, ...spaces].map(({ id, name }) => (
        <ToggleChip key={id} isChosen={id === spaceId} onClick={() => onChoose(id)}>
          {name}
        </ToggleChip>
      ))}
    </div>
  )
}

interface ProjectRowsProps {
  projects: readonly Project[]
  granted: readonly string[]
  disabled?: boolean
  // The whole new list.
  onChange(granted: string[]): void
}

/**
 * Each tick builds the new list from the whole of granted, not from the rows. With a and x granted
 * and rows for a and b, ticking b reports a, x, b, and then unticking a reports x, b. So the
 * hidden x survives.
 */
export function ProjectRows({ projects, granted, disabled, onChange }: ProjectRowsProps) {
  const nameOf = useProjectNames()
  return (
    <ul className="max-h-60 overflow-y-auto">
      {projects.map(({ id, ...project }) => (
        <li key={id}>
          {/* biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is an input */}
          <label className="flex h-control items-center gap-2 text-chrome-sm">
            <Checkbox
              disabled={disabled}
              checked={granted.includes(id)}
              onChange={event =>
                onChange(
                  event.target.checked ? [...granted, id] : granted.filter(each => each !== id),
                )
              }
            />
            <span className="truncate">{nameOf(project)}</span>
          </label>
        </li>
      ))}
    </ul>
  )
}
