/*
 * Shows a document in its pane, either as a written page with its tools or as its source. The
 * written page gets its session from PageEditor through a ref, and layout effects tie that session
 * to the pane: its handle, what can be dropped on it, arriving files, and its place as the active
 * editor. Each tie is undone when the session or the item changes. Format and history come up from
 * the editor into state and go down to the toolbar, while changes of the text go straight to the
 * caller's props.
 */
import { FileCode2, Search } from 'lucide-react'
import { memo, useCallback, useLayoutEffect, useMemo, useState } from 'react'
import { itemById, useItemsStore, usePageActionsStore } from '../../items'
import { useAppStore } from '../../shell'
import { FilesBelowPage } from '../../transfer'
import { type AnchorRect, cn, PAINTED_APART, showFocusedWhole, useT } from '../../ui'
import { type ItemEditorProps, saveItemFields, tabOf, useEditorStore } from '../../workspace'
import { takePageFiles } from '../arriving/files'
import { EmbedPicker } from '../blocks/embeds/embed-picker'
import { SlashMenu } from '../blocks/slash-menu-list'
import { insertDiagramEmbed } from '../commands'
import { EMPTY_ACTIVE_FORMAT, NOTE_BASE_FONT_PX } from '../core/active-format'
import { registerNoteEditorEmbedTarget, registerNoteEditorSurface } from '../drag/note-editor-drop'
import { setCaretBehind, textBeforeCaret } from '../editor/caret-words'
import type { EditorSession } from '../editor/editor-session'
import { PageEditor } from '../editor/page-editor'
import { copyHeadingLink } from '../links/block-links'
import { LinkOverlays, type LinkPopoverState } from '../links/link-overlays'
import { useContextSurface } from '../menu/use-context-surface'
import { goToLastField } from '../navigation/block-caret'
import { NoteOutline } from '../navigation/outline-host'
import { useAnchorReveal } from '../navigation/use-anchor-reveal'
import { SearchBar } from '../search/search-bar'
import { type NoteSearch, useNoteSearch } from '../search/use-note-search'
import { NoteTableToolbar } from '../tables/menus/table-menu'
import { TableOverlays } from '../tables/menus/table-overlays'
import { InsertMenu } from '../toolbar/insert-menu'
import { NoteToolbar, type NoteToolbarProps } from '../toolbar/note-toolbar'
import { Rule, ToolButton } from '../toolbar/toolbar-parts'
import { useToolbarLevel } from '../toolbar/use-toolbar-level'
import { setActiveRichEditor } from './active-rich-editor'
import { SourceView } from './source-view'

// A document in its pane.
export function RichPage(props: ItemEditorProps) {
  const { itemId } = props
  // The wish to see the source arrives through a store, because the button for it can stand
  // elsewhere. It is a one-time signal; what is shown is kept in isSource.
  const isWanted = usePageActionsStore(state => state.viewSourceItemId === itemId)
  const [isSource, setIsSource] = useState(false)
  useLayoutEffect(() => {
    if (!isWanted) return
    // Taken back at once, so that isWanted turns false. If it stayed true, the effect would not
    // run again, and a second request after closing the source would go unnoticed.
    usePageActionsStore.getState().clearViewSource()
    setIsSource(true)
  }, [isWanted])
  // The two are different components in one place, so a switch unmounts the one before. The
  // editor's session ends with it, and SourceView writes its changes as it goes.
  return isSource ? (
    <SourceView {...props} onClose={() => setIsSource(false)} />
  ) : (
    <WrittenPage {...props} />
  )
}

// Its tools, and the page below them.
function WrittenPage(props: ItemEditorProps) {
  const { itemId, body, editable, registerHandle } = props
  // State and not a plain ref: the editor hands its session over once it is mounted, and that has
  // to draw the tools and run the effects below. It is null until then, and again when the editor
  // goes.
  const [session, setSession] = useState<EditorSession | null>(null)
  const [history, setHistory] = useState({ canUndo: false, canRedo: false })
  const [format, setFormat] = useState(EMPTY_ACTIVE_FORMAT)
  const [baseFontPx, setBaseFontPx] = useState(() => storedFontPx(itemId))
  const [picker, setPicker] = useState<EmbedRequest | null>(null)
  const closePicker = useCallback(() => setPicker(null), [])

  useLayoutEffect(() => {
    if (!session) return
    // The functions ask the session when they are called, so a caller gets the text as it is then,
    // not as it was at registration.
    registerHandle({
      itemId,
      readBody: () => session.getValue(),
      focus: place => {
        // The session takes the focus itself when goToLastField reports that it did not place the
        // caret.
        if (!goToLastField(session.view, place)) session.focus(place)
      },
      focusAtPoint: (x, y) => session.focusAtClientPoint(x, y),
      textBeforeCaret: () => textBeforeCaret(session.view),
      // The editor first goes where the caret stood when the page was last a document.
      setCaretBehind: text => queueMicrotask(() => setCaretBehind(session.view, text)),
    })
    // Otherwise the pane would go on calling into a session that is gone.
    return () => registerHandle(null)
  }, [session, itemId, registerHandle])

  // A diagram dragged here from the tree goes to the cursor.
  useLayoutEffect(() => {
    if (!session) return
    const { view } = session
    registerNoteEditorSurface(itemId, () => [view.dom.closest('[data-note-editor-surface]')])
    // A page that can't be edited still registers its surface, but takes no diagram.
    if (editable) {
      registerNoteEditorEmbedTarget(itemId, ({ diagramId }) => insertDiagramEmbed(view, diagramId))
    }
    // Runs before the effect does so again, for instance when editable changes, so it clears the
    // old entries and not the new ones. Clearing a target that was not registered covers the
    // read-only case.
    return () => {
      registerNoteEditorSurface(itemId, null)
      registerNoteEditorEmbedTarget(itemId, null)
    }
  }, [session, itemId, editable])

  // What takePageFiles returns becomes the cleanup of the effect.
  useLayoutEffect(() => (session ? takePageFiles(session) : undefined), [session])

  // The selector gives a boolean, so the page is drawn again when it comes to the front or leaves
  // it, not at every change of the tabs.
  const isInFront = useEditorStore(
    ({ activeTabId, editorMinimized }) => activeTabId === itemId && !editorMinimized,
  )
  useLayoutEffect(() => {
    if (!session || !isInFront) return
    setActiveRichEditor(session)
    // When the front passes from one page to another in the same commit, React runs this cleanup
    // before the other page's effect, so the null does not wipe out the session that has just been
    // set.
    return () => setActiveRichEditor(null)
  }, [session, isInFront])

  // The size of a page is kept with it. An open page has it in any case.
  const keepFontPx = useCallback(
    (px: number) => {
      // The new size shows at once, and the saving isn't waited for.
      setBaseFontPx(px)
      // The usual size is stored as null, which storedFontPx turns back into NOTE_BASE_FONT_PX.
      // Such a page therefore follows the constant if that changes, while any other number stays
      // as chosen.
      const kept = px === NOTE_BASE_FONT_PX ? null : px
      void saveItemFields(itemId, { base_font_size_px: kept })
    },
    [itemId],
  )

  return (
    <div className="flex h-full flex-col" data-editor-keys>
      {session && (
        <PageTools
          key={session.itemId}
          session={session}
          format={format}
          history={history}
          baseFontPx={baseFontPx}
          onBaseFontChange={keepFontPx}
          pageActions={props.pageActions}
        />
      )}
      <PageEditor
        key={itemId}
        ref={setSession}
        itemId={itemId}
        value={body}
        fillHeight
        className="min-h-0 flex-1"
        layoutWidth={props.layoutWidth}
        baseFontPx={baseFontPx}
        editable={editable}
        spellcheck={props.spellcheck}
        undoCache={props.undoCache}
        headerSlot={props.header}
        onChange={props.onChange}
        onPendingEditChange={isPending => isPending && props.onPendingEdit()}
        onStatsChange={props.onStatsChange}
        onHistoryStateChange={setHistory}
        onActiveFormatChange={setFormat}
        blockActions={{
          // The place of the caret is measured when the picker is asked for, and is not updated
          // while it is open. Before there is a session the action does nothing.
          diagram: () => session && setPicker({ kind: 'diagram', anchor: caretRect(session) }),
          page: () => session && setPicker({ kind: 'page', anchor: caretRect(session) }),
        }}
        overlays={opened => <PageOverlays session={opened} />}
      />
      {session && picker && <EmbedPicker {...picker} session={session} onClose={closePicker} />}
      <PageFiles key={`files of ${itemId}`} itemId={itemId} />
    </div>
  )
}

interface EmbedRequest {
  kind: 'diagram' | 'page'
  anchor: AnchorRect
}

/**
 * A caret has no width, so the rectangle is a vertical line: with left at 120, right is 120 too.
 * The head is the end of the selection that moves, which is where the user is looking. The
 * coordinates are those of the viewport.
 */
function caretRect({ view }: EditorSession): AnchorRect {
  const { left, top, bottom } = view.coordsAtPos(view.state.selection.head)
  return { left, top, bottom, right: left, width: 0 }
}

// Those that the stored text doesn't show.
function PageFiles({ itemId }: { itemId: string }) {
  // Goes by the text as last saved, not by what is being typed, so the list below the page changes
  // with a save. Without a tab the text counts as empty.
  const body = useEditorStore(state => tabOf(state, itemId)?.savedBody ?? '')
  const extractHidden = useItemsStore(state => itemById(state.items, itemId)?.locked ?? false)
  // Keeps the same object while neither value changes, so that FilesBelowPage isn't given a new
  // one at every draw.
  const rich = useMemo(() => ({ body, extractHidden }), [body, extractHidden])
  return <FilesBelowPage itemId={itemId} rich={rich} />
}

/**
 * Reads the store once without subscribing. A missing item and a stored null both give the usual
 * size.
 */
function storedFontPx(itemId: string): number {
  const item = itemById(useItemsStore.getState().items, itemId)
  return item?.base_font_size_px ?? NOTE_BASE_FONT_PX
}

/**
 * The three props left out are measured by useToolbarLevel inside PageTools, so a caller can't
 * pass values that contradict the width of the bar.
 */
interface PageToolsProps
  extends Omit<NoteToolbarProps, 'compactLevel' | 'isInTable' | 'hasTableLabel'> {
  pageActions: ItemEditorProps['pageActions']
}

// Not drawn anew for every text that the page tells.
const PageTools = memo(({ pageActions, ...props }: PageToolsProps) => {
  // memo compares the props by identity. That is why keepFontPx is wrapped in useCallback: a
  // function made anew at each draw would have the whole toolbar drawn with every change of the
  // page's state.
  const { session } = props
  // One level serves the note tools, the insert menu and the data-compact attribute, so they
  // shrink together. At level 0 the attribute is left out altogether.
  const { ref, level, hasTableLabel, isInTable } = useToolbarLevel(session)
  // Called once here and handed to both the toggle and the bar, which thereby share one open
  // state.
  const search = useNoteSearch(session, session.itemId ?? '')
  const t = useT()
  // Beside board and calendar there is no menu that has it.
  const isAtSide = useAppStore(state => state.selectedItemId === session.itemId)
  // Both the toolbar's button and the context menu set this state, so there is one link popover at
  // most. Null closes it.
  const [link, setLink] = useState<LinkPopoverState | null>(null)
  // The popover is placed by where the button stands at the press. Its identity stays the same
  // between draws.
  const openLink = useCallback(
    (button: HTMLElement) => setLink({ anchor: button.getBoundingClientRect(), target: null }),
    [],
  )
  useContextSurface(session, setLink)
  return (
    <>
      <div
        ref={ref}
        role="toolbar"
        data-compact={level > 0 || undefined}
        className={cn(
          '@container flex h-bar-toolbar shrink-0 items-center border-surface-border border-b bg-editor-bg px-3 text-chrome-xs [&>:where(:not(:first-child))]:shrink-0',
          PAINTED_APART,
        )}
        onFocus={showFocusedWhole}
      >
        {/* In the narrowest pane the tools scroll, and what follows them stays in reach. */}
        <div className="row-fade -mr-0.5 -ml-1 flex h-full min-w-0 items-center overflow-x-auto pr-0.5 pl-1 [scrollbar-width:none] *:shrink-0">
          <NoteToolbar
            {...props}
            compactLevel={level}
            isInTable={isInTable}
            hasTableLabel={hasTableLabel}
            onInsertLink={openLink}
          />
          <NoteTableToolbar session={session} />
        </div>
        <Rule />
        <SearchToggle search={search} />
        <InsertMenu session={session} compactLevel={level} />
        {isAtSide && (
          <ToolButton
            icon={FileCode2}
            label={t('noteSource.viewAsCode')}
            onClick={() => usePageActionsStore.getState().requestViewSource(session.itemId ?? '')}
          />
        )}
        <div className="ml-auto flex items-center">{pageActions}</div>
      </div>
      <div className="@container relative z-35">
        <SearchBar session={session} search={search} />
      </div>
      <TableOverlays session={session} />
      <LinkOverlays session={session} popover={link} onPopover={setLink} />
    </>
  )
})

/**
 * Opens and closes the search through the state it is given and has none of its own, so closing
 * the bar by other means also changes the icon's look and label.
 */
function SearchToggle({ search: { isOpen, setOpen } }: { search: NoteSearch }) {
  const t = useT()
  return (
    <ToolButton
      icon={Search}
      label={t(isOpen ? 'noteBodySearch.hideTip' : 'noteBodySearch.openTip')}
      active={isOpen}
      onClick={() => setOpen(!isOpen)}
    />
  )
}

function PageOverlays({ session }: { session: EditorSession }) {
  // A hook that needs an opened session, so it stands in a component that PageEditor draws through
  // its overlays with the session in hand, and no check for null is needed.
  useAnchorReveal(session)
  return (
    <>
      <NoteOutline session={session} onCopyAnchor={entry => copyHeadingLink(session, entry)} />
      <SlashMenu session={session} />
    </>
  )
}
