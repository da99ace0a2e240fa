/*
 * Serves the window for quick notes: it shows and hides it, offers projects, keeps drafts and
 * stores the text as a note. Offering and saving share one choice: the active projects of the
 * active space are listed, and the last target among them, or else the first, is proposed. A save
 * finds its project, inserts the note, tells the pages and then remembers the target, which the
 * next proposal reads from the settings.
 */
import { getDefaultPriorityId } from '../../shared/board/priorities'
import type { captureChannels } from '../../shared/channels/capture'
import {
  filterProjectsBySpace,
  listWorkspaceSpaces,
  normalizeActiveSpaceId,
} from '../../shared/projects/spaces'
import type { Project } from '../../shared/records'
import type { Basis, HandlersOf } from '../basis'
import { UserError } from '../errors'
import { listFolders } from '../folders/store'
import { insertItem } from '../items/write'
import { boardsOf } from '../kanban/boards'
import { listProjects } from '../projects/store'
import { commandLine } from './command-line'
import type { CaptureDrafts } from './drafts'
import { noteOfText } from './note-of-text'

export const captureHandlers: HandlersOf<
  typeof captureChannels,
  Basis & { captureDrafts: CaptureDrafts }
> = {
  'capture:show': (_payload, { host }) => host.capture.show(),
  // The user may have clicked elsewhere while it loaded.
  'capture:ready': (_payload, { host }) => host.capture.show(),
  'capture:hide': (_payload, { host }) => host.capture.hide(),
  'capture:command': (_payload, { host }) => commandLine(host.capture.command),

  'capture:projects': (_payload, context) => {
    const projects = projectsOfSpace(context)
    return {
      projects: projects.map(({ id, name }) => ({ id, name })),
      targetProjectId: proposedProject(context, projects)?.id ?? null,
    }
  },

  'capture:take-drafts': (_payload, { captureDrafts }, sender) => captureDrafts.take(sender.id),
  'capture:keep-draft': (draft, { captureDrafts }, sender) => captureDrafts.keep(sender.id, draft),

  'capture:save': ({ text, projectId }, context) => {
    // This throws before anything is written, so a refused save leaves no note behind.
    const project = targetOf(context, projectId)
    insertItem(context, {
      type: 'note',
      project_id: project.id,
      status: boardsOf(context).firstColumn(project.id),
      priority: getDefaultPriorityId(context.settings.get().priorities),
      ...noteOfText(text),
    })
    context.emit('items:changed', { projectId: project.id })
    rememberTarget(context, project.id)
    return true
  },
}

/**
 * A project named by the window is looked up among all projects, not just those of the active
 * space, so switching spaces in between doesn't break the save. One that is gone or not active is
 * refused rather than replaced by another.
 */
function targetOf(context: Basis, projectId: string | undefined): Project {
  if (projectId === undefined) {
    const project = proposedProject(context, projectsOfSpace(context))
    if (!project) throw new UserError('capture.noProjects')
    return project
  }
  const project = listProjects(context.store).find(({ id }) => id === projectId)
  if (project?.status !== 'active') throw new UserError('capture.projectGone')
  return project
}

// In the order of the sidebar.
function projectsOfSpace({ store, settings }: Basis): Project[] {
  const all = listProjects(store)
  const folders = listFolders(store)
  const spaceId = normalizeActiveSpaceId(
    settings.get().activeSpaceId,
    listWorkspaceSpaces(folders, all),
  )
  return filterProjectsBySpace(all, folders, spaceId).filter(({ status }) => status === 'active')
}

/**
 * The remembered id counts only if it is in the given list. With projects A and B and a remembered
 * C, A is proposed; an empty list gives undefined.
 */
function proposedProject({ settings }: Basis, projects: readonly Project[]): Project | undefined {
  const { targetProjectId } = settings.get().capture
  return projects.find(({ id }) => id === targetProjectId) ?? projects[0]
}

// The note is stored by now: sent again, it would stand there twice.
function rememberTarget({ settings, log }: Basis, targetProjectId: string): void {
  const { capture } = settings.get()
  if (capture.targetProjectId === targetProjectId) return
  try {
    // The other capture settings are carried along, and only the target differs.
    settings.save({ capture: { ...capture, targetProjectId } })
  } catch (error) {
    log.error('capture target', error)
  }
}
