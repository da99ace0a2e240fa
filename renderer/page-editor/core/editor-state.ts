import { dropCursor } from 'prosemirror-dropcursor'
import { gapCursor } from 'prosemirror-gapcursor'
import type { Node } from 'prosemirror-model'
import { EditorState, type Plugin } from 'prosemirror-state'
import { tableEditing } from 'prosemirror-tables'
import { enterCodeBlockPlugin } from '../blocks/code/enter-code-block'
import { layoutCellSelectionPlugin } from '../blocks/layout/layout-cell-selection'
import { historyFlashPlugin } from '../history/history-flash'
import { imagePlugins } from '../images/image-plugins'
import { acrossCellsPlugin, behindFramesPlugin } from '../input/across-cells'
import { defaultFontSizePlugin } from '../input/default-font-size'
import { buildEditorKeymap, extendedKeymapPlugin, type HistoryKeymap } from '../input/editor-keymap'
import { buildInputRules } from '../input/input-rules'
import { paperLookPlugin } from '../input/paper-look'
import {
  linkPastePlugin,
  listPastePlugin,
  pastePlugin,
  tablePastePlugin,
} from '../input/paste-plugins'
import { pasteSuggestionPlugin } from '../input/paste-suggestion'
import { activationPlugin, checklistPlugin } from '../input/pointer'
import { typeOverBlocksPlugin } from '../input/type-over-blocks'
import { autoPairSkipPlugin } from '../input/typography'
import { zelkoraLinkPlugin } from '../links/item-link-plugin'
import type { ResolveRef } from '../links/linkify'
import { contextSnapshotPlugin, type RichContextCapture } from '../menu/context-snapshot'
import {
  scrollPlugin,
  scrollWithoutCursorPlugin,
  sessionPlugin,
} from '../navigation/scroll-plugins'
import { type NoteSlashCommand, slashMenuPlugin } from '../navigation/slash-menu'
import { searchMarksPlugin } from '../search/search-marks'
import { showColumnsPlugin } from '../tables/show-columns'
import { blankPlaceholderPlugin } from './blank-placeholder'
import { replaceNodeSelectionWithCaret } from './document-rules'
import { invariantsPlugin } from './invariants'
import { selectedBlocksPlugin } from './selected-blocks'

export interface ZelkoraEditorStateOptions {
  doc: Node
  baseFontPx: number
  // Asked at every key: a setting applies to pages that are open.
  isTypographyEnabled(): boolean
  onChecklistChange(): void
  historyKeymap: HistoryKeymap
  itemId: string | null
  // Opens the page where it was left.
  sessionRestore: boolean
  getScrollContainer(): HTMLElement | null
  resolveRef: ResolveRef
  onContextSnapshot(capture: RichContextCapture): void
  getSlashCommands(): readonly NoteSlashCommand[]
}

export function createZelkoraEditorState(options: ZelkoraEditorStateOptions): EditorState {
  const state = EditorState.create({ doc: options.doc, plugins: plugins(options) })
  // A page that begins with a picture would open with the picture selected, and the first
  // key would replace it.
  const tr = replaceNodeSelectionWithCaret(state.tr)
  return tr.docChanged || tr.selectionSet ? state.apply(tr) : state
}

// The first that takes an event keeps it from the others, so the order counts:
// - what places a grid into cells comes before table editing, which would copy it into each;
// - typing over a closing quote comes before the rules, which would make a second pair;
// - the keymap comes last: whoever has a better use for a key gets it first.
function plugins(options: ZelkoraEditorStateOptions): Plugin[] {
  const { isTypographyEnabled, itemId, getScrollContainer } = options
  return [
    enterCodeBlockPlugin(),
    gapCursor(),
    dropCursor({ color: 'var(--color-accent)', width: 2 }),
    contextSnapshotPlugin(options.onContextSnapshot),
    behindFramesPlugin(),
    tablePastePlugin(),
    // Otherwise a table that was selected to be deleted would only be emptied.
    tableEditing({ allowTableNodeSelection: true }),
    showColumnsPlugin(),
    layoutCellSelectionPlugin(),
    invariantsPlugin(),
    historyFlashPlugin(),
    scrollPlugin(getScrollContainer),
    activationPlugin(),
    acrossCellsPlugin(),
    typeOverBlocksPlugin(),
    autoPairSkipPlugin(isTypographyEnabled),
    buildInputRules(isTypographyEnabled),
    blankPlaceholderPlugin(),
    selectedBlocksPlugin(),
    searchMarksPlugin(),
    defaultFontSizePlugin(options.baseFontPx),
    ...(itemId ? [sessionPlugin(itemId, getScrollContainer, options.sessionRestore)] : []),
    extendedKeymapPlugin(),
    scrollWithoutCursorPlugin(getScrollContainer),
    linkPastePlugin(),
    listPastePlugin(),
    pastePlugin(),
    paperLookPlugin(),
    pasteSuggestionPlugin(itemId),
    zelkoraLinkPlugin(options.resolveRef),
    checklistPlugin(options.onChecklistChange),
    ...(itemId ? imagePlugins(itemId, getScrollContainer) : []),
    slashMenuPlugin(options.getSlashCommands),
    buildEditorKeymap(options.historyKeymap),
  ]
}
