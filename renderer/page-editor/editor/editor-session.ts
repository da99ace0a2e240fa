import type { Mark, Node } from 'prosemirror-model'
import {
  type EditorState,
  NodeSelection,
  type Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { canonicalizeNoteDocForPersist } from '../../../shared/editor/canonical'
import { inkOn } from '../../../shared/editor/ink'
import { peekPendingAnchorReveal } from '../../items'
import { useAppStore } from '../../shell'
import { nextFocusStamp } from '../../text-editor'
import { invoke, isFocusReturning, subscribeLocale, translateCached } from '../../ui'
import { givenText, type WritingPlace } from '../../workspace'
import { fileBlockActions } from '../arriving/linked-files'
import { choosePicture } from '../arriving/pasted-and-dropped'
import { type BlockActions, textBlockActions } from '../blocks/block-catalog'
import { maximizedNoteCodeBlockIndex, restoreNoteCodeMaximized } from '../blocks/code/maximize'
import { buildNodeViews } from '../blocks/node-views'
import { buildSlashCommands, type NoteSlashCommand } from '../blocks/slash-menu'
import { plainTextOf } from '../clipboard-text'
import { getActiveFormat, type NoteActiveFormat, sameFormat } from '../core/active-format'
import { copiedHtml } from '../core/copied-html'
import { caretBeside } from '../core/document-rules'
import { keepSelectionInSight, settleCaret } from '../core/kept-selection'
import { forgetCaret, readCaretAlone, readLateCaret } from '../core/late-caret'
import { LateEdits } from '../core/late-edits'
import { movedCaret } from '../core/moved-caret'
import { selectionBetween } from '../core/own-carets'
import { htmlToDoc } from '../core/page-reader'
import { replaceWithin } from '../core/replace-range'
import { mapPosThroughStage, type Stage, stagesBetween } from '../core/separate-changes'
import {
  ANCHOR_ASSIGN_TR,
  NOTE_CODE_LOOKS_TR,
  NOTE_CODE_MIRROR_TR,
  NOTE_HISTORY_APPLY_TR,
  PASTE_ROOM_TR,
  SCROLL_SUPPRESS_TR,
  TABLE_ORDER_TR,
  UNSTORED_TR,
} from '../core/transaction-metas'
import type { PageUndoCache } from '../core/undo-cache-port'
import { withWordsBeside } from '../core/words-beside-copies'
import {
  createNoteEditorHistory,
  type HistoryAvailability,
  leftDocument,
} from '../history/note-history'
import { PROGRAMMATIC, shouldDeferTypingEmit, type TypingInput } from '../history/typing-steps'
import { behindLastBlock } from '../input/key-commands'
import { handleEditorPaddingClick } from '../input/pointer'
import type { RichContextCapture } from '../menu/context-snapshot'
import { unfoldAround } from '../navigation/anchor-reveal'
import { holdScroll } from '../navigation/hold-scroll'
import {
  SCROLL_MARGIN_HORIZONTAL,
  SCROLL_MARGIN_VERTICAL,
  scrollCursorToView,
} from '../navigation/scroll-plugins'
import type { SessionRestore } from '../navigation/session-plugin'
import { loadSession } from '../navigation/session-record'
import { unstoredBefore, writeUnstored } from '../navigation/unstored'
import { settleExtracted } from '../page/extracted-pages'
import type { TableRequest } from '../tables/menus/table-requests'
import { createZelkoraEditorState } from './editor-state'
import { Emission } from './emission'
import { collectNoteStats, type NoteStats } from './note-stats'
import { PageView } from './page-view'

const BACKGROUND_METAS = [ANCHOR_ASSIGN_TR, NOTE_HISTORY_APPLY_TR, NOTE_CODE_LOOKS_TR, UNSTORED_TR]
const NOTE_STATS_DEBOUNCE_MS = 200
// From here on only the blocks near the window are laid out.
const LONG_PAGE_BLOCKS = 300
// So far down the find panel reaches over the page, where it is narrowest.
export const FIND_PANEL_PX = 140
const SCROLL_MARGINS = {
  top: SCROLL_MARGIN_VERTICAL,
  bottom: SCROLL_MARGIN_VERTICAL,
  left: SCROLL_MARGIN_HORIZONTAL,
  right: SCROLL_MARGIN_HORIZONTAL,
}

// What an editor tells its owner. The owner may give new functions at any time.
export interface EditorEvents {
  onChange(html: string): void
  // True while there are edits that `onChange` hasn't told of.
  onPendingEditChange?(isPending: boolean): void
  onHistoryStateChange?(availability: HistoryAvailability): void
  onActiveFormatChange?(format: NoteActiveFormat): void
  onStatsChange?(stats: NoteStats): void
  // Blocks that need more than the page: a picture, an item.
  blockActions?: BlockActions
  onFocus?(): void
  onBlur?(): void
}

export interface EditorSessionOptions {
  itemId: string | null
  value: string
  baseFontPx: number
  undoCache: PageUndoCache | null
  events: EditorEvents
  getScrollContainer(): HTMLElement | null
}

interface EditorLooks {
  spellcheck: boolean
  editable: boolean
}

// One page, open for writing. It belongs to one item from its beginning to its end, so
// that no late edit can reach another page.
export class EditorSession {
  readonly view: EditorView
  readonly itemId: string | null
  events: EditorEvents
  // Its place among all editors: the highest was used last.
  focusedAt = 0
  onContextSnapshot?: (capture: RichContextCapture) => void
  onTableRequest?: (request: TableRequest) => void
  private readonly emission: Emission
  private readonly lateEdits: LateEdits
  private readonly history: ReturnType<typeof createNoteEditorHistory>
  private readonly listeners = new Set<() => void>()
  private readonly cleanups: (() => void)[] = []
  private format: NoteActiveFormat | null = null
  private input: TypingInput | null = null
  private isKeyRepeated = false
  private statsTimer: ReturnType<typeof setTimeout> | undefined
  private isClosed = false
  private looks: EditorLooks = { spellcheck: true, editable: true }

  constructor(
    place: HTMLElement,
    private readonly options: EditorSessionOptions,
  ) {
    const { itemId, value, undoCache, events } = options
    this.itemId = itemId
    this.events = events
    this.emission = new Emission(
      {
        serialize: () => canonicalizeNoteDocForPersist(this.view.state.doc),
        onChange: html => this.events.onChange(html),
        onPending: isPending => this.events.onPendingEditChange?.(isPending),
        isComposing: () => this.view.composing,
      },
      value,
    )
    this.history = createNoteEditorHistory({
      getView: () => this.view,
      captureHtml: () => this.getValue(),
      onChange: availability => this.events.onHistoryStateChange?.(availability),
    })
    const left = undoCache && leftDocument(undoCache)
    const doc = left?.html === value ? left.doc : htmlToDoc(value)
    const isRestored = !peekPendingAnchorReveal(itemId)
    const state = this.createState(doc, isRestored && { left: left?.doc ?? null })
    const look = state.doc.childCount > LONG_PAGE_BLOCKS ? 'note-doc note-doc-long' : 'note-doc'
    this.view = new PageView(place, {
      state,
      attributes: () => ({
        class: look,
        role: 'textbox',
        'aria-multiline': 'true',
        'aria-label': translateCached('noteEditor.bodyAria'),
        spellcheck: String(this.looks.spellcheck),
      }),
      editable: () => this.looks.editable,
      dispatchTransaction: tr => this.dispatch(tr),
      scrollThreshold: SCROLL_MARGINS,
      scrollMargin: SCROLL_MARGINS,
      markViews: { code: inlineCodeView, highlight: highlightView },
      nodeViews: buildNodeViews(itemId),
      clipboardSerializer: copiedHtml,
      clipboardTextSerializer: plainTextOf,
      transformPastedHTML: withWordsBeside,
      // Of a letter typed over several lines no event told: the library puts it in by itself.
      handleTextInput: (_view, _from, _to, data) => {
        this.input ??= { type: 'insertText', data }
        return false
      },
      handleDOMEvents: {
        focus: view => {
          this.focusedAt = nextFocusStamp()
          // The browser puts the caret before all text. The editor mends that a moment later, and
          // in a busy window the next letter comes first.
          if (isFocusReturning) view.focus()
          settleCaret(view)
          this.events.onFocus?.()
        },
        blur: (view, event) => {
          keepSelectionInSight(view, event)
          this.events.onBlur?.()
        },
        focusout: () => this.emission.flush(),
        keydown: view => {
          readLateCaret(view)
          // Taking a composed word as it stands changes nothing, and what this key does would count as composed.
          this.input = null
        },
        beforeinput: (view, event) => {
          // What is dropped into a field of the window, as the title, would leave the page, and a picture
          // be gone.
          if (event.inputType === 'deleteByDrag') return event.preventDefault()
          // An emoji panel and dictation press no key.
          readLateCaret(view)
          this.input = { type: event.inputType || 'insertText', data: event.data }
        },
        compositionstart: view => {
          readLateCaret(view)
          // What gives way to it is undone with it.
          this.input = { type: 'insertCompositionText', data: null }
        },
        compositionend: () => this.history.notifyCompositionEnd(),
      },
    })
    // Those in blocks of code, too.
    const noteRepeat = (event: KeyboardEvent) => {
      this.isKeyRepeated = event.repeat
    }
    for (const type of ['keydown', 'keyup'] as const) {
      this.view.dom.addEventListener(type, noteRepeat, true)
    }
    this.lateEdits = new LateEdits(this.view, () => this.emission.emitLater())
    // The browser sets the caret of a press right after this event, and tells of it later. A picture or a
    // title that arrives in between would put it back.
    this.view.dom.addEventListener('selectstart', () =>
      this.lateEdits.beforeReading(() => readCaretAlone(this.view)),
    )
    // With the focus outside, the key reaches the browser's own history, which takes back what
    // it happens to know. Code blocks answer their events themselves, so not by the view.
    const takeBack = (event: InputEvent) => {
      if (event.inputType !== 'historyUndo' && event.inputType !== 'historyRedo') return
      event.preventDefault()
      if (event.inputType === 'historyUndo') this.undo()
      else this.redo()
    }
    this.view.dom.addEventListener('beforeinput', takeBack, true)
    this.cleanups.push(subscribeLocale(() => this.relabel()))
    if (itemId && undoCache) this.openHistory(undoCache, doc === left?.doc)
    else this.history.resetFromView()
    this.tellStats()
    this.tellFormat(this.view.state)
  }

  configure(looks: EditorLooks): void {
    this.looks = looks
    this.view.setProps({})
  }

  // The page as it is to be stored.
  getValue(): string {
    this.emission.flush()
    return canonicalizeNoteDocForPersist(this.view.state.doc)
  }

  undo(): boolean {
    return this.goThroughHistory(() => this.history.undo())
  }

  redo(): boolean {
    return this.goThroughHistory(() => this.history.redo())
  }

  private goThroughHistory(step: () => boolean): boolean {
    this.emission.flush()
    const before = this.view.state.doc
    const isDone = step()
    settleExtracted(this.itemId, before, this.view.state.doc)
    return isDone
  }

  resolveRef = (ref: string) => invoke('items:resolve-ref', { ref })

  canUndo = () => this.history.canUndo()
  canRedo = () => this.history.canRedo()

  // Tells the text even when it is the same, for changes that the owner must store at once.
  emitNow(): void {
    this.emission.emit({ force: true })
  }

  // One goes on where one was; on a page that is new, at its end.
  focus(place?: WritingPlace): void {
    const { view, itemId } = this
    view.focus()
    const { doc, selection, tr } = view.state
    if (place === 'caret' && !selection.empty) {
      view.dispatch(tr.setSelection(caretBeside(doc, selection.head, 1)))
    } else if (place === 'end' && !(itemId && loadSession(itemId)?.pos !== undefined)) {
      view.dispatch(tr.setSelection(behindLastBlock(doc)))
    }
  }

  hasLineAt(clientY: number): boolean {
    const { firstElementChild, lastElementChild } = this.view.dom
    const top = firstElementChild?.getBoundingClientRect().top ?? 0
    return clientY >= top && clientY <= (lastElementChild?.getBoundingClientRect().bottom ?? 0)
  }

  // Beside the sheet it is the line at this height.
  focusAtClientPoint(clientX: number, clientY: number): void {
    const { view } = this
    const { left, right, top } = view.dom.getBoundingClientRect()
    const { paddingLeft, paddingRight } = getComputedStyle(view.dom)
    const begin = left + Number.parseFloat(paddingLeft) + 1
    const end = right - Number.parseFloat(paddingRight) - 1
    const x = Math.max(begin, Math.min(clientX, end))
    const y = Math.max(top + 1, clientY)
    const room = view.dom.parentElement?.getBoundingClientRect()
    if (room && handleEditorPaddingClick(view, x, y, room)) {
      scrollCursorToView(view, this.options.getScrollContainer())
      return
    }
    const { doc, tr } = view.state
    const found = view.posAtCoords({ left: x, top: y })
    const caret = found ? caretBeside(doc, found.pos, x < end ? -1 : 1) : behindLastBlock(doc)
    view.dispatch(tr.setSelection(caret).setMeta('pointer', true))
    view.focus()
  }

  // What lies between two heights of the window, as long as they can be measured.
  scrollToBox(measure: () => { top: number; bottom: number } | null | undefined): void {
    const scroller = this.getScrollContainer()
    if (!scroller) return
    holdScroll(scroller, () => {
      const place = this.isClosed ? null : measure()
      if (!place) return null
      const { top, bottom, height } = scroller.getBoundingClientRect()
      const isInView = place.top >= top + FIND_PANEL_PX && place.bottom <= bottom
      // In the upper third one sees what stands around it.
      const aim = Math.max(FIND_PANEL_PX, height / 3)
      return scroller.scrollTop + (isInView ? 0 : place.top - top - aim)
    })
  }

  // The owner's text. What it was told by this editor is no news. Of anything else only what
  // differs is drawn anew, and the caret stays on its text, inside of a code block too.
  showValue(html: string): void {
    if (this.emission.isEcho(html)) return
    const { view } = this
    readCaretAlone(view)
    const { doc: before, selection } = view.state
    if (canonicalizeNoteDocForPersist(before) === html) {
      this.emission.accept(html)
      return
    }
    this.emission.accept(html)
    const given = givenText(this.itemId, html)
    const key = given === 'accepted' ? `accepted:${crypto.randomUUID()}` : null
    const stages = stagesBetween(before, htmlToDoc(html))
    for (const stage of stages) this.showStage(stage, key)
    if (!key) this.history.outsideChange(stages)
    this.followCaret(selection, stages)
    if (given === 'restored' || given === 'returned') this.history.resetFromView()
    const left = given === 'returned' && this.options.undoCache?.getNoteHistory()
    if (left) this.history.importPersisted(left)
    this.tellStats()
    this.tellFormat(view.state)
  }

  // To the line in which it stood, also where others have moved, folded or filtered that away. Only
  // with what is written there they hear that it stands open.
  private followCaret(left: Selection, stages: readonly Stage[]): void {
    const { view } = this
    const { doc, selection, tr } = view.state
    if (!(left instanceof TextSelection) || !left.empty) return
    const $place = doc.resolve(
      Math.min(stages.reduce(mapPosThroughStage, left.head), doc.content.size),
    )
    const place = selectionBetween($place, $place)
    const caret = movedCaret(left, place) ?? place
    if (caret.eq(selection)) return
    unfoldAround(tr, caret.head)
    tr.setSelection(caret.map(tr.doc, tr.mapping)).setMeta(SCROLL_SUPPRESS_TR, true)
    view.dispatch(writeUnstored(tr, unstoredBefore(left)))
  }

  private showStage(stage: Stage, acceptedKey: string | null): void {
    const { view } = this
    const { doc: wanted, range } = stage
    const before = view.state
    const { selection } = before
    const followText = (tr: Transaction) => {
      // A selected block was kept with its place.
      if (tr.selection instanceof NodeSelection) return tr
      const moved = (position: number) =>
        tr.doc.resolve(Math.min(mapPosThroughStage(position, stage), tr.doc.content.size))
      return tr.setSelection(selectionBetween(moved(selection.anchor), moved(selection.head)))
    }
    const replaced = range && replaceWithin(view.state, wanted, range, followText)
    view.updateState(replaced?.state ?? this.createState(wanted))
    view.dispatch(followText(view.state.tr).setMeta(SCROLL_SUPPRESS_TR, true))
    if (!acceptedKey) return
    if (replaced) this.history.acceptedChange(replaced.step, before, acceptedKey)
    else this.history.resetFromView()
  }

  getScrollContainer(): HTMLElement | null {
    return this.options.getScrollContainer()
  }

  // What a page can take at the caret.
  blockActions(): BlockActions {
    const { view, itemId } = this
    const image = () => itemId && choosePicture(view, itemId, this.getScrollContainer())
    return {
      ...textBlockActions(view),
      ...(itemId && { image, ...fileBlockActions(view, itemId) }),
      ...this.events.blockActions,
    }
  }

  slashCommands(): NoteSlashCommand[] {
    return buildSlashCommands(this.blockActions())
  }

  // For parts that draw what the state holds. Runs after every change of it.
  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  destroy(): void {
    this.emission.flush()
    this.saveHistory()
    this.isClosed = true
    for (const clean of this.cleanups) clean()
    clearTimeout(this.statsTimer)
    this.emission.cancel()
    this.view.destroy()
  }

  private createState(doc: Node, sessionRestore: SessionRestore | false = false): EditorState {
    return createZelkoraEditorState({
      doc,
      itemId: this.itemId,
      sessionRestore,
      getScrollContainer: this.options.getScrollContainer,
      resolveRef: this.resolveRef,
      onContextSnapshot: capture => this.onContextSnapshot?.(capture),
      onTableRequest: request => this.onTableRequest?.(request),
      getSlashCommands: () => this.slashCommands(),
      baseFontPx: this.options.baseFontPx,
      isTypographyEnabled: () => useAppStore.getState().typographyEnabled,
      onChecklistChange: () => this.emitNow(),
      historyKeymap: {
        undo: () => this.undo() || true,
        redo: () => this.redo() || true,
      },
    })
  }

  private openHistory(cache: PageUndoCache, isAsLeft: boolean): void {
    this.history.restoreCached(cache, isAsLeft)
    this.cleanups.push(cache.onFlush(() => this.saveHistory()))
    cache
      .loadPersisted()
      .then(stored => {
        if (this.isClosed || stored?.kind !== 'note') return
        this.history.importPersisted(stored.state)
      })
      .catch(() => {})
  }

  // The page's name is in the language of the interface, and so are its numbers, which any transaction
  // brings up to date, and the tools of its blocks, which are made anew.
  private relabel(): void {
    const { view, itemId } = this
    const maximized = maximizedNoteCodeBlockIndex(view)
    view.dispatch(view.state.tr)
    view.setProps({ nodeViews: buildNodeViews(itemId) })
    restoreNoteCodeMaximized(view, maximized)
    this.tellStats()
  }

  private saveHistory(): void {
    this.lateEdits.letIn()
    if (this.options.undoCache) this.history.saveToCache(this.options.undoCache)
  }

  private dispatch(root: Transaction): void {
    const { view, emission } = this
    if (root.selectionSet && !view.hasFocus()) forgetCaret(view)
    const mirrored: string | undefined = root.docChanged && root.getMeta(NOTE_CODE_MIRROR_TR)
    const told = mirrored ? { type: mirrored, data: null } : (this.input ?? PROGRAMMATIC)
    const input = { ...told, isRepeated: this.isKeyRepeated }
    // What makes room for a letter isn't that letter yet.
    if (root.docChanged && !root.getMeta(PASTE_ROOM_TR)) this.input = null
    const isBackground = BACKGROUND_METAS.some(meta => root.getMeta(meta))
    const type = root.getMeta(TABLE_ORDER_TR) ? 'insertText' : input.type
    const isDeferred =
      Boolean(mirrored) || (!isBackground && shouldDeferTypingEmit(type, emission.last.length))
    // What was typed before is told before.
    if (root.docChanged && !isDeferred) emission.flush()

    const before = view.state
    const { state, transactions } = before.applyTransaction(root)
    const { selection } = state
    const isHistory = root.getMeta(NOTE_HISTORY_APPLY_TR)
    if (
      isHistory &&
      selection instanceof TextSelection &&
      !selection.$from.sameParent(selection.$to)
    ) {
      // Up to the end of a selection the browser lays out each row for itself if none was before: a table
      // of 2,000 rows took 15 s to come back.
      const caret = state.apply(state.tr.setSelection(caretBeside(state.doc, selection.head, 1)))
      view.updateState(caret)
      if (view.state === caret) view.updateState(state)
    } else view.updateState(state)
    const isChanged = transactions.some(tr => tr.docChanged)
    if (isChanged) {
      this.history.recordTransactions({ root, transactions, before, after: state, input })
      if (isDeferred) emission.emitLater()
      else if (!root.getMeta(UNSTORED_TR)) emission.emit()
    }
    if (isChanged || root.selectionSet) this.tellStatsSoon()
    if (isChanged || root.selectionSet || root.storedMarksSet) this.tellFormat(state)
    for (const listener of this.listeners) listener()
  }

  private tellFormat(state: EditorState): void {
    const format = getActiveFormat(state, this.options.baseFontPx)
    // With most keys nothing changes.
    if (this.format && sameFormat(this.format, format)) return
    this.format = format
    this.events.onActiveFormatChange?.(format)
  }

  private tellStatsSoon(): void {
    clearTimeout(this.statsTimer)
    this.statsTimer = setTimeout(() => this.tellStats(), NOTE_STATS_DEBOUNCE_MS)
  }

  private tellStats(): void {
    this.events.onStatsChange?.(collectNoteStats(this.view.state))
  }
}

// With letters that can be read on its colour.
function highlightView({ attrs }: Mark) {
  const dom = document.createElement('mark')
  dom.setAttribute('style', `background-color: ${attrs.color}`)
  const ink = inkOn(attrs.color)
  if (ink) dom.dataset.ink = ink
  return { dom }
}

// No red lines under names of functions.
function inlineCodeView() {
  const dom = document.createElement('code')
  dom.spellcheck = false
  return { dom }
}
