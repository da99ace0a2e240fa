/*
 * Draws the row where a search is narrowed to a project, a space or all spaces and its order is
 * picked. Choices go straight into the search store, so the component keeps no state of its own. A
 * pill for the exact space or project joins the row only when the scope calls for one.
 */
import type { SearchScope, SearchSort } from '../../../shared/channels/search'
import type { MessageKey } from '../../../shared/messages'
import { useActiveSpace, useProjectNames, useProjectsStore } from '../../projects'
import { useAppStore } from '../../shell'
import { SegmentedControl, Select, useT } from '../../ui'
import { useSearchStore } from '../search-store'
import { ProjectScopePill, SpaceScopePill } from './scope-pills'

/**
 * `satisfies` makes the compiler ask for a label when a scope is added, yet keeps the literal
 * keys. Their order here is the order of the segments.
 */
const SCOPES = {
  project: 'search.scopeProject',
  space: 'search.scopeSpace',
  all: 'search.scopeAllSpaces',
} satisfies Record<SearchScope, MessageKey>

const SORTS = {
  relevance: 'search.sortRelevance',
  recency: 'search.sortRecency',
  oldest: 'search.sortOldest',
  title: 'search.sortTitle',
  created: 'search.sortCreated',
} satisfies Record<SearchSort, MessageKey>

export function ScopeAndSort() {
  const t = useT()
  // A null `scopeSpaceId` or `scopeProjectId` means no explicit pick, and the pill then shows the
  // active space or the current project. With one space there is nothing to choose, so its pill
  // stays away; the project pill needs just one project.
  const { scope, setScope, sort, setSort, ...state } = useSearchStore()
  const { spaces, id: activeSpaceId } = useActiveSpace()
  const projects = useProjectsStore(({ projects }) => projects)
  const nameOf = useProjectNames()
  const currentProjectId = useAppStore(({ currentProjectId }) => currentProjectId)
  return (
    <div className="flex flex-wrap items-center gap-2 pl-2">
      <SegmentedControl
        ariaLabel={t('search.scopeAria')}
        items={keysOf(SCOPES).map(id => ({ id, label: t(SCOPES[id]) }))}
        value={scope}
        onChange={setScope}
      />
      {scope === 'space' && spaces.length > 1 && (
        <SpaceScopePill
          spaces={spaces}
          activeId={state.scopeSpaceId ?? activeSpaceId}
          onSelect={state.setScopeSpaceId}
        />
      )}
      {scope === 'project' && projects.length > 0 && (
        <ProjectScopePill
          projects={projects.map(project => ({ id: project.id, name: nameOf(project) }))}
          activeId={state.scopeProjectId ?? currentProjectId}
          onSelect={state.setScopeProjectId}
        />
      )}
      <Select
        ariaLabel={t('search.sortAria')}
        variant="subtle"
        inputSize="sm"
        fullWidth={false}
        className="ml-auto"
        options={keysOf(SORTS).map(value => ({ value, label: t(SORTS[value]) }))}
        value={sort}
        onChange={setSort}
      />
    </div>
  )
}

function keysOf<Key extends string>(record: Record<Key, unknown>): Key[] {
  return Object.keys(record) as Key[] // made of literals above
}
