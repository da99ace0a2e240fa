/*
 * Draws the footer of the search: the keys that are of use in its present state and, while text is
 * searched for, a note on locked pages. The hints follow from the search store alone, whereas the
 * note asks hasLockedPages each time the scope or its projects change.
 */
import { useEffect, useState } from 'react'
import { Kbd, useT } from '../ui'
import { extractCommandQuery } from './query/query-text'
import { hasLockedPages } from './search-requests'
import { useLiveSearchContext, useSearchStore } from './search-store'

// What the keys do now.
export function KeyHints() {
  const t = useT()
  const { query, results, history } = useSearchStore()
  // Compared with null, so that an empty command query still counts as a command.
  const isCommand = extractCommandQuery(query) !== null
  const isBlank = query.trim() === ''
  const hasRows = isCommand || (!isBlank && results.length > 0)
  // Entries that are false are skipped when drawn. A blank query with some history and no command
  // leaves ↑, > and Esc.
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
  const { scope, scopeSpaceId, scopeProjectId, currentProjectId } = useLiveSearchContext()
  const [isConcerned, setIsConcerned] = useState(false)
  useEffect(() => {
    // Turned off when the scope changes or the note goes, so that a late answer for the former
    // scope cannot overwrite the newer one.
    let isWanted = true
    hasLockedPages({ scope, scopeSpaceId, scopeProjectId, currentProjectId }).then(
      hasSome => isWanted && setIsConcerned(hasSome),
      () => {},
    )
    return () => {
      isWanted = false
    }
  }, [scope, scopeSpaceId, scopeProjectId, currentProjectId])
  if (!isConcerned) return null
  return (
    <span className="ml-auto min-w-0 truncate max-md:hidden">{t('search.lockedBodiesNote')}</span>
  )
}
