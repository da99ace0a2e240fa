import { useAppStore } from '../../shell'
import { useEditorStore } from '../editor-store'
import { otherPane, type PaneId } from '../panes'
import { tabOf } from '../state'

// The editors on screen hold text that their tabs don't have yet. Each pane registers how
// to get at it.
export interface PaneApi {
  // Hands all that the live editor holds over to its tab (`updateTabBody`), at once, and
  // throws when the editor can't be read. The tab may be marked saved right after: the
  // next edit must be told of anew (`markTabPendingEdit`), or nobody would save it.
  flushToStore(): void
  // Gives its editor the keyboard.
  focus?(place?: WritingPlace): void
}

// Where one goes on, if not where one was: at the end, on a page just made; or at the caret alone,
// since the next letter would replace what is selected.
export type WritingPlace = 'end' | 'caret'

// The page at the side of board and calendar is written like one in a pane.
export type EditorPlace = PaneId | 'side'

// Why panes couldn't be read, in the order in which they were asked.
export type PaneFailures = ReadonlyMap<EditorPlace, unknown>

const panes = new Map<EditorPlace, PaneApi>()

export function registerPaneApi(pane: EditorPlace, api: PaneApi | null): void {
  if (api) panes.set(pane, api)
  else panes.delete(pane)
}

// For what stood beside the page and is done, such as the field of a tab's title.
export function focusActivePage(place?: WritingPlace): void {
  panes.get(useEditorStore.getState().focusedPane)?.focus?.(place)
}

export function focusSidePage(place?: WritingPlace): void {
  panes.get('side')?.focus?.(place)
}

export function flushPanes(): PaneFailures {
  const failures = new Map<EditorPlace, unknown>()
  for (const [pane, api] of panes) {
    try {
      api.flushToStore()
    } catch (error) {
      failures.set(pane, error)
    }
  }
  return failures
}

export function flushAllPanes(): void {
  for (const error of flushPanes().values()) throw error
}

// The pane that shows the tab.
function paneOfTab(itemId: string): EditorPlace | null {
  const { activeTabId, otherPaneActiveTabId, focusedPane } = useEditorStore.getState()
  if (itemId === useAppStore.getState().selectedItemId) return 'side'
  if (itemId === activeTabId) return focusedPane
  return itemId === otherPaneActiveTabId ? otherPane(focusedPane) : null
}

// Only what is on screen can hold more than its tab.
export function flushPaneOf(itemId: string): void {
  const pane = paneOfTab(itemId)
  if (pane) panes.get(pane)?.flushToStore()
}

// Whether an unreadable editor may hold text of this tab. A tab behind another one has no
// editor: what it holds is complete and can be saved, whatever happens in the panes.
export function flushFailureClaim(
  itemId: string,
  failures: PaneFailures,
): { error: unknown } | null {
  const pane = paneOfTab(itemId)
  if (!pane || failures.size === 0) return null
  if (failures.has(pane)) return { error: failures.get(pane) }
  return panes.has(pane) ? null : { error: [...failures.values()][0] }
}

export function flushFailureTouchesTab(itemId: string): boolean {
  return Boolean(tabOf(useEditorStore.getState(), itemId)?.dirty) || paneOfTab(itemId) !== null
}

// The user's gesture doesn't happen: it would have taken an editor away whose text can't
// be read.
export class PaneFlushRefusedError extends Error {
  override name = 'PaneFlushRefusedError'

  constructor(cause: unknown) {
    super('Слив живого редактора сорвался — жест отменён', { cause })
  }
}
