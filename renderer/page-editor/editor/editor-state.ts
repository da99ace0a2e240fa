import type { Node } from 'prosemirror-model'
import { EditorState, type Plugin } from 'prosemirror-state'
import { columnResizing } from 'prosemirror-tables'
import { shapesPastePlugin } from '../arriving/pasted-shapes'
import { arrivalPlugins } from '../arriving/plugins'
import { enterCodeBlockPlugin } from '../blocks/code/enter-code-block'
import { uncoverChangesPlugin } from '../blocks/code/maximize'
import { layoutCellSelectionPlugin } from '../blocks/layout/layout-cell-selection'
import { type NoteSlashCommand, slashMenuPlugin } from '../blocks/slash-menu'
import { blankPlaceholderPlugin } from '../core/blank-placeholder'
import { leaveFold, openedDocument, replaceNodeSelectionWithCaret } from '../core/document-rules'
import { invariantsPlugin } from '../core/invariants'
import { gapCursorPlugin } from '../core/own-carets'
import { selectedBlocksPlugin } from '../core/selected-blocks'
import { historyFlashPlugin } from '../history/history-flash'
import { acrossCellsPlugin } from '../input/across-cells'
import { anchorPlacesPlugin } from '../input/anchor-places'
import { defaultFontSizePlugin } from '../input/default-font-size'
import { buildEditorKeymap, extendedKeymapPlugin, type HistoryKeymap } from '../input/editor-keymap'
import { buildInputRules } from '../input/input-rules'
import { missedClipboardPlugin } from '../input/missed-clipboard'
import { missingPartsPlugin } from '../input/missing-parts'
import { paperLookPlugin } from '../input/paper-look'
import {
  dropBarPlugin,
  linkPastePlugin,
  listPastePlugin,
  pastePlugin,
  putPastedPlugin,
  tablePastePlugin,
} from '../input/paste-plugins'
import { pasteSuggestionPlugin } from '../input/paste-suggestion'
import { activationPlugin, checklistPlugin, controlKeysPlugin } from '../input/pointer'
import { typeOverBlocksPlugin } from '../input/type-over-blocks'
import { autoPairSkipPlugin } from '../input/typography'
import { unreachedBlocksPlugin } from '../input/unreached-blocks'
import { zelkoraLinkPlugin } from '../links/item-link-plugin'
import type { ResolveRef } from '../links/linkify'
import { contextSnapshotPlugin, type RichContextCapture } from '../menu/context-snapshot'
import { scrollPlugin, scrollWithoutCursorPlugin } from '../navigation/scroll-plugins'
import { type SessionRestore, sessionPlugin } from '../navigation/session-plugin'
import { searchMarksPlugin } from '../search/search-marks'
import { tableChromePlugin } from '../tables/chrome/chrome-plugin'
import { tableInsertHandlePlugin } from '../tables/chrome/insert-handle-plugin'
import { tableNumberFormatPlugin } from '../tables/chrome/number-display-plugin'
import { zelkoraTableResizeHoverPlugin } from '../tables/chrome/resize-hover-plugin'
import { tableRowDragPlugin } from '../tables/chrome/row-drag-plugin'
import { tableSelectThresholdPlugin } from '../tables/chrome/select-threshold-plugin'
import { showColumnsPlugin } from '../tables/chrome/show-columns'
import { ZelkoraTableView } from '../tables/chrome/table-view'
import { cellKeysPlugin } from '../tables/commands/cell-keys-plugin'
import { lastRowPlugin } from '../tables/commands/last-row'
import { shownSelectionPlugin } from '../tables/commands/shown-selection'
import { tableEditingPlugin } from '../tables/commands/table-editing'
import { tableFeaturesPlugin } from '../tables/contents/filter-plugin'
import { TABLE_COL_MIN_WIDTH } from '../tables/contents/table-attrs'
import { tableContextMenuPlugin } from '../tables/menus/summary-menu-plugin'
import type { TableRequest } from '../tables/menus/table-requests'

// On both sides of a border between columns.
const COLUMN_BORDER_PX = 3

export interface ZelkoraEditorStateOptions {
  doc: Node
  baseFontPx: number
  // Asked at every key: a setting applies to pages that are open.
  isTypographyEnabled(): boolean
  onChecklistChange(): void
  historyKeymap: HistoryKeymap
  itemId: string | null
  // Opens the page where it was left.
  sessionRestore: SessionRestore | false
  getScrollContainer(): HTMLElement | null
  resolveRef: ResolveRef
  onContextSnapshot(capture: RichContextCapture): void
  onTableRequest(request: TableRequest): void
  getSlashCommands(): readonly NoteSlashCommand[]
}

export function createZelkoraEditorState(options: ZelkoraEditorStateOptions): EditorState {
  const state = EditorState.create({ doc: openedDocument(options.doc), plugins: plugins(options) })
  // A page that begins with a picture would open with the picture selected, and the first
  // key would replace it.
  const tr = replaceNodeSelectionWithCaret(state.tr)
  leaveFold(tr)
  return tr.docChanged || tr.selectionSet ? state.apply(tr) : state
}

// The first that takes an event keeps it from the others, so the order counts:
// - an open menu comes before all that arrows, Tab and Enter do in the text;
// - the borders between columns come before the cells: a press on one widens a column;
// - the totals of a table and what is under a menu come before table editing too, which takes
//   every press for the beginning of a selection;
// - what places a grid into cells comes before table editing, which would copy it into each;
// - selecting up and down comes before the cells: text in one is selected before cells are;
// - typing over a closing quote comes before the rules, which would make a second pair;
// - the keymap comes last: whoever has a better use for a key gets it first.
function plugins(options: ZelkoraEditorStateOptions): Plugin[] {
  const { isTypographyEnabled, itemId, getScrollContainer } = options
  return [
    slashMenuPlugin(options.getSlashCommands),
    enterCodeBlockPlugin(),
    uncoverChangesPlugin(),
    gapCursorPlugin(),
    dropBarPlugin(),
    zelkoraTableResizeHoverPlugin(COLUMN_BORDER_PX),
    columnResizing({
      handleWidth: COLUMN_BORDER_PX,
      defaultCellMinWidth: TABLE_COL_MIN_WIDTH,
      View: ZelkoraTableView,
    }),
    tableSelectThresholdPlugin(),
    contextSnapshotPlugin(options.onContextSnapshot),
    tableContextMenuPlugin(options.onTableRequest),
    tablePastePlugin(),
    extendedKeymapPlugin(),
    cellKeysPlugin(),
    lastRowPlugin(),
    tableEditingPlugin(),
    showColumnsPlugin(),
    layoutCellSelectionPlugin(),
    invariantsPlugin(),
    anchorPlacesPlugin(),
    historyFlashPlugin(),
    scrollPlugin(getScrollContainer),
    activationPlugin(),
    acrossCellsPlugin(),
    typeOverBlocksPlugin(),
    unreachedBlocksPlugin(),
    autoPairSkipPlugin(isTypographyEnabled),
    buildInputRules(isTypographyEnabled),
    blankPlaceholderPlugin(),
    selectedBlocksPlugin(),
    searchMarksPlugin(),
    defaultFontSizePlugin(options.baseFontPx),
    ...(itemId ? [sessionPlugin(itemId, getScrollContainer, options.sessionRestore)] : []),
    scrollWithoutCursorPlugin(getScrollContainer),
    missedClipboardPlugin(),
    shapesPastePlugin(itemId),
    linkPastePlugin(),
    listPastePlugin(),
    missingPartsPlugin(itemId),
    pastePlugin(),
    paperLookPlugin(),
    pasteSuggestionPlugin(itemId),
    zelkoraLinkPlugin(itemId, options.resolveRef),
    checklistPlugin(options.onChecklistChange),
    controlKeysPlugin(),
    ...(itemId ? arrivalPlugins(itemId, getScrollContainer) : []),
    putPastedPlugin(),
    tableFeaturesPlugin(),
    shownSelectionPlugin(),
    tableNumberFormatPlugin(),
    tableChromePlugin(options.onTableRequest),
    tableInsertHandlePlugin(),
    tableRowDragPlugin(),
    buildEditorKeymap(options.historyKeymap),
  ]
}
