/*
 * A dialog shows the links of one item and lets the user walk along them. The walk is
 * `connectionsPath` in the app store: the dialog is open while it has entries, and its last entry
 * is the item in focus. Stepping on or back changes the path, which makes `useLinkGraph` load for
 * the new item, and title and content follow. Opening an item ends the walk and leaves the dialog.
 */
import { ArrowLeft, List, type LucideIcon, Network, Waypoints, X } from 'lucide-react'
import { useId, useRef, useState } from 'react'
import type { LinkGraph } from '../../shared/items/lists'
import { itemById, useItemsStore } from '../items'
import { useAppStore } from '../shell'
import { Button, ICON_MD, ICON_SM, ModalShell, SegmentedControl, Tip, useT } from '../ui'
import { runWithoutCapture } from '../workspace'
import { ConnectionsNotice, type ConnectionsView, ItemLinksContent } from './item-links-content'
import { countLinks, linkNodeIcon } from './link-nodes'
import { useLinkGraph } from './use-link-graph'

// Walks from item to item along their links, and back.
export function ConnectionsOverlay() {
  // Yields a boolean, so steps within the walk don't render the shell again, only opening and
  // closing do.
  const isOpen = useAppStore(state => state.connectionsPath.length > 0)
  const titleId = useId()
  return (
    <ModalShell
      open={isOpen}
      onClose={useAppStore.getState().closeConnections}
      closeOnBackdrop
      labelledBy={titleId}
      className="flex h-[min(85vh,760px)] max-w-[64rem] flex-col overflow-hidden p-0"
    >
      <Connections titleId={titleId} />
    </ModalShell>
  )
}

function openNode({ id }: { id: string }): void {
  const { closeConnections, openItem } = useAppStore.getState()
  // What opens is the next place in the history, not the page below.
  runWithoutCapture(closeConnections)
  openItem(id)
}

function Connections({ titleId }: { titleId: string }) {
  const t = useT()
  const path = useAppStore(state => state.connectionsPath)
  // For a path of a, b, c the focus is c and the back button names b. An empty path gives `null`.
  const focusId = path.at(-1) ?? null
  const [view, setView] = useState<ConnectionsView>('graph')
  const { graph, forId, loading, failed } = useLinkGraph(focusId)
  // After a step, the graph at hand may still be that of the item before. Until `forId` has caught
  // up, the title does without the graph and no notice of failure appears, while the old graph
  // stays in view.
  const isSettled = !loading && forId === focusId
  // Without links both views would be empty, so the switch between them is left out.
  const hasLinks = graph !== null && countLinks(graph) > 0

  const header = useRef<HTMLElement>(null)
  const { focusConnections, backConnections, closeConnections } = useAppStore.getState()
  // What was pressed may be gone with the next item: the keyboard stays inside.
  const walk = (step: () => void) => {
    step()
    // Found from the header, which stays mounted while the item and its content change.
    header.current?.closest<HTMLElement>('[role="dialog"]')?.focus()
  }
  // Undefined at the first item, which hides both back buttons. It also makes `path.at(-2)!` below
  // hold, as that is read only when there are two entries or more.
  const goBack = path.length > 1 ? () => walk(backConnections) : undefined
  return (
    <>
      <header
        ref={header}
        className="flex h-12 shrink-0 items-center gap-2 border-surface-border border-b px-3"
      >
        {goBack && <BackButton toId={path.at(-2)!} onClick={goBack} />}
        <FocusTitle id={titleId} focusId={focusId} graph={isSettled ? graph : null} />
        {hasLinks && (
          <SegmentedControl
            ariaLabel={t('connections.viewAria')}
            value={view}
            onChange={setView}
            items={[
              viewChoice('graph', t('connections.graphView'), Network),
              viewChoice('list', t('connections.listView'), List),
            ]}
          />
        )}
        <Tip content={t('connections.close')}>
          <Button size="sm" aria-label={t('connections.close')} onClick={closeConnections}>
            <X aria-hidden size={ICON_MD} />
          </Button>
        </Tip>
      </header>
      {isSettled && !graph ? (
        <ConnectionsNotice text={t(failed ? 'connections.loadFailed' : 'connections.unavailable')}>
          {goBack && (
            <Button variant="outline" size="sm" className="px-2.5" onClick={goBack}>
              <ArrowLeft aria-hidden size={ICON_SM} />
              {t('connections.back')}
            </Button>
          )}
        </ConnectionsNotice>
      ) : (
        graph && (
          <ItemLinksContent
            graph={graph}
            view={view}
            onFocus={id => walk(() => focusConnections(id))}
            onOpen={openNode}
          />
        )
      )}
    </>
  )
}

/**
 * The choices show an icon alone, so the label serves as the accessible name and as the tip.
 */
function viewChoice(id: ConnectionsView, label: string, Icon: LucideIcon) {
  return { id, ariaLabel: label, tip: label, icon: <Icon aria-hidden size={ICON_SM} /> }
}

function BackButton({ toId, onClick }: { toId: string; onClick(): void }) {
  const t = useT()
  // An item that is not loaded, or has an empty title, gets the plain tip without a name.
  const title = useItemsStore(state => itemById(state.items, toId)?.title)
  return (
    <Tip content={title ? t('connections.backTo', { title }) : t('connections.back')}>
      <Button size="sm" aria-label={t('connections.back')} onClick={onClick}>
        <ArrowLeft aria-hidden size={ICON_MD} />
      </Button>
    </Tip>
  )
}

interface FocusTitleProps {
  id: string
  focusId: string | null
  // Null until that of the item is there.
  graph: LinkGraph | null
}

function FocusTitle({ id, focusId, graph }: FocusTitleProps) {
  const t = useT()
  const loadedTitle = useItemsStore(state => itemById(state.items, focusId)?.title)
  // The graph names its own centre, so the title fits the graph even without asking the items
  // store.
  const node = graph?.nodes.find(each => each.id === graph.center)
  // The graph's title goes before the one in the store, which fills in while the graph loads. If
  // neither knows the item this is `undefined`, and the heading becomes plain text instead of a
  // button that opens it.
  const knownTitle = node?.title ?? loadedTitle
  // `||` also catches a title of blanks: "  " is trimmed to nothing and shown as untitled, yet it
  // counts as known and can still be opened.
  const title = knownTitle?.trim() || t('connections.untitled')
  const Icon = node ? linkNodeIcon(node) : Waypoints
  return (
    <div className="flex min-w-0 flex-1 items-center gap-2">
      <Icon aria-hidden size={ICON_MD} className="ml-1 shrink-0 text-muted" />
      <h2 id={id} className="min-w-0 truncate font-strong text-chrome-lg">
        {focusId === null || knownTitle === undefined ? (
          title
        ) : (
          <Tip content={t('connections.openDocument')}>
            <button
              type="button"
              className="max-w-full truncate rounded-sm align-bottom hover:text-accent"
              onClick={() => openNode({ id: focusId })}
            >
              {title}
            </button>
          </Tip>
        )}
      </h2>
      {graph && (
        <span className="shrink-0 text-chrome-md text-subtle tabular-nums">
          · {countLinks(graph)}
        </span>
      )}
    </div>
  )
}
