/*
 * Lays out the editable properties of one item as labelled rows, ending with the checklist when
 * the item is on the board. The values come from the item, and a control's change goes to the
 * parent as a patch, so no draft is held here. Removing a checklist entry goes another way: it is
 * done by the item's id, past the parent's save.
 */
import type { ReactNode } from 'react'
import type { KanbanSettings } from '../../shared/board/columns'
import type { PrioritySettings } from '../../shared/board/priorities'
import type { Item, ItemChange, Label, Project } from '../../shared/records'
import { cn, useT } from '../ui'
import { ChecklistEditor } from './checklist/checklist-editor'
import { removeEntry } from './checklist/remove-entry'
import { DueControl } from './due/due-control'
import { LabelsControl } from './labels/labels-control'
import { PriorityControl } from './priority-control'
import { ProjectControl } from './project-control'
import { StatusControl } from './status-control'

interface TaskPropertiesProps {
  item: Item
  projects: readonly Project[]
  // The columns of the item's own space.
  kanban: KanbanSettings
  priorities: PrioritySettings
  /**
   * The rail builds this from the project's stored palette and the project's items.
   */
  labelPalette: readonly Label[]
  /**
   * Takes a patch and not a whole item: choosing the status "done" passes { status: 'done' }, so
   * the other fields are not written back from an older render.
   */
  onSave(patch: ItemChange): void
  /**
   * Apart from onSave because the palette belongs to the project, while a patch belongs to the
   * item.
   */
  onRegisterLabelInPalette(label: Label): void
  className?: string
}

/**
 * The rail finds the labels row by its test id and clicks the first button in it when labels are
 * asked for, so that id is more than a help for tests.
 */
export function TaskProperties(props: TaskPropertiesProps) {
  const { item, projects, kanban, priorities, labelPalette, onSave, className } = props
  const t = useT()
  return (
    <div className={cn('flex flex-col gap-3', className)}>
      <PropertyRow label={t('taskProps.project')}>
        <ProjectControl
          value={item.project_id}
          projects={projects}
          onChange={project_id => onSave({ project_id })}
        />
      </PropertyRow>
      <PropertyRow label={t('taskProps.status')}>
        <StatusControl
          value={item.status}
          kanban={kanban}
          onChange={status => onSave({ status })}
        />
      </PropertyRow>
      <PropertyRow label={t('taskProps.priority')}>
        <PriorityControl
          value={item.priority}
          priorities={priorities}
          onChange={priority => onSave({ priority })}
        />
      </PropertyRow>
      <PropertyRow label={t('taskProps.due')}>
        <DueControl item={item} onChange={onSave} />
      </PropertyRow>
      <PropertyRow label={t('taskProps.labels')}>
        <div data-testid="task-labels-control" className="flex min-w-0">
          <LabelsControl
            value={item.labels}
            palette={labelPalette}
            onChange={labels => onSave({ labels })}
            onRegisterInPalette={props.onRegisterLabelInPalette}
          />
        </div>
      </PropertyRow>
      {item.on_board && (
        <section className="border-surface-border border-t pt-3">
          <PropertyRow label={t('taskProps.checklist')}>
            <ChecklistEditor
              value={item.checklist}
              onChange={checklist => onSave({ checklist })}
              onRemove={id => removeEntry(item.id, id)}
            />
          </PropertyRow>
        </section>
      )}
    </div>
  )
}

/**
 * The rail uses this row too, for pages that show labels alone.
 */
export function PropertyRow({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex min-w-0 flex-col gap-1">
      <span className="text-compact text-subtle">{label}</span>
      {children}
    </div>
  )
}
