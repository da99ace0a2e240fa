import { useCallback, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { normalizeLabelPalette } from '../../shared/projects/label-palette'
import { resolveKanbanForSpace, spaceIdOfProject } from '../../shared/projects/spaces'
import type { Item, Label } from '../../shared/records'
import { faceOf, itemById, useItemsStore, useItemsWhere, usePageActionsStore } from '../items'
import {
  buildEffectiveLabelPalette,
  findProject,
  NO_FOLDERS,
  projectOperations,
  useProjectsStore,
  useTreeStore,
} from '../projects'
import { useAppStore } from '../shell'
import { cn, useT } from '../ui'
import { editItem, useEditedItem } from './item-edits'
import { LabelPicker } from './labels/label-picker'
import { PropertyRow, TaskProperties } from './task-properties'

// Beside an open page: what a task is besides its text. Other pages show their labels, when they
// have any or the user asks for them.

const askedFor = new Set<string>()

export function hasProperties(item: Item | undefined): item is Item {
  if (!item) return false
  const hasLabels = (item.labels?.length ?? 0) > 0
  if (item.type === 'diagram') return hasLabels
  return item.on_board || hasLabels || askedFor.has(item.id)
}

// Beside the page, or over it where there is no room for both.
interface RailPlace {
  isOver: boolean
  isOpen: boolean
  open(): void
}

export function PropertiesRail({ itemId, place }: { itemId: string; place: RailPlace }) {
  const item = useItemsStore(({ items }) => {
    const stored = itemById(items, itemId)
    return stored && faceOf(stored)
  })
  // What is being typed for one item must not reach the next one.
  return item && <Rail key={item.id} item={item} place={place} />
}

function Rail({ item: stored, place }: { item: Item; place: RailPlace }) {
  const item = useEditedItem(stored)
  const rail = useRef<HTMLElement>(null)
  useLabelsRequest(item.id, rail, place.open)
  if (!place.isOpen || !hasProperties(item)) return null
  const isTask = item.on_board && item.type !== 'diagram'
  return (
    <aside
      ref={rail}
      data-testid="task-properties-rail"
      className={cn(
        'w-60 shrink-0 overflow-y-auto border-surface-border border-l p-4 text-chrome-xs',
        // Below the toolbar, whose button closes it.
        place.isOver && 'absolute top-bar-toolbar right-0 bottom-0 z-40 bg-surface shadow-float',
      )}
    >
      {isTask ? <TaskSide item={item} /> : <LabelsSide item={item} />}
    </aside>
  )
}

function TaskSide({ item }: { item: Item }) {
  const projects = useProjectsStore(state => state.projects)
  const priorities = useAppStore(state => state.priorities)
  const kanbanBySpace = useAppStore(state => state.kanbanBySpace)
  const folders = useTreeStore(state => state.tree?.folders ?? NO_FOLDERS)
  const palette = usePalette(item.project_id)
  // The item can belong to another space than the one that the window shows.
  const kanban = useMemo(() => {
    const project = projects.find(each => each.id === item.project_id)
    const spaceId = spaceIdOfProject(project ?? {}, folders)
    return resolveKanbanForSpace({ kanbanBySpace }, spaceId, folders)
  }, [projects, item.project_id, folders, kanbanBySpace])
  return (
    <TaskProperties
      item={item}
      projects={projects}
      kanban={kanban}
      priorities={priorities}
      labelPalette={palette}
      onSave={patch => editItem(item.id, patch)}
      onRegisterLabelInPalette={label => registerLabel(item.project_id, label)}
    />
  )
}

function LabelsSide({ item }: { item: Item }) {
  const t = useT()
  const palette = usePalette(item.project_id)
  return (
    <PropertyRow label={t('pageInspector.labels')}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the focus is that of its field */}
      <div
        data-testid="page-labels-picker"
        // Whoever takes the last label away to write another one still needs the field.
        onFocus={() => askedFor.add(item.id)}
      >
        <LabelPicker
          value={item.labels}
          palette={palette}
          removeOnly={item.type === 'diagram'}
          onChange={labels => editItem(item.id, { labels })}
          onRegisterInPalette={label => registerLabel(item.project_id, label)}
        />
      </div>
    </PropertyRow>
  )
}

function usePalette(projectId: string): readonly Label[] {
  const isOfProject = useCallback((item: Item) => item.project_id === projectId, [projectId])
  const items = useItemsWhere(isOfProject)
  const project = useProjectsStore(state => state.projects.find(each => each.id === projectId))
  return useMemo(
    () =>
      buildEffectiveLabelPalette(normalizeLabelPalette(project?.label_palette), projectId, items),
    [project, projectId, items],
  )
}

// A new label is offered in the whole project from now on.
function registerLabel(projectId: string, label: Label): void {
  const project = findProject(projectId)
  if (!project) return
  const label_palette = [...normalizeLabelPalette(project.label_palette), label]
  projectOperations.updateProject({ id: projectId, label_palette }).catch(error => {
    console.error('The palette could not be stored:', error)
    void projectOperations.fetchProjects()
  })
}

// "Labels…" in the page's menu opens the rail and goes to the field.
function useLabelsRequest(
  itemId: string,
  rail: React.RefObject<HTMLElement | null>,
  open: () => void,
): void {
  const isAsked = usePageActionsStore(state => state.labelsRequestItemId === itemId)
  const [isShowing, setShowing] = useState(false)
  const openRail = useEffectEvent(open)
  useLayoutEffect(() => {
    if (!isAsked) return
    usePageActionsStore.getState().clearLabelsRequest()
    askedFor.add(itemId)
    openRail()
    setShowing(true)
  }, [isAsked, itemId])
  // The field is drawn by now, and the next letter is for it already.
  useLayoutEffect(() => {
    if (!isShowing) return
    setShowing(false)
    const { current } = rail
    const field = current?.querySelector<HTMLElement>('[data-testid=page-labels-picker] input')
    if (field) field.focus()
    else current?.querySelector<HTMLElement>('[data-testid=task-labels-control] button')?.click()
  }, [isShowing, rail])
}
