import { type RefObject, useCallback, useLayoutEffect, useMemo, useRef } from 'react'
import type { ItemLayoutWidth } from '../../../shared/records'
import { useConvertBusyStore } from '../../shell'
import { passUndo } from '../../ui'
import { useEditorStore } from '../editor-store'
import { offerKeyboard } from '../keyboard/awaited-page'
import { tabOf } from '../state'
import type { ViewMode } from '../tab-record'
import { type EditorStats, EMPTY_EDITOR_STATS } from './editor-stats'
import { type ItemEditorHandle, itemEditorOf } from './item-editors'
import { acceptsDiagramEmission, type LiveEditor } from './live-editor'
import { PageHeaderBlock } from './page-header'
import { PaneActions } from './pane-chrome'
import { undoCacheOf } from './undo-cache-of'
import type { TabFrame } from './workspace-pane'
import './page.css'

export interface TabEditorProps {
  tab: TabFrame
  live: RefObject<LiveEditor | null>
  // The item's title and dates stand above the text.
  hasHeader: boolean
  hasPageActions: boolean
  layoutWidth: ItemLayoutWidth
  spellcheck: boolean
  onStatsChange(stats: EditorStats): void
}

// The editor of one tab. To be keyed by the item and its canvas: what it is told late belongs to the
// text it was mounted with.
export function TabEditor(props: TabEditorProps) {
  const { tab, live, hasHeader, hasPageActions, layoutWidth, spellcheck, onStatsChange } = props
  const { itemId, viewMode, diagramBodyEpoch: epoch } = tab
  const body = useEditorStore(state => tabOf(state, itemId)?.body ?? '')
  const language = useEditorStore(state => tabOf(state, itemId)?.language ?? 'markdown')
  const isConverting = useConvertBusyStore(state => state.count > 0)
  const undoCache = useMemo(() => undoCacheOf(itemId), [itemId])

  // Of the scene that the canvas shows.
  const shownEpoch = useRef(epoch)
  useLayoutEffect(() => {
    shownEpoch.current = epoch
  }, [epoch])
  const lastScene = useRef<string>(null)
  const take = useCallback(
    (body: string) => {
      const now = tabOf(useEditorStore.getState(), itemId)
      if (now?.viewMode !== viewMode) return
      if (viewMode === 'diagram') {
        if (!acceptsDiagramEmission(now, shownEpoch.current, lastScene.current)) return
        lastScene.current = body
      }
      useEditorStore.getState().updateTabBody(itemId, body)
    },
    [itemId, viewMode],
  )
  const noteEdit = useCallback(() => {
    // For texts and drawings. The steps of a rich page are told by its history.
    passUndo()
    useEditorStore.getState().markTabPendingEdit(itemId)
  }, [itemId])
  const registerHandle = useCallback(
    (handle: ItemEditorHandle | null) => {
      const former = live.current?.handle
      live.current = handle && { handle, take }
      if (handle) {
        if (leftCaret?.itemId === itemId) handle.setCaretBehind?.(leftCaret.text)
        leftCaret = null
        offerKeyboard(handle)
      } else if (former && hasOtherForm(itemId, viewMode)) {
        leftCaret = { itemId, text: former.textBeforeCaret?.() ?? '' }
      }
    },
    [live, take, itemId, viewMode],
  )
  useLayoutEffect(() => () => onStatsChange(EMPTY_EDITOR_STATS), [onStatsChange])
  // The text changes while one writes; what stands around it is not drawn anew for that.
  const header = useMemo(
    () =>
      hasHeader ? (
        <PageHeaderBlock itemId={itemId} onLeave={place => live.current?.handle.focus(place)} />
      ) : (
        <div className="h-4" />
      ),
    [hasHeader, itemId, live],
  )
  const pageActions = useMemo(
    () => hasPageActions && <PaneActions itemId={itemId} />,
    [hasPageActions, itemId],
  )

  const Editor = itemEditorOf(viewMode)?.component
  if (!Editor) return null
  return (
    <Editor
      itemId={itemId}
      body={body}
      language={language}
      editable={!isConverting}
      onChange={take}
      onPendingEdit={noteEdit}
      onStatsChange={onStatsChange}
      registerHandle={registerHandle}
      undoCache={undoCache}
      layoutWidth={layoutWidth}
      spellcheck={spellcheck}
      header={header}
      pageActions={pageActions}
    />
  )
}

// From the editor of a page to the one for its new form, which comes in the same moment.
let leftCaret: { itemId: string; text: string } | null = null

function hasOtherForm(itemId: string, viewMode: ViewMode): boolean {
  const tab = tabOf(useEditorStore.getState(), itemId)
  return tab !== undefined && tab.viewMode !== viewMode
}
