/*
 * Shows the chosen search result beside the list: title, excerpt and summary in a fixed header,
 * and below it the matching files and the body, which scroll together. The hit gives the id to
 * load and the excerpt; the loaded item gives the rest. The terms in the excerpt decide what is
 * marked in the body and how far it is scrolled. Item, summary and marks each come from a hook,
 * and these run before the early return for a missing target, since hooks must run in the same
 * order at each render.
 */
import { type ReactNode, useLayoutEffect, useMemo, useRef } from 'react'
import type { SearchHit } from '../../../shared/channels/search'
import type { Item } from '../../../shared/records'
import { DiagramPreview } from '../../diagrams'
import { PageEmbedPreview } from '../../document'
import { itemById, useItemsStore } from '../../items'
import { useProjectsStore } from '../../projects'
import { useAppStore } from '../../shell'
import { useLocaleTag, useT } from '../../ui'
import { useSearchStore } from '../search-store'
import { HighlightedSnippet, matchTermsFromExcerpt } from '../snippets'
import { FileMatchesSection } from './file-matches'
import { buildSearchPreviewSummary } from './preview-summary'
import { clearHighlights, highlightTerms } from './text-highlights'
import { useSearchPreview } from './use-search-preview'

interface SearchPreviewPaneProps {
  hit: SearchHit | undefined
  onOpen(itemId: string): void
}

// A result to read before it is opened.
export function SearchPreviewPane({ hit, onOpen }: SearchPreviewPaneProps) {
  const t = useT()
  // Into a project one can't look.
  const target = hit?.kind === 'item' ? hit.id : null
  const excerpt = hit?.excerpt
  // With a null target nothing is asked for, and the item stays null.
  const { item, loading, truncated } = useSearchPreview(target)
  const summary = useSummary(item)
  const region = useMatchesInView(item, excerpt)
  if (target === null) {
    return (
      <Pane>
        <p className="m-auto p-6 text-muted">{t('search.selectResult')}</p>
      </Pane>
    )
  }
  // While the item loads, the heading shows the title from the hit. If loading fails, the heading
  // goes and a notice stands in place of the body, but the excerpt and the matching files remain.
  return (
    <Pane>
      {/* As wide as the text below, which leaves room for its scroll bar. */}
      <div className="shrink-0 overflow-hidden [scrollbar-gutter:stable_both-edges]">
        <header className="search-preview-column border-surface-border border-b pt-7 pb-3.5 empty:hidden">
          {(item || loading) && (
            <h2 className="line-clamp-3 font-heading text-page-h1 tracking-[-0.01em] wrap-anywhere">
              {item?.title ?? hit?.title}
            </h2>
          )}
          {excerpt && (
            <p className="mt-1.5 line-clamp-2 text-chrome-sm text-muted wrap-anywhere">
              <HighlightedSnippet text={excerpt} />
            </p>
          )}
          {summary.length > 0 && (
            <p className="mt-1.5 text-chrome-xs text-subtle">{summary.join(' · ')}</p>
          )}
        </header>
      </div>
      <div
        ref={region}
        className="flex min-h-0 flex-1 select-text flex-col overflow-y-auto py-4 text-page [scrollbar-gutter:stable_both-edges]"
      >
        <FileMatchesSection itemId={target} />
        {loading && <Notice isLate>{t('search.loading')}</Notice>}
        {!loading && !item && <Notice>{t('search.loadFailed')}</Notice>}
        {item && (
          <Body
            item={item}
            emptyLabel={emptyLabel(
              truncated,
              summary.length > 0 && t('search.previewNoDescription'),
            )}
            onOpen={onOpen}
          />
        )}
      </div>
      {truncated && (
        <p className="border-surface-border border-t px-6 py-2 text-center text-chrome-xs text-subtle">
          {t('search.previewTruncated')}
        </p>
      )}
    </Pane>
  )
}

function Pane({ children }: { children: ReactNode }) {
  return (
    <article className="search-preview flex min-w-0 flex-1 flex-col max-md:hidden">
      {children}
    </article>
  )
}

function Notice({ isLate = false, children }: { isLate?: boolean; children: string }) {
  return (
    <p className={isLate ? 'search-late m-auto text-muted' : 'm-auto text-muted'}>{children}</p>
  )
}

// Null: nothing is said. Undefined: what an empty page says of itself.
function emptyLabel(isCut: boolean, ownText: string | false): string | null | undefined {
  // A cut body that looks empty may still have content further on, so it must not be called empty.
  if (isCut) return null
  // The caller passes false when there is no summary; false and an empty text both become
  // undefined.
  return ownText || undefined
}

interface BodyProps {
  item: Item
  emptyLabel: string | null | undefined
  onOpen(itemId: string): void
}

function Body({ item, emptyLabel, onOpen }: BodyProps) {
  const { type, body = null, body_format: bodyFormat = null, locked = false } = item
  // A locked diagram is not drawn; it takes the path below, which is told of the lock.
  if (type === 'diagram' && !locked) {
    return (
      <div className="min-h-64 flex-1 px-4">
        <DiagramPreview body={body} onOpen={() => onOpen(item.id)} />
      </div>
    )
  }
  return (
    <div className="search-preview-column">
      <PageEmbedPreview
        body={body}
        bodyFormat={bodyFormat}
        locked={locked}
        emptyLabel={emptyLabel}
        resolveEmbedTitle={titleOf}
        onOpenEmbed={onOpen}
      />
    </div>
  )
}

function titleOf(itemId: string): string | null {
  // Reads the store at the moment of the call and does not subscribe, so this is no hook and may
  // be called from anywhere. An item that is not in the store has no title here.
  return itemById(useItemsStore.getState().items, itemId)?.title ?? null
}

function useSummary(item: Item | null): string[] {
  const t = useT()
  const locale = useLocaleTag()
  const { kanban, activeSpaceProjectIds, currentProjectId, priorities } = useAppStore()
  const { scope, scopeProjectId } = useSearchStore()
  // Yields a string or null, so changes to other projects cause no new render.
  const projectName = useProjectsStore(
    ({ projects }) => projects.find(({ id }) => id === item?.project_id)?.name ?? null,
  )
  if (!item) return []
  // When the search is confined to one project, its name would repeat itself on each result.
  // Without a project set for the scope, the current one counts.
  const isScope = scope === 'project' && item.project_id === (scopeProjectId ?? currentProjectId)
  // The columns at hand are those of the active space. As long as its projects are not known, this
  // is false and the status is left out.
  const isInSpace = activeSpaceProjectIds?.has(item.project_id) === true
  return buildSearchPreviewSummary({
    item,
    projectName: isScope ? null : projectName,
    columns: isInSpace ? kanban.columns : null,
    priorities,
    locale,
    t,
  })
}

// Marks what was found, and shows the first place a third down.
function useMatchesInView(item: Item | null, excerpt: string | null | undefined) {
  const region = useRef<HTMLDivElement>(null)
  // The array must stay the same while the excerpt does. A new one at each render would run the
  // effect below again and throw the reader back to the top.
  const terms = useMemo(() => matchTermsFromExcerpt(excerpt), [excerpt])
  useLayoutEffect(() => {
    const element = region.current
    // Diagrams are left unmarked and unscrolled. The region is also missing while no result is
    // chosen.
    if (!element || !item || item.type === 'diagram') return
    const first = highlightTerms(element, terms, 'search-preview-match')
    // Back to the top first, both for a new item and because the distance below is measured on the
    // screen: only from zero does it equal the place within the scrolled content.
    element.scrollTop = 0
    if (first) {
      const distance = first.getBoundingClientRect().top - element.getBoundingClientRect().top
      const height = element.clientHeight
      // A match in the upper half stays where it is. With a height of 600, one at 250 causes no
      // scrolling, while one at 900 scrolls by 700 and ends up 200 below the top edge, unless the
      // content ends sooner.
      if (distance > height / 2) element.scrollTop = distance - height / 3
    }
    // The marks are registered for the whole document, not for this element, so they have to be
    // removed when the item changes or the pane goes.
    return () => clearHighlights('search-preview-match')
  }, [item, terms])
  return region
}
