/*
 * Shows the form that makes or edits a project and sends what it holds. What the user enters is
 * kept apart from the project, as null until a field is touched, and each field shows the own
 * entry or else the project's present value. Submitting and archiving both go through `send`,
 * which lets one request run at a time, closes the dialog when it succeeds and shows the message
 * when it fails. The form is mounted only while open, so closing drops whatever was entered.
 */
import { ChevronRight } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import { flushSync } from 'react-dom'
import { normalizeProjectColor, pickAutoProjectColor } from '../../../shared/projects/colors'
import { DEFAULT_SPACE_ID, filterProjectsBySpace } from '../../../shared/projects/spaces'
import type { Project, ProjectFolder } from '../../../shared/records'
import { useAppStore, useBuildInfoStore, workspacePorts } from '../../shell'
import {
  Button,
  cn,
  DIALOG_BUTTON_CLASS,
  ICON_SM,
  Input,
  localizeIpcError,
  ModalShell,
  Select,
  Textarea,
  useT,
} from '../../ui'
import { ProjectBullet } from '../project-bullet'
import { activeProjects, useProjectsStore } from '../projects-store'
import { ProjectColorPicker } from './project-color-picker'

export interface NewProject {
  name: string
  goal?: string
  // Absent: the backend gives the project the colour that the dialog showed.
  color?: string
}

export interface ProjectChange {
  name: string
  /**
   * Left out when the field is blank, so a goal that was cleared shows only by `began` coming
   * without it.
   */
  goal?: string
  color: string
  /**
   * Null puts the project in no folder.
   */
  folder_id: string | null
  // The goal that the user has changed.
  began?: { goal: string }
}

export interface ProjectModalProps {
  mode: 'create' | 'edit'
  open: boolean
  project?: Project | undefined
  folders?: readonly ProjectFolder[]
  onClose(): void
  // What these reject with is shown in the dialog, which stays as the user filled it in.
  onCreate?(input: NewProject): Promise<unknown>
  onUpdate?(projectId: string, input: ProjectChange): Promise<unknown>
  onArchive?(projectId: string): Promise<unknown>
  onUnarchive?(projectId: string): Promise<unknown>
  // Offers to make a project of a folder of notes.
  onImport?: (() => void) | undefined
}

export function ProjectModal({ open, ...props }: ProjectModalProps) {
  // Each opening, and each other project, starts with fields of its own.
  return open && <ProjectDialog key={`${props.mode}:${props.project?.id ?? ''}`} {...props} />
}

function ProjectDialog({
  mode,
  project,
  folders = NO_FOLDERS,
  onClose,
  onCreate,
  onUpdate,
  onArchive,
  onUnarchive,
  onImport,
}: Omit<ProjectModalProps, 'open'>) {
  const t = useT()
  const id = useId()
  const folder = useBuildInfoStore(state => state.dataFolder)
  const isEditing = mode === 'edit'
  // The button keeps its word until the dialog is gone.
  const [isArchived] = useState(project?.status === 'archived')
  // Null: as it was. The project may be changed elsewhere while the dialog is open.
  const [ownName, setName] = useState<string | null>(null)
  // `began` is what the field showed before the first keystroke, and later keystrokes keep it.
  // Clearing 'Переезд' and then typing again still gives 'Переезд'.
  const [ownGoal, setGoal] = useState<{ began: string; text: string } | null>(null)
  // An empty string is a choice of its own, no folder, and differs from null, which leaves the
  // project where it is.
  const [ownFolderId, setFolderId] = useState<string | null>(null)
  // While this is null, a new project is sent without a colour.
  const [ownColor, setColor] = useState<string | null>(null)
  // Worked out once, when the dialog mounts, so the colour shown does not change as projects come
  // and go. Editing has no use for it, since the project has a colour.
  const [firstColor] = useState(() => (project ? '' : automaticColor(folders)))
  // `??` and not `||`: a name that the user has emptied must stay empty and not jump back to the
  // project's.
  const name = ownName ?? project?.name ?? ''
  const goal = ownGoal?.text ?? project?.goal ?? ''
  const folderId = ownFolderId ?? project?.folder_id ?? ''
  const color = ownColor ?? (project ? normalizeProjectColor(project.color) : firstColor)
  const [error, setError] = useState<string | null>(null)
  const [isSaving, setIsSaving] = useState(false)

  // Takes the request as a function, so that nothing is sent when one of the checks below turns it
  // away. It catches the failure itself, so callers need not wait for it or handle a rejection.
  async function send(request: () => Promise<unknown> | undefined, fallback: string) {
    if (isSaving) return
    // This holds for the archive button too: with a blank name nothing is archived.
    if (!name.trim()) return setError(t('projectModal.nameRequired'))
    setIsSaving(true)
    setError(null)
    // Called before the request starts, so that what is typed while it runs is held. The function
    // it returns is awaited at the end, after a success and after a failure.
    const writeHeldKeys = workspacePorts.holdKeysOfDialog()
    let message: string | null = null
    try {
      await request()
      // Reached only when the request succeeded. A rejection skips it, and the dialog stays with
      // its fields.
      onClose()
      // Makes React do the synchronous work that closing left waiting, so that a dialog closed
      // through a store is gone before the held keys are written.
      flushSync(() => {})
    } catch (failure) {
      // Kept aside for now, since writing the held keys into the name would clear an error that
      // was already shown.
      message = localizeIpcError(failure, fallback)
    }
    setIsSaving(false)
    await writeHeldKeys()
    // Whatever is written into the dialog takes it away.
    setError(message)
  }

  // Gives back the promise of the request, or nothing where no handler was passed. A name ' Запуск
  // ' with no goal and no picked colour is sent as { name: 'Запуск' }.
  const save = () => {
    const fields = { name: name.trim(), ...(goal.trim() && { goal: goal.trim() }) }
    if (!isEditing) return onCreate?.({ ...fields, ...(ownColor !== null && { color }) })
    // Name, colour and folder are sent whether touched or not. An untouched one carries the
    // project's present value, so a change made elsewhere and already received is not undone.
    // `began` goes only with a goal that was touched.
    return (
      project &&
      onUpdate?.(project.id, {
        ...fields,
        color,
        folder_id: folderId || null,
        ...(ownGoal && { began: { goal: ownGoal.began } }),
      })
    )
  }
  // Without `preventDefault` the browser would submit the form itself and load a page.
  function submit(event: FormEvent) {
    event.preventDefault()
    void send(save, t('projectModal.saveFailed'))
  }

  // Follows the state at opening, as the word on the button does, so the two cannot part while the
  // request runs.
  const archive = isArchived ? onUnarchive : onArchive
  // A field counts once it was touched, even if it was typed back to what it was or emptied.
  const isChanged = [ownName, ownGoal, ownFolderId, ownColor].some(own => own !== null)
  // With what was filled in before.
  const changeArchive = async (id: string) => {
    // If saving fails, the error leaves this function here: the project is not archived and `send`
    // shows the message.
    if (isChanged) await save()
    await archive?.(id)
  }
  // A blank name is marked only once there is an error, not when the dialog has just opened.
  const isNameMissing = error !== null && !name.trim()
  const submitLabel = isEditing
    ? t(isSaving ? 'projectModal.saving' : 'projectModal.save')
    : t(isSaving ? 'projectModal.creating' : 'projectModal.create')

  return (
    <ModalShell
      open
      title={t(isEditing ? 'projectModal.editTitle' : 'projectModal.createTitle')}
      className="max-w-md"
      testId="project-dialog"
      closeDisabled={isSaving}
      onClose={onClose}
    >
      <form noValidate className="mt-4" onSubmit={submit}>
        <label htmlFor={`${id}-name`} className={LABEL_CLASS}>
          {t('projectModal.name')}
        </label>
        <Input
          id={`${id}-name`}
          autoFocus
          autoComplete="off"
          placeholder={t('projectModal.namePlaceholder')}
          value={name}
          aria-invalid={isNameMissing}
          aria-describedby={error === null ? undefined : `${id}-error`}
          onChange={event => {
            setName(event.target.value)
            // Only typing in the name clears the message. The goal, the folder and the colour
            // leave it standing.
            setError(null)
          }}
        />

        <label htmlFor={`${id}-goal`} className={cn(LABEL_CLASS, 'mt-4')}>
          {t('projectModal.goal')}
        </label>
        <Textarea
          id={`${id}-goal`}
          rows={1}
          className="field-sizing-content max-h-32"
          placeholder={t('projectModal.goalPlaceholder')}
          value={goal}
          onChange={event => setGoal({ began: ownGoal?.began ?? goal, text: event.target.value })}
        />

        {isEditing && folders.length > 0 && !isArchived && (
          <>
            <p className={cn(LABEL_CLASS, 'mt-4')}>{t('projectModal.folder')}</p>
            <Select
              ariaLabel={t('projectModal.folder')}
              value={folderId}
              options={[
                { value: '', label: t('projectModal.noFolder') },
                ...folders.map(folder => ({ value: folder.id, label: folder.name })),
              ]}
              onChange={setFolderId}
            />
          </>
        )}

        <Appearance color={color} onChange={setColor} />

        {error !== null && (
          <p id={`${id}-error`} role="alert" className="mt-3 text-chrome-sm text-danger">
            {error}
          </p>
        )}

        {!isEditing && onImport && (
          <p className="mt-3 text-chrome-xs text-subtle">
            {t('projectModal.importHint')}{' '}
            <Button
              variant="text"
              className="inline whitespace-normal border-0 text-left"
              disabled={isSaving}
              onClick={() => {
                // Nothing entered here is passed on to the import.
                onImport()
                onClose()
              }}
            >
              {t('projectModal.importLink')}
            </Button>
          </p>
        )}

        <div className="mt-5 flex items-center gap-2">
          {!isEditing && (
            <span className="truncate text-chrome-xs text-subtle">
              {t('projectModal.localHint', { folder })}
            </span>
          )}
          {project && archive && (
            <Button
              className={cn(
                DIALOG_BUTTON_CLASS,
                '-ml-3.5',
                !isArchived && 'text-danger hover:text-danger',
              )}
              disabled={isSaving}
              onClick={() => void send(() => changeArchive(project.id), t('projectModal.error'))}
            >
              {t(isArchived ? 'projectModal.unarchive' : 'projectModal.archive')}
            </Button>
          )}
          <Button
            className={cn(DIALOG_BUTTON_CLASS, 'ml-auto')}
            disabled={isSaving}
            onClick={onClose}
          >
            {t('confirm.cancel')}
          </Button>
          <Button
            type="submit"
            variant="primary"
            className={DIALOG_BUTTON_CLASS}
            disabled={isSaving}
          >
            {submitLabel}
          </Button>
        </div>
      </form>
    </ModalShell>
  )
}

const NO_FOLDERS: readonly ProjectFolder[] = []
const LABEL_CLASS = 'mb-1.5 block text-chrome-xs text-subtle'

// The backend picks in the same way when the project is made.
function automaticColor(folders: readonly ProjectFolder[]): string {
  // Reads the stores without subscribing, which is enough for a value taken once at mounting. With
  // no active space, the default one counts.
  const spaceId = useAppStore.getState().activeSpaceId ?? DEFAULT_SPACE_ID
  const projects = activeProjects(useProjectsStore.getState().projects)
  return pickAutoProjectColor(
    filterProjectsBySpace(projects, folders, spaceId).map(project => project.color),
  )
}

/**
 * The colour itself is held by the dialog, so folding this part loses nothing. While it is folded,
 * the bullet shows the colour.
 */
function Appearance({ color, onChange }: { color: string; onChange(color: string): void }) {
  const t = useT()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <button
        type="button"
        aria-expanded={isOpen}
        className="-ml-1 mt-3 flex min-h-control-sm items-center gap-1.5 rounded-sm pr-2 pl-0.5 text-chrome-xs text-muted hover:text-fg"
        onClick={() => setIsOpen(!isOpen)}
      >
        <ChevronRight
          aria-hidden
          size={ICON_SM}
          className={cn('text-subtle transition-transform', isOpen && 'rotate-90')}
        />
        {t('projectModal.appearance')}
        {!isOpen && <ProjectBullet color={color} />}
      </button>
      {isOpen && (
        <fieldset className="mt-1">
          <legend className={LABEL_CLASS}>{t('projectModal.color')}</legend>
          <ProjectColorPicker compact value={color} onChange={onChange} />
        </fieldset>
      )}
    </>
  )
}
