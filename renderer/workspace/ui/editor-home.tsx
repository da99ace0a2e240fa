/*
 * Fills the workspace while no tab is open. The current project, if it belongs to the active
 * space, decides the heading, the list of recent pages and where new items go; without one only
 * the buttons remain. Buttons for tasks, diagrams and files depend on whether their area or
 * command is registered.
 */
import { FolderOpen, Lock, type LucideIcon, Plus } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { type Item, isPage, isTextPage } from '../../../shared/records'
import { PAGE_FORMAT_SIGN, useCreateItem, useItemsStore } from '../../items'
import { ProjectBullet, useProjectsStore } from '../../projects'
import { areaOf, commandOf, useAppStore } from '../../shell'
import { Button, cn, ICON_MD, ICON_SM, SectionLabel, useT } from '../../ui'

const RECENT_LIMIT = 8

// The workspace without an open tab: what can be made here, and what was worked on.
export function EditorHome() {
  const t = useT()
  // After a start it can be one of another space.
  const projectId = useAppStore(({ currentProjectId: id, activeSpaceProjectIds: spaceIds }) =>
    id && (!spaceIds || spaceIds.has(id)) ? id : null,
  )
  // Undefined without a project id, or while the project isn't in the store; the heading is then
  // left out.
  const project = useProjectsStore(state => state.projects.find(({ id }) => id === projectId))
  const items = useItemsStore(state => state.items)
  // Filtering and sorting run again only when the items or the project change, not at each render.
  const recent = useMemo(
    () => selectRecentPages(items, projectId, RECENT_LIMIT),
    [items, projectId],
  )
  const { createInProject, requestCreate } = useCreateItem()
  const createFromFile = commandOf('createFromFile')
  // Takes the type first and returns the click handler. With a project the item is made there at
  // once; without one the wish goes to requestCreate. `void` drops the result, so nothing here
  // waits for it.
  const create = (type: Item['type']) => () =>
    void (projectId ? createInProject(type, projectId, null) : requestCreate(type))

  return (
    <Sheet>
      <div className="py-10">
        {project && (
          <h1 className="mb-5 flex items-center gap-3 font-heading text-page-h1">
            <ProjectBullet color={project.color} className="size-2.5" />
            <span className="truncate">{project.name}</span>
          </h1>
        )}
        <div className="flex flex-wrap gap-2">
          <HomeAction label={t('home.newPage')} onClick={create('note')} />
          {areaOf('board') && <HomeAction label={t('home.newTask')} onClick={create('task')} />}
          {areaOf('diagrams') && (
            <HomeAction label={t('home.newDiagram')} onClick={create('diagram')} />
          )}
          {createFromFile && (
            <HomeAction
              label={t('home.openFile')}
              icon={FolderOpen}
              onClick={() => createFromFile(projectId ? { projectId, folderId: null } : undefined)}
            />
          )}
        </div>
        {recent.length > 0 && (
          <section className="mt-8">
            <SectionLabel density="panel" gap="flush" as="h2">
              {t('home.recentPages')}
            </SectionLabel>
            {recent.map(item => (
              <RecentPage key={item.id} item={item} />
            ))}
          </section>
        )}
      </div>
    </Sheet>
  )
}

// Where a page is about to be, there is paper already.
export function Sheet({ children }: { children?: ReactNode }) {
  return (
    <div className="note-doc-desk h-full">
      <div className="note-doc-column grow">{children}</div>
    </div>
  )
}

/**
 * Newest change first. With a limit of 8 and eleven pages in the project, the three changed
 * longest ago are left out; items that aren't pages are dropped before the cut and take no place.
 */
function selectRecentPages(
  items: readonly Item[],
  projectId: string | null,
  limit: number,
): Item[] {
  // No project, no list: EditorHome then leaves out the whole section.
  if (!projectId) return []
  // `filter` makes a new array, so the sort, which works in place, doesn't reorder the array of
  // the store.
  return items
    .filter(item => item.project_id === projectId && isPage(item))
    .sort((a, b) => (a.updated_at < b.updated_at ? 1 : a.updated_at > b.updated_at ? -1 : 0))
    .slice(0, limit)
}

function HomeAction(props: { label: string; icon?: LucideIcon; onClick(): void }) {
  // The plus is for all that makes something new; opening a file brings its own icon.
  const { label, icon: Icon = Plus, onClick } = props
  return (
    <Button variant="outline" className="h-control-lg px-3 text-chrome-sm" onClick={onClick}>
      <Icon aria-hidden size={ICON_MD} className="text-subtle" />
      {label}
    </Button>
  )
}

function RecentPage({ item }: { item: Item }) {
  const t = useT()
  const isText = isTextPage(item)
  // A lock wins over the sign of the format, and isn't dimmed as the sign of a text page is.
  const Icon = item.locked ? Lock : PAGE_FORMAT_SIGN[isText ? 'text' : 'html'].icon
  return (
    <button
      type="button"
      className="-mx-2 flex h-8 w-[calc(100%+1rem)] items-center gap-2 rounded-sm px-2 text-left text-chrome-md text-muted hover:bg-hover hover:text-fg"
      onClick={() => useAppStore.getState().openItem(item.id)}
    >
      <Icon
        aria-hidden
        size={ICON_SM}
        className={cn('text-subtle', isText && !item.locked && 'opacity-70')}
      />
      <span className="truncate">{item.title || t('pageHeader.untitled')}</span>
    </button>
  )
}
