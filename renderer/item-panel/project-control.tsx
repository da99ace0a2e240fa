/*
 * Shows the project an item belongs to on a chip and lists the given projects in a popover to pick
 * another. The choice goes to the parent as an id, and nothing is kept here. Names come from a
 * shared hook, so the chip and the list tell projects of the same name apart in the same way.
 */
import { normalizeProjectColor } from '../../shared/projects/colors'
import type { Project } from '../../shared/records'
import { ProjectBullet, useProjectNames } from '../projects'
import { cn, MENU_ITEM_CLASS, MENU_SELECTED_CLASS, Popover, useT } from '../ui'
import { PropertyChip, PropertyChipTrigger } from './controls/property-chip'

interface ProjectControlProps {
  value: string
  projects: readonly Project[]
  onChange(projectId: string): void
}

export function ProjectControl({ value, projects, onChange }: ProjectControlProps) {
  const t = useT()
  const nameOf = useProjectNames()
  // Undefined when the id is not among the given projects. The chip then looks empty and carries
  // the general caption, without bullet or tint.
  const current = projects.find(project => project.id === value)
  // The chip's tint and both bullets take their colour from here, so they agree.
  const colorOf = (project: Project) => normalizeProjectColor(project.color)
  return (
    <Popover
      label={t('projectControl.label')}
      contentClassName="max-h-60"
      trigger={
        <PropertyChipTrigger property={current && t('projectControl.label')}>
          <PropertyChip empty={!current} tintColor={current && colorOf(current)}>
            {current && <ProjectBullet color={colorOf(current)} />}
            <span className="truncate">
              {current ? nameOf(current) : t('projectControl.label')}
            </span>
          </PropertyChip>
        </PropertyChipTrigger>
      }
    >
      {projects.map(project => (
        <button
          key={project.id}
          type="button"
          className={cn(MENU_ITEM_CLASS, project.id === value && MENU_SELECTED_CLASS)}
          onClick={() => onChange(project.id)}
        >
          <ProjectBullet color={colorOf(project)} />
          <span className="truncate">{nameOf(project)}</span>
        </button>
      ))}
    </Popover>
  )
}
