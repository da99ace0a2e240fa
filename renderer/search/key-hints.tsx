import { useItemsStore } from '../items'
import { useActiveSpace } from '../projects'
import { Kbd, useT } from '../ui'
import type { SearchContext } from './query/paging'
import { extractCommandQuery } from './query/query-text'
import { useLiveSearchContext, useSearchStore } from './search-store'

// What the keys do now.
export function KeyHints() {
  const t = useT()
  const { query, results, history } = useSearchStore()
  const isCommand = extractCommandQuery(query) !== null
  const isBlank = query.trim() === ''
  const hasRows = isCommand || (!isBlank && results.length > 0)
  const hints = [
    hasRows && (['↑↓', t('search.hintSelect')] as const),
    hasRows && (['↵', t(isCommand ? 'search.hintRun' : 'search.hintOpen')] as const),
    isBlank && history.length > 0 && (['↑', t('search.hintHistory')] as const),
    !isCommand && (['>', t('search.hintCommands')] as const),
    ['Esc', t('search.hintClose')] as const,
  ]
  return (
    <footer className="flex min-h-[34px] shrink-0 items-center gap-x-4 border-surface-border border-t bg-chrome px-[18px] text-chrome-xs text-subtle">
      {hints.map(
        hint =>
          hint && (
            <span key={hint[1]} className="flex items-center gap-1.5 whitespace-nowrap">
              <Kbd>{hint[0]}</Kbd>
              {hint[1]}
            </span>
          ),
      )}
      {!isCommand && !isBlank && <LockedNote />}
    </footer>
  )
}

function LockedNote() {
  const t = useT()
  const context = useLiveSearchContext()
  const { id: activeSpaceId } = useActiveSpace()
  const isConcerned = useItemsStore(({ items }) =>
    items.some(item => item.locked === true && isInScope(item.project_id, context, activeSpaceId)),
  )
  if (!isConcerned) return null
  return (
    <span className="ml-auto min-w-0 truncate max-md:hidden">{t('search.lockedBodiesNote')}</span>
  )
}

// As far as the page can tell.
function isInScope(projectId: string, context: SearchContext, activeSpaceId: string): boolean {
  const { scope, scopeSpaceId, scopeProjectId, currentProjectId } = context
  if (scope === 'all') return true
  if (scope === 'project') return [projectId, null].includes(scopeProjectId ?? currentProjectId)
  return (scopeSpaceId ?? activeSpaceId) === activeSpaceId && projectId === currentProjectId
}
