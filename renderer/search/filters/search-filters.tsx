/*
 * Draws the chips that edit the query text itself: a type or lock chip is lit because its token is
 * in the query, not because of a flag kept here. A click builds a new query string and passes it
 * to `changeQuery`. Scope and sort work differently, as they live in the search store beside the
 * query. They appear when the parent sets `isOpen`, while the number of active filters stays on
 * the button either way.
 */
import { ChevronDown, Lock, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import type { MessageKey } from '../../../shared/messages'
import { PAGE_FORMAT_SIGN, TYPE_ICONS } from '../../items'
import { cn, ICON_SM, Tip, useT } from '../../ui'
import {
  activeTypeToken,
  hasQueryToken,
  setExclusiveTypeFacet,
  toggleQueryToken,
} from '../query/query-text'
import { useSearchStore } from '../search-store'
import { ScopeAndSort } from './scope-and-sort'

interface Facet {
  labelKey: MessageKey
  // What its chip puts into the query.
  token: string
  icon: LucideIcon
}

/**
 * At most one of these is lit, as each is compared with the single active type token.
 */
const TYPE_FACETS: readonly Facet[] = [
  { labelKey: 'search.facet.pages', token: 'type:page', icon: TYPE_ICONS.note },
  { labelKey: 'search.facet.code', token: 'type:code', icon: PAGE_FORMAT_SIGN.text.icon },
  { labelKey: 'search.facet.tasks', token: 'type:task', icon: TYPE_ICONS.task },
  { labelKey: 'search.facet.diagrams', token: 'type:diagram', icon: TYPE_ICONS.diagram },
]
/**
 * These toggle on their own, whatever the type, and are counted on the filters button.
 */
const FILTER_FACETS: readonly Facet[] = [
  { labelKey: 'search.facet.locked', token: 'is:locked', icon: Lock },
]
/**
 * Only listed as a hint; adding one here doesn't make the search understand it.
 */
const OPERATORS = ['type:', 't:', 'p:', 'label:', 'is:locked', 'before:', 'after:']

interface SearchFiltersProps {
  isOpen: boolean
  setIsOpen(isOpen: boolean): void
  /**
   * Gets the whole new query, not just the token that changed.
   */
  changeQuery(query: string): void
}

export function SearchFilters({ isOpen, setIsOpen, changeQuery }: SearchFiltersProps) {
  const t = useT()
  const query = useSearchStore(state => state.query)
  const count = useActiveFilterCount()
  // Null lights the first chip. Clicking the lit type again passes null, which takes the type off.
  const type = activeTypeToken(query)
  return (
    <div className="flex shrink-0 flex-col gap-2 pr-3 pb-3 pl-2 text-chrome-xs">
      <div className="flex flex-wrap gap-1">
        <Chip isOn={type === null} onClick={() => changeQuery(setExclusiveTypeFacet(query, null))}>
          {t('search.all')}
        </Chip>
        {TYPE_FACETS.map(facet => (
          <FacetChip
            key={facet.token}
            facet={facet}
            isOn={type === facet.token}
            onClick={() =>
              changeQuery(setExclusiveTypeFacet(query, type === facet.token ? null : facet.token))
            }
          />
        ))}
        <Chip
          isOn={count > 0}
          isExpanded={isOpen}
          className="ml-auto"
          onClick={() => setIsOpen(!isOpen)}
        >
          {t('search.filters')}
          {count > 0 && ` · ${count}`}
          <ChevronDown aria-hidden size={10} className={cn(isOpen && 'rotate-180')} />
        </Chip>
      </div>
      {isOpen && (
        <>
          <ScopeAndSort />
          <div className="flex">
            {FILTER_FACETS.map(facet => (
              <FacetChip
                key={facet.token}
                facet={facet}
                isOn={hasQueryToken(query, facet.token)}
                onClick={() => changeQuery(toggleQueryToken(query, facet.token))}
              />
            ))}
          </div>
          <p className="pl-2 text-subtle">
            {t('search.operators')}{' '}
            {OPERATORS.map((operator, place) => (
              <span key={operator}>
                {place > 0 && ' · '}
                <code className="text-muted">{operator}</code>
              </span>
            ))}
          </p>
        </>
      )}
    </div>
  )
}

// The types are no filters: their chips are always in sight.
function useActiveFilterCount(): number {
  // Scope `space` with no picked id and sort `relevance` are the defaults and give 0. `is:locked`
  // in the query with scope `all` and sort `title` gives 1 + 1 + 1 = 3. The scope counts once,
  // even when the scope and a picked id both differ from the default. The selector returns a
  // number, so this subscription causes a render only when the count changes.
  return useSearchStore(({ query, scope, scopeSpaceId, scopeProjectId, sort }) => {
    const facets = FILTER_FACETS.filter(({ token }) => hasQueryToken(query, token))
    const isScoped = scope !== 'space' || scopeSpaceId !== null || scopeProjectId !== null
    return facets.length + Number(isScoped) + Number(sort !== 'relevance')
  })
}

interface FacetChipProps {
  facet: Facet
  isOn: boolean
  onClick(): void
}

/**
 * The tooltip spells out the token, so a chip also shows what could be typed instead.
 */
function FacetChip({ facet: { labelKey, token, icon: Icon }, ...props }: FacetChipProps) {
  const t = useT()
  return (
    <Tip content={token}>
      <Chip {...props}>
        <Icon aria-hidden size={ICON_SM} />
        {t(labelKey)}
      </Chip>
    </Tip>
  )
}

interface ChipProps {
  isOn: boolean
  /**
   * Left undefined on chips that open nothing; React then leaves `aria-expanded` out.
   */
  isExpanded?: boolean
  className?: string
  onClick(): void
  children: ReactNode
}

function Chip({ isOn, isExpanded, className, ...props }: ChipProps) {
  return (
    <button
      type="button"
      aria-pressed={isOn}
      aria-expanded={isExpanded}
      className={cn('segment px-2', className)}
      {...props}
    />
  )
}
