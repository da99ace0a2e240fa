/*
 * Shows the connections of one item as a graph or as two lists, of links out and links back, or a
 * notice when there are none. The parent owns the graph and the view, and the callbacks for
 * focusing and opening pass through to either one. Sorting and hidden types are kept here as one
 * choice tied to the item in the centre. The list reads that choice, and its controls hand back a
 * whole new one.
 */
import { Waypoints } from 'lucide-react'
import { type ReactNode, Suspense, useState } from 'react'
import type { LinkGraph, LinkListRow } from '../../shared/items/lists'
import type { MessageKey } from '../../shared/messages'
import type { ItemType } from '../../shared/records'
import { collator } from '../../shared/text/collator'
import { Button, cn, ICON_LG, SectionLabel, Tip, useT } from '../ui'
import { ItemLinksGraph } from './graph-view'
import { ItemLinkList } from './item-link-list'
import { countLinks, type LinkSections } from './link-nodes'

export type ConnectionsView = 'graph' | 'list'

export interface ItemLinksContentProps {
  graph: LinkGraph
  view: ConnectionsView
  onFocus(id: string): void
  onOpen(item: { id: string }): void
}

/**
 * What the reader has set for the lists: order by title, and the types left out.
 */
interface ListChoice {
  // Of the item for which it was made.
  center: string
  isSorted: boolean
  hidden: readonly ItemType[]
}

export function ItemLinksContent({ graph, view, onFocus, onOpen }: ItemLinksContentProps) {
  const t = useT()
  const [choice, setChoice] = useState<ListChoice | null>(null)
  const { center } = graph
  // A choice made for another item is ignored, not erased. If types were hidden around "a" and the
  // centre becomes "b", the lists start out unsorted and complete; back at "a" the old choice
  // holds again, unless one was made for "b" meanwhile.
  const own = choice?.center === center ? choice : { center, isSorted: false, hidden: [] }

  // Checked before the view, so the graph and the lists share this notice.
  if (countLinks(graph) === 0) {
    return (
      <ConnectionsNotice text={t('itemLinks.empty')}>
        <p className="max-w-72 text-chrome-sm text-subtle">{t('itemLinks.emptyHint')}</p>
      </ConnectionsNotice>
    )
  }
  if (view === 'graph') {
    return (
      <Suspense fallback={null}>
        <ItemLinksGraph graph={graph} onFocus={onFocus} onOpen={onOpen} />
      </Suspense>
    )
  }
  return (
    <div className="min-h-0 flex-1 overflow-y-auto px-4 pb-4">
      <LinkSectionsList
        {...{ onFocus, onOpen }}
        sections={graph}
        choice={own}
        onChoose={setChoice}
      />
    </div>
  )
}

// With fewer rows there is nothing to look for.
const CONTROLS_THRESHOLD = 5

/**
 * Typed as a full record, so a new item type doesn't compile until it has a label here.
 */
const TYPE_LABELS: Record<ItemType, MessageKey> = {
  note: 'itemLinks.typeNote',
  task: 'itemLinks.typeTask',
  diagram: 'itemLinks.typeDiagram',
}

interface LinkSectionsListProps extends Pick<ItemLinksContentProps, 'onFocus' | 'onOpen'> {
  sections: LinkSections
  choice: ListChoice
  /**
   * Takes the whole choice, with its centre. A choice without the right centre would have no
   * effect.
   */
  onChoose(choice: ListChoice): void
}

function LinkSectionsList(props: LinkSectionsListProps) {
  const { sections, choice, onChoose, onFocus, onOpen } = props
  const t = useT()
  // Both sections go through the same filter and order, but stay apart: a page linked both ways is
  // listed in each.
  const outbound = chosenRows(sections.outbound, choice)
  const backlinks = chosenRows(sections.backlinks, choice)
  // The limit counts the rows before filtering. With 3 links out and 2 back the controls show, and
  // they stay when each type is hidden; counted after filtering they would vanish, and nothing
  // could be brought back.
  return (
    <>
      {countLinks(sections) >= CONTROLS_THRESHOLD && (
        <ListControls {...{ sections, choice, onChoose }} />
      )}
      {outbound.length + backlinks.length === 0 && (
        <p className="py-6 text-center text-chrome-md text-subtle">
          {t('itemLinks.emptyFiltered')}
        </p>
      )}
      {outbound.length > 0 && (
        <>
          <SectionLabel as="h3" density="panel" className="px-2">
            {t('itemLinks.outbound')}
          </SectionLabel>
          <ItemLinkList rows={outbound} onNavigate={onOpen} onDrill={onFocus} />
        </>
      )}
      {backlinks.length > 0 && (
        <>
          <SectionLabel as="h3" density="panel" className="px-2">
            {t('itemLinks.backlinks')}
          </SectionLabel>
          <ItemLinkList rows={backlinks} onNavigate={onOpen} onDrill={onFocus} />
        </>
      )}
    </>
  )
}

function ListControls(props: Pick<LinkSectionsListProps, 'sections' | 'choice' | 'onChoose'>) {
  const { sections, choice, onChoose } = props
  const t = useT()
  const { hidden, isSorted } = choice
  // Taken from the unfiltered rows, so a hidden type keeps its button. The set keeps the order in
  // which types first appear, links out before links back. With a single type there is nothing to
  // choose between, and no type button is drawn.
  const types = [...new Set([...sections.outbound, ...sections.backlinks].map(row => row.type))]
  return (
    <div className="flex items-center gap-1 pt-3">
      {types.length > 1 &&
        types.map(type => {
          // The button is pressed while its type is shown, and a click flips that type alone.
          const isHidden = hidden.includes(type)
          return (
            <Button
              key={type}
              size="xs"
              className={cn('px-2 text-chrome-xs', isHidden && 'line-through')}
              aria-pressed={!isHidden}
              onClick={() =>
                onChoose({
                  ...choice,
                  hidden: isHidden ? hidden.filter(each => each !== type) : [...hidden, type],
                })
              }
            >
              {t(TYPE_LABELS[type])}
            </Button>
          )
        })}
      <Tip content={t('itemLinks.sortByTitle')}>
        <Button
          size="xs"
          className="ml-auto px-2 text-chrome-xs"
          aria-pressed={isSorted}
          onClick={() => onChoose({ ...choice, isSorted: !isSorted })}
        >
          {t('itemLinks.sortAzLabel')}
        </Button>
      </Tip>
    </div>
  )
}

/**
 * The filter yields a new array, so sorting in place leaves the rows of the graph untouched.
 * Unsorted rows keep the order in which they came.
 */
function chosenRows(rows: readonly LinkListRow[], { hidden, isSorted }: ListChoice): LinkListRow[] {
  const shown = rows.filter(row => !hidden.includes(row.type))
  return isSorted ? shown.sort((a, b) => BY_TITLE.compare(a.title, b.title)) : shown
}

const BY_TITLE = collator('ru')

// Stands in the middle in place of the connections.
export function ConnectionsNotice({ text, children }: { text: string; children?: ReactNode }) {
  // The status role lets screen readers announce the notice when it takes the place of the
  // content.
  return (
    <div
      role="status"
      className="flex flex-1 flex-col items-center justify-center gap-2 p-6 text-center"
    >
      <Waypoints aria-hidden size={ICON_LG} className="text-subtle" />
      <p className="text-chrome-md">{text}</p>
      {children}
    </div>
  )
}
