/*
 * Adds the demo projects, counts them and removes them again. Seeding writes the missing projects
 * and picks the page to open, and listeners hear of it once both have worked. Counting and
 * removing go by the origin recorded for a project: those marked 'demo' can be deleted here, those
 * marked 'demo-kept' are merely named. Unexpected failures while adding or removing are logged and
 * leave as a UserError.
 */
import type { demoChannels } from '../../shared/channels/demo'
import type { MessageKey } from '../../shared/translate'
import type { Basis, HandlersOf } from '../basis'
import { UserError } from '../errors'
import { projectHandlers } from '../projects/handlers'
import { demoProjects } from './projects'
import { seedDemo } from './seed'

export const demoHandlers: HandlersOf<typeof demoChannels> = {
  'demo:seed': (_payload, context) =>
    withWords(context, 'refusal.demoNotAdded', () => {
      const page = context.store.write(() => {
        seedDemo(context)
        return pageToOpen(context)
      })
      // After the write, so a throw from the seed or from pageToOpen announces nothing.
      context.emit('items:changed', {})
      return page
    }),

  'demo:stats': (_payload, { store }) => {
    const untouched = projectsOf(store, 'demo')
    return {
      projects: untouched.length,
      items: untouched.reduce((sum, project) => sum + project.items, 0),
      keptProjects: projectsOf(store, 'demo-kept').map(project => project.name),
    }
  },

  'demo:remove': (_payload, context, sender) =>
    withWords(context, 'refusal.demoNotRemoved', () => {
      const removed: DemoRow[] = []
      const failed: { name: string }[] = []
      // The list and its item counts are read before the first deletion. One failure doesn't stop
      // the rest: with 12 items in a deleted project and 8 in one that fails, the answer has 12
      // trashed items and one failed name.
      for (const project of projectsOf(context.store, 'demo')) {
        try {
          projectHandlers['projects:delete']({ id: project.id }, context, sender)
          removed.push(project)
        } catch (error) {
          context.log.error('demo:remove', error)
          failed.push({ name: project.name })
        }
      }
      return {
        removedIds: removed.map(project => project.id),
        trashedItems: removed.reduce((sum, project) => sum + project.items, 0),
        failed,
      }
    }),
}

interface DemoRow {
  id: string
  name: string
  items: number
}

/**
 * A project without an origin row drops out in the join; an empty demo project stays, with 0
 * items.
 */
function projectsOf(store: Basis['store'], origin: 'demo' | 'demo-kept'): DemoRow[] {
  return store.all<DemoRow>(
    `SELECT id, name, (SELECT COUNT(*) FROM items
       WHERE items.project_id = projects.id AND deleted_at IS NULL) AS items
     FROM projects JOIN project_origin ON project_origin.project_id = projects.id
     WHERE origin = ? ORDER BY sort_order, name`,
    origin,
  )
}

/**
 * Goes by the order of demoProjects, not of the database. IS NOT NULL is 0 for pages outside a
 * folder, so they come before those inside. Code items count too, being stored as notes.
 */
function pageToOpen({ store }: Basis): { openProjectId: string; openItemId: string } {
  for (const { id } of demoProjects) {
    const page = store.get<{ id: string }>(
      `SELECT id FROM items WHERE project_id = ? AND type = 'note' AND deleted_at IS NULL
       ORDER BY sidebar_folder_id IS NOT NULL, sidebar_rank LIMIT 1`,
      id,
    )
    if (page) return { openProjectId: id, openItemId: page.id }
  }
  throw new UserError('refusal.demoEmpty')
}

// The pages have no words of their own for these failures.
function withWords<Answer>({ log }: Basis, words: MessageKey, work: () => Answer): Answer {
  try {
    return work()
  } catch (error) {
    // Already has its own words, such as refusal.demoEmpty from pageToOpen.
    if (error instanceof UserError) throw error
    log.error('demo', error)
    throw new UserError(words)
  }
}
