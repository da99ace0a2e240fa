/*
 * Lies over an empty board and offers a way on: resetting the filters, going to a project that has
 * tasks, or typing a first task. The view model says which kind of emptiness it is, and the tree's
 * counts decide whether there is a project to go to. An open field outweighs all of that, so
 * loading, dragging or new tasks don't take it away. After the first task, typing goes on in the
 * first column.
 */
import { useState } from 'react'
import { SCOPE_ALL } from '../../shared/projects/scope'
import type { Project } from '../../shared/records'
import { useDragContext } from '../dnd'
import { useItemsStore } from '../items'
import { ProjectBullet, useActiveSpace, useTreeStore } from '../projects'
import { COMPOSER_ATTR, restoreComposerDraft, useAppStore, useComposerDraft } from '../shell'
import { Button, Input, useT } from '../ui'
import { boardCommands } from './board-store'
import { cardDraftKey } from './columns/card-drafts'
import { createCard } from './create-card'
import { useBoard } from './use-board-view-model'

const MAX_ROUTES = 3

// Why there is nothing to see, and the way on. The board around it stays usable.
export function BoardEmptyState() {
  const t = useT()
  const { draftScope, emptyState, currentProjectId } = useBoard()
  // One successful load must have happened and none be running, or the board would be called empty
  // before its tasks are there.
  const isReady = useItemsStore(
    ({ loading, loadFailed, loadedOnce }) => loadedOnce && !loading && !loadFailed,
  )
  const isDragging = useDragContext(({ state }) => state.phase === 'dragging')
  const routes = useRoutes(currentProjectId)
  // The scope in which the field was opened, not just a flag: when the board moves to another
  // scope, the two differ and the field counts as closed.
  const [typedScope, setTypedScope] = useState<string | null>(null)
  // Whatever arrives meanwhile, a field in which one types stays.
  const isTyping = typedScope === draftScope
  if (!isTyping && (emptyState === null || !isReady || isDragging)) return null

  const setScope = useAppStore.getState().setActiveScope
  // Only a loaded, empty list counts. While routes is null, the kind stays 'project' and its
  // buttons are still missing.
  const hasNoRoutes = emptyState === 'project' && routes?.length === 0
  // A project without routes falls back to the first task: 'project' with [] gives 'space', with
  // two routes it stays 'project'. A null emptyState gets this far only while one types, and then
  // the field must stay.
  const kind = isTyping || emptyState === null || hasNoRoutes ? 'space' : emptyState
  return (
    <div className="pointer-events-none absolute inset-0 grid place-items-center">
      <div className="pointer-events-auto flex max-w-md flex-col items-center gap-3 rounded-lg border border-surface-border bg-surface px-8 py-6 text-center">
        {emptyState && (
          <p className="text-chrome-md">
            {t(
              {
                filters: 'board.emptyFiltered' as const,
                project: 'board.emptyProject' as const,
                space: 'board.emptySpace' as const,
              }[kind],
            )}
          </p>
        )}
        {kind === 'filters' && (
          <Button
            variant="outline"
            size="sm"
            className="px-2.5"
            onClick={boardCommands.resetFilters}
          >
            {t('board.emptyFilteredReset')}
          </Button>
        )}
        {kind === 'project' && routes && (
          <>
            <p className="text-chrome-xs text-subtle">{t('board.emptyWhere')}</p>
            <div className="flex flex-wrap justify-center gap-1.5">
              {routes.map(({ project, count }) => (
                <Button
                  key={project.id}
                  variant="outline"
                  size="sm"
                  className="px-2.5"
                  onClick={() => setScope({ kind: 'project', projectId: project.id })}
                >
                  <ProjectBullet color={project.color} />
                  <span className="max-w-40 truncate">{project.name}</span>
                  <span aria-hidden className="text-subtle tabular-nums">
                    {count}
                  </span>
                  <span className="sr-only">{t('projectTree.boardCount', { count })}</span>
                </Button>
              ))}
              <Button
                variant="outline"
                size="sm"
                className="px-2.5"
                onClick={() => setScope(SCOPE_ALL)}
              >
                {t('board.emptyAllProjects')}
              </Button>
            </div>
          </>
        )}
        {kind === 'space' && (
          <FirstTask
            isOpen={isTyping}
            onOpen={isOpen => setTypedScope(isOpen ? draftScope : null)}
          />
        )}
      </div>
    </div>
  )
}

// The projects of the space with the most tasks. Null: their counts aren't loaded yet.
function useRoutes(currentProjectId: string | null): { project: Project; count: number }[] | null {
  const { activeProjects } = useActiveSpace()
  const counts = useTreeStore(state => state.tree?.boardCountsByProject)
  if (!counts) return null
  // With counts A 5, B 0, C 9, D 2 and C as the current project, this gives A, then D. Sorting in
  // place is fine here, since map and filter have made a new array.
  return activeProjects
    .map(project => ({ project, count: counts[project.id] ?? 0 }))
    .filter(({ project, count }) => count > 0 && project.id !== currentProjectId)
    .sort((a, b) => b.count - a.count)
    .slice(0, MAX_ROUTES)
}

function FirstTask({ isOpen, onOpen }: { isOpen: boolean; onOpen(isOpen: boolean): void }) {
  const t = useT()
  const { draftScope, firstColumnId } = useBoard()
  // Its own key for each scope, apart from the drafts of the columns.
  const draftKey = `board-empty:${draftScope}`
  const { draft, setDraft, clearDraft } = useComposerDraft(draftKey)

  // Closes the field before the task is made, so that a second Enter can't send it again. The
  // draft of this render outlives clearDraft and is there for a failure.
  async function submit() {
    const title = draft.trim()
    if (!title) return
    onOpen(false)
    clearDraft()
    // The next one is typed where this one goes.
    boardCommands.typeIn(firstColumnId)
    if (await createCard(firstColumnId, title)) return
    // The text goes to the column's draft, not to this one's, because typing has moved there. It
    // comes back as typed, not trimmed.
    restoreComposerDraft(cardDraftKey(draftScope, firstColumnId), draft)
  }

  if (!isOpen) {
    return (
      <Button variant="primary" size="sm" className="px-2.5" onClick={() => onOpen(true)}>
        {t('board.emptyCreate')}
      </Button>
    )
  }
  return (
    <Input
      autoFocus
      {...{ [COMPOSER_ATTR]: '' }}
      inputSize="sm"
      className="w-56"
      aria-label={t('board.emptyCreatePlaceholder')}
      placeholder={t('board.emptyCreatePlaceholder')}
      value={draft}
      onChange={event => setDraft(event.target.value)}
      onBlur={() => onOpen(false)}
      onKeyDown={event => {
        // Enter and Escape belong to the input method while it composes a character.
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') {
          // The next field would begin with a new line.
          event.preventDefault()
          void submit()
        } else if (event.key === 'Escape') {
          // Keeps what listens for Escape further up from acting on it as well.
          event.stopPropagation()
          // Escape drops the text, whereas leaving the field only closes it and clears nothing.
          clearDraft()
          onOpen(false)
        }
      }}
    />
  )
}
