/*
 * Lists the labels of the active projects and removes one from its project on request. The rows
 * show counts from the items held by the hook, but a press reads the stored items again, and that
 * result decides between removing at once and asking first. Both ways end in the same removal,
 * which reports by toast, closes the question and frees the buttons. One running flag is shared by
 * all projects, so a second removal can't start in between. Throughout, null items mean "not
 * known" and are kept apart from an empty list, which means that nothing has the label.
 */
import { Trash2 } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { groupedBy } from '../../../shared/lists/grouped-by'
import { normalizeLabelPalette } from '../../../shared/projects/label-palette'
import type { Item, Project } from '../../../shared/records'
import { collator } from '../../../shared/text/collator'
import { itemCount, LabelPill } from '../../item-panel'
import {
  activeProjects,
  buildEffectiveLabelPalette,
  itemHasAnyLabel,
  ProjectBullet,
  projectOperations,
  useProjectNames,
  useProjectsStore,
} from '../../projects'
import { refreshSoon } from '../../shell'
import { Button, ConfirmDialog, CutText, ICON_SM, Tip, useT, useToastStore } from '../../ui'
import { useCatchFocus } from '../catch-focus'
import { Hint } from '../widgets'
import { readStoredItems, useStoredItems } from './stored-items'

/**
 * Fixed when the button is pressed: the open question keeps its count even if items change behind
 * it.
 */
interface Removal {
  project: Project
  label: string
  // What loses it. Null: that can't be read.
  labelled: readonly Item[] | null
}

/**
 * Plain string comparison would put «ё» after «я».
 */
const byName = collator('ru')

export function ProjectLabels() {
  const t = useT()
  const list = useRef<HTMLDivElement>(null)
  const catchFocus = useCatchFocus()
  const items = useStoredItems()
  const allProjects = useProjectsStore(state => state.projects)
  const nameOf = useProjectNames()
  const [question, setQuestion] = useState<Removal | null>(null)
  // One removal after the other.
  const [isRunning, setRunning] = useState(false)
  // Grouped once per change of the items instead of once per project and render. Unread items give
  // no groups here, so the JSX below checks for null itself before it falls back to an empty list.
  const itemsByProject = useMemo(() => groupedBy(items ?? [], item => item.project_id), [items])
  const projects = activeProjects(allProjects).sort((a, b) => byName.compare(a.name, b.name))

  // Asks with what is stored now, unless it is certain that nothing has the label.
  async function request(project: Project, label: string) {
    // Set before the read, so that the buttons are disabled while it is waited for.
    setRunning(true)
    const stored = await readStoredItems()
    // Undefined after a failed read, which becomes null in the next line. An empty array would
    // claim that nothing has the label and skip the question.
    const own = stored?.filter(item => item.project_id === project.id)
    const removal = { project, label, labelled: own ? withLabel(own, label) : null }
    // Only a known count of 0 passes: for null the comparison is undefined === 0, which is false,
    // so the user is asked. The running flag stays set here, as the removal clears it at its end.
    if (removal.labelled?.length === 0) return remove(removal)
    setQuestion(removal)
    // Cleared again once the question stands, because the flag also disables its confirm button
    // and blocks cancelling.
    setRunning(false)
  }

  async function remove({ project, label }: Removal) {
    const { push } = useToastStore.getState()
    // Already set when nothing was asked, but cleared when the call comes from the dialog.
    setRunning(true)
    try {
      await projectOperations.removeProjectLabel(project.id, label)
      push(t('projectLabels.toastDeleted'), 'info')
    } catch {
      push(t('projectLabels.toastDeleteFailed'), 'warn')
      // The label has left the list already.
      refreshSoon()
    }
    // Reached after success and failure alike. Until here the dialog stays open with its button
    // disabled and its label saying that the removal is running.
    setQuestion(null)
    setRunning(false)
    // The pressed button may have gone with its row, so focus is offered to the list, whose
    // tabIndex of -1 lets it take focus by script. The ref is read only when the function is
    // called.
    catchFocus(() => list.current)
  }

  if (projects.length === 0) return <Hint>{t('projectLabels.noActiveProjects')}</Hint>
  return (
    <div ref={list} tabIndex={-1} className="flex flex-col gap-4 outline-none">
      {projects.map(project => (
        <LabelsOfProject
          key={project.id}
          project={project}
          items={items && (itemsByProject.get(project.id) ?? [])}
          isRunning={isRunning}
          onRemove={label => void request(project, label)}
        />
      ))}
      <ConfirmDialog
        open={question !== null}
        destructive
        title={t('projectLabels.deleteConfirmTitle')}
        message={question ? questionText(question) : ''}
        confirmLabel={t(isRunning ? 'projectLabels.deleting' : 'projectLabels.deleteConfirm')}
        confirmDisabled={isRunning}
        onConfirm={() => question && void remove(question)}
        onCancel={() => !isRunning && setQuestion(null)}
      />
    </div>
  )

  // Both texts name the label and the project. With null there is no number to give, so a separate
  // text is used instead of one that says 0.
  function questionText({ project, label, labelled }: Removal): string {
    const names = { label, project: nameOf(project) }
    return labelled === null
      ? t('projectLabels.deleteConfirmUncounted', names)
      : t('projectLabels.deleteConfirmMessage', {
          ...names,
          tasks: itemCount(labelled, 'genitive'),
        })
  }
}

interface LabelsOfProjectProps {
  project: Project
  // Null: not known.
  items: readonly Item[] | null
  /**
   * True for the rows of every project while a label of any one of them is being removed.
   */
  isRunning: boolean
  onRemove(label: string): void
}

/**
 * With null items the space for the count stays blank, while an empty array is counted as 0.
 */
function LabelsOfProject({ project, items, isRunning, onRemove }: LabelsOfProjectProps) {
  const t = useT()
  const name = useProjectNames()(project)
  const palette = normalizeLabelPalette(project.label_palette)
  // Built from the palette and the project's items together. Until the items are known only the
  // palette contributes, so the list and its label count may change once they are read.
  const labels = buildEffectiveLabelPalette(palette, project.id, items ?? [])
  return (
    <section aria-label={name}>
      <h4 className="mb-1 flex items-center gap-2 text-chrome-sm">
        <ProjectBullet color={project.color} />
        <CutText>{name}</CutText>
        <span className="shrink-0 text-chrome-xs text-subtle">
          {t('projectLabels.labelCount', { count: labels.length })}
        </span>
      </h4>
      {labels.map(label => (
        <div key={label.name.toLowerCase()} className="flex h-control items-center gap-2 pl-4">
          <span className="flex min-w-0 flex-1">
            <LabelPill label={label} />
          </span>
          <span className="shrink-0 text-chrome-xs text-subtle tabular-nums">
            {items && itemCount(withLabel(items, label.name))}
          </span>
          <Tip content={t('projectLabels.deleteLabel')}>
            <Button
              size="xs"
              aria-label={t('projectLabels.deleteLabel')}
              disabled={isRunning}
              onClick={() => onRemove(label.name)}
            >
              <Trash2 aria-hidden size={ICON_SM} />
            </Button>
          </Tip>
        </div>
      ))}
    </section>
  )
}

// Pages have labels like tasks, and lose them with these.
function withLabel(items: readonly Item[], label: string): Item[] {
  // Used for the number in a row and for the question, so both count by the same rule.
  return items.filter(item => itemHasAnyLabel(item, [label]))
}
