import type { ReactNode } from 'react'
import { useActiveSpace, useProjectsStore } from '../projects'
import { Button, useT } from '../ui'
import { sameSearchContext } from './query/paging'
import { search } from './search-requests'
import { useLiveSearchContext, useSearchStore } from './search-store'

interface SearchMessageProps {
  // The answer takes so long that it is worth a word.
  isLate: boolean
  focusInput(): void
}

// In the place of results, when there are none.
export function SearchMessage({ isLate, focusInput }: SearchMessageProps) {
  const t = useT()
  const { failed, loading, shownContext } = useSearchStore()
  const isAnswered = sameSearchContext(useLiveSearchContext(), shownContext)
  const canWiden = useCanWiden()
  if (failed) {
    return (
      <Line text={t('search.loadFailed')}>
        <Button variant="text" onClick={() => void search()}>
          {t('editorStatusBar.retry')}
        </Button>
      </Line>
    )
  }
  if (loading || !isAnswered) return <Line text={isLate ? t('search.searching') : ''} />
  return (
    <Line text={t('search.nothingFound')}>
      {canWiden && (
        <Button
          variant="text"
          onClick={() => {
            useSearchStore.getState().setScope('all')
            focusInput()
          }}
        >
          {t('search.searchAllSpaces')}
        </Button>
      )}
    </Line>
  )
}

// Whether there is anything besides what was searched.
function useCanWiden(): boolean {
  const { scope } = useSearchStore()
  const { scopeProjectId, currentProjectId } = useLiveSearchContext()
  const { spaces } = useActiveSpace()
  const projectCount = useProjectsStore(state => state.projects.length)
  if (scope === 'space') return spaces.length > 1
  const hasProject = (scopeProjectId ?? currentProjectId) !== null
  return scope === 'project' && hasProject && (projectCount > 1 || spaces.length > 1)
}

function Line({ text, children }: { text: string; children?: ReactNode }) {
  return (
    <div className="search-body flex flex-col items-center gap-2 border-surface-border border-t px-5 pt-16 text-muted text-chrome-sm">
      <p>{text}</p>
      {children}
    </div>
  )
}
