/*
 * Shows one item's page in the tab editor outside a workspace pane, without header, page actions
 * or a choice of width. The tab's frame and the lock state decide whether the editor is mounted;
 * the ref to the live editor is shared by the hooks, the margin click and the editor, which fills
 * it.
 */
import { useRef } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useAppStore } from '../../shell'
import { useEditorStore } from '../editor-store'
import { useIsMasked } from '../item-lock-store'
import { tabOf } from '../state'
import type { EditorStats } from './editor-stats'
import type { LiveEditor } from './live-editor'
import { LockedPageNotice } from './locked-page-notice'
import { useFlushBeforeMasking, usePaneApi } from './pane-effects'
import { TabEditor } from './tab-editor'
import { useTextPageReveal } from './text-page-state'
import { focusFromMargin, frameOf } from './workspace-pane'

interface SidePageProps {
  itemId: string
  onStatsChange(stats: EditorStats): void
}

// The page at the side of board and calendar, in the same editor as in a pane. To be keyed by its
// item.
export function SidePage({ itemId, onStatsChange }: SidePageProps) {
  // The shallow comparison keeps the former frame while its fields are equal, so a store change
  // that leaves them alone draws nothing anew.
  const tab = useEditorStore(useShallow(state => frameOf(tabOf(state, itemId))))
  const isMasked = useIsMasked(itemId)
  const spellcheck = useAppStore(state => state.spellcheckEnabled)
  const live = useRef<LiveEditor | null>(null)
  // Undefined while the tab is missing, still loading or masked, and then no editor is mounted.
  const shown = tab?.loading || isMasked ? undefined : tab
  usePaneApi('side', live)
  useFlushBeforeMasking(itemId, live)
  useTextPageReveal(shown, live)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys go to the editor itself
    <div
      className="relative min-h-0 flex-1 bg-surface"
      onMouseDown={event => focusFromMargin(event, live.current?.handle)}
    >
      {isMasked && <LockedPageNotice itemId={itemId} />}
      {shown && (
        <TabEditor
          key={shown.viewMode}
          tab={shown}
          live={live}
          hasHeader={false}
          hasPageActions={false}
          layoutWidth="column"
          spellcheck={spellcheck}
          onStatsChange={onStatsChange}
        />
      )}
    </div>
  )
}
