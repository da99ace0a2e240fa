import { isolateHistory } from '@codemirror/commands'
import {
  Compartment,
  type EditorSelection,
  EditorState,
  Prec,
  Transaction,
} from '@codemirror/state'
import { EditorView as CodeView } from '@codemirror/view'
import { AllSelection } from 'prosemirror-state'
import {
  isNoteCodePlaceholderSource,
  resolveNoteCodeLanguage,
  STRUCTURED_NOTE_CODE_LANGS,
} from '../../../../shared/code/detection/block-language'
import { noteCodeLangLabel } from '../../../../shared/code/detection/labels'
import { isNoteCodeLanguage } from '../../../../shared/code/languages'
import type { CodeBlockAttrs } from '../../../../shared/editor/schema/code-block'
import {
  applyStoredFolds,
  box,
  buildWrapCompartment,
  type CodeEdit,
  changedRanges,
  closeNoteCodeSearchPopover,
  codeSurfaceTracker,
  createNoteCodeState,
  linesOf,
  movedFolds,
  noteCodeLanguageExtension,
  noteCodeSearchExtension,
  noteCodeSheetTheme,
  pasteGuard,
  refreshNoteCodeSearchCount,
} from '../../../text-editor'
import { isFocusByKey, registerCodeSurface, translateCached } from '../../../ui'
import { letInLateEdits, writeLater } from '../../core/late-edits'
import { bringCaretTo, bringCaretToFocus } from '../../core/own-carets'
import { textReplaceRange } from '../../core/replace-range'
import { undoInPage } from '../../history/undo-in-page'
import { createCollapsedBar } from './collapsed-bar'
import { noteCodeDiffExtension } from './diff-marks'
import { codeBoundaryEscapeKeymap, moveSelectionOutOfCode } from './edge-keys'
import type { CodePlace, NoteCodeHooks } from './hooks'
import { createEscalateChip, isLargeBlock } from './large-block'
import {
  CODE_DRAWN_EVENT,
  NOTE_CODE_BLOCK_CLASS,
  NOTE_CODE_MOUNT_CLASS,
  NOTE_CODE_PREVIEW_CLASS,
  NOTE_CODE_PREVIEW_DIAGRAM_CLASS,
  noteCodeLangClass,
} from './names'
import { NoteCodePreview } from './preview'
import {
  isNoteCodePlaceholderDocument,
  noteCodeDocMatchesSource,
  resolveNoteCodeDocument,
} from './source'
import { createNoteCodeToolbar, formatNoteCodeBlock, type NoteCodeToolbar } from './toolbar'
import { wireNoteCodeViewport } from './viewport'
import { whenNear } from './when-near'
import './code-block.css'

const LANGUAGE_REST_MS = 300

// Code with an editor of its own, and the tools for it. The page has its text and everything
// else that is stored: what is typed goes there soon after the key, and what the page changes comes
// back through `update`. There is one history, the page's.
export class CodePane {
  readonly dom = document.createElement('div')
  readonly preview: NoteCodePreview
  readonly search = new Compartment()
  readonly wrap = new Compartment()
  // Absent while the block is far from the window.
  private editor: CodeView | null = null
  private readonly mount = box(NOTE_CODE_MOUNT_CLASS)
  private readonly sheetLook = new Compartment()
  private readonly language = new Compartment()
  // The tools are made with the editor: those of a hundred blocks are thousands of elements. Their
  // place is kept for them.
  private toolbar: NoteCodeToolbar | null = null
  private readonly toolbarPlace = box('note-code-toolbar')
  private readonly scrollBox: HTMLElement
  private readonly hooks: NoteCodeHooks
  private collapsedBar: HTMLElement | null = null
  private escalateChip: HTMLElement | null = null
  // What happens in the editor comes from the page: telling the page again would be an echo.
  private isUpdating = true
  // What the page doesn't have yet.
  private typed: CodeEdit | null = null
  // What is typed where the caret was moved to is undone by itself.
  run = {}
  private caret: EditorSelection | null = null
  private isWriting = false
  private languageTimer: ReturnType<typeof setTimeout> | undefined
  private readonly watchers = new Set<() => void>()
  private readonly stops: (() => void)[] = []

  constructor(
    private shown: CodeBlockAttrs,
    readonly place: CodePlace,
  ) {
    const { dom } = this
    const { language, source } = shown
    dom.className = NOTE_CODE_BLOCK_CLASS
    dom.spellcheck = false
    this.scrollBox = box('note-code-scroll', this.mount)
    this.keepRoom()
    this.hooks = {
      syncAttrs: attrs => this.syncAttrs(attrs),
      replaceSource: text => this.replaceSource(text),
      togglePreview: () => this.togglePreview(),
    }
    dom.append(this.toolbarPlace, this.scrollBox)
    this.preview = new NoteCodePreview(
      dom,
      () => this.shown.source,
      state => {
        this.toolbar?.showPreview(state)
        this.tell()
      },
    )
    dom.addEventListener('mousedown', event => this.pressFrame(event))
    // A menu can be gone by the time that the button is let go over what it covered.
    dom.addEventListener('pointerdown', () => {
      const leave = (event: MouseEvent) => this.leaveDrawing(event)
      window.addEventListener('mouseup', leave, { capture: true, once: true })
    })
    dom.addEventListener('dblclick', event => this.pressTwice(event))
    this.showLanguage(language)
    this.showSize(isLargeBlock(source.length))
    this.showCollapsed()
    this.syncPreview()
    this.isUpdating = false
    this.stops.push(whenNear(dom, () => void this.code))
  }

  // For whoever wants to go there or to show something in it.
  get code(): CodeView {
    this.editor ??= this.draw()
    return this.editor
  }

  get isDrawn(): boolean {
    return this.editor !== null
  }

  get attrs(): CodeBlockAttrs {
    return this.shown
  }

  update(attrs: CodeBlockAttrs): void {
    const before = this.shown
    this.shown = attrs
    const { source, language } = attrs
    if (!this.editor) this.keepRoom()
    // What the editor has written itself comes back, and it may hold newer letters by now.
    else if (!this.isWriting) this.showText(this.editor, source)
    const isLarge = isLargeBlock(source.length)
    if (language !== before.language || isLarge !== isLargeBlock(before.source.length)) {
      const support = noteCodeLanguageExtension(language, { noLint: isLarge })
      this.editor?.dispatch({ effects: this.language.reconfigure(support) })
      this.showLanguage(language, before.language)
      this.showSize(isLarge)
    }
    this.showCollapsed()
    this.syncPreview()
    this.tell()
  }

  // Runs after every change of what is stored and of how it is shown.
  watch = (watcher: () => void): (() => void) => {
    this.watchers.add(watcher)
    return () => this.watchers.delete(watcher)
  }

  // A place found by the search can be where nothing is drawn.
  showSource(): void {
    this.syncAttrs({ collapsed: false }, { isLook: true })
    this.preview.show('source')
  }

  // Collapsed or drawn, it is the block that comes into sight.
  showCaret(): void {
    if (this.mount.checkVisibility()) this.code.dispatch({ scrollIntoView: true })
    else this.dom.scrollIntoView({ block: 'nearest' })
  }

  showMaximized(isMaximized: boolean): void {
    if (isMaximized) closeNoteCodeSearchPopover(this.dom)
    const look = isMaximized ? noteCodeSheetTheme : []
    this.code.dispatch({ effects: this.sheetLook.reconfigure(look) })
    this.tools.showMaximized(isMaximized)
    this.syncPreview()
  }

  showDifferences(isShown: boolean): void {
    this.tools.showDifferences(isShown)
  }

  syncAttrs(
    attrs: Partial<Omit<CodeBlockAttrs, 'source'>>,
    { isLook = false }: { isLook?: boolean } = {},
  ): void {
    if (this.isUpdating) return
    letInLateEdits(this.place.page)
    this.place.write(attrs, isLook ? 'look' : 'command')
  }

  replaceSource(source: string): void {
    const { doc } = this.code.state
    const insert = linesOf(source)
    if (insert.eq(doc)) return
    this.code.dispatch({
      changes: { from: 0, to: doc.length, insert },
      annotations: isolateHistory.of('full'),
    })
  }

  destroy(): void {
    clearTimeout(this.languageTimer)
    this.toolbar?.destroy()
    this.preview.destroy()
    for (const stop of this.stops) stop()
    this.editor?.destroy()
  }

  // Every editor listens to the whole window and measures itself, and a page can have a hundred.
  private draw(): CodeView {
    const { source, language, folds } = this.shown
    const editor = new CodeView({ state: this.createState(source, language) })
    this.editor = editor
    const wasUpdating = this.isUpdating
    this.isUpdating = true
    applyStoredFolds(editor, folds)
    this.isUpdating = wasUpdating
    this.stops.push(registerCodeSurface(editor), wireNoteCodeViewport(editor, this.scrollBox))
    this.mount.append(editor.dom)
    void this.tools
    this.tellDrawn()
    return editor
  }

  private get tools(): NoteCodeToolbar {
    this.toolbar ??= this.createToolbar()
    return this.toolbar
  }

  private createToolbar(): NoteCodeToolbar {
    const { language, collapsed } = this.shown
    const toolbar = createNoteCodeToolbar(this.dom, () => this.code, this.hooks, this.place)
    toolbar.showLanguage(language)
    toolbar.showCollapsed(collapsed)
    toolbar.showPreview(this.preview.state)
    this.toolbarPlace.replaceWith(toolbar.element)
    return toolbar
  }

  // As high as the lines will be.
  private keepRoom(): void {
    const { length } = resolveNoteCodeDocument(this.shown.source).split('\n')
    this.mount.style.setProperty('--note-code-lines', String(length))
  }

  private tellDrawn(): void {
    this.dom.dispatchEvent(new Event(CODE_DRAWN_EVENT, { bubbles: true }))
  }

  private tell(): void {
    for (const watcher of this.watchers) watcher()
  }

  private createState(source: string, language: string): EditorState {
    const text = resolveNoteCodeDocument(source)
    const { page, getPos, unwrapToText } = this.place
    return createNoteCodeState(text, language, {
      languageCompartment: this.language,
      onDocChange: edit => {
        this.mirror(edit)
        this.findLanguageSoon()
        refreshNoteCodeSearchCount(this.dom, this.code)
      },
      onFoldsChange: folds => this.syncAttrs({ folds: folds || null }, { isLook: true }),
      formatBlock: () => formatNoteCodeBlock(this.code, this.shown.language, this.hooks),
      onSelectAllEscalate: () => this.selectWholeNote(),
      extraExtensions: [
        Prec.highest(CodeView.domEventHandlers({ keydown: event => undoInPage(page, event) })),
        this.search.of(noteCodeSearchExtension()),
        this.sheetLook.of([]),
        this.wrap.of(buildWrapCompartment(text, this.wrap).extension),
        codeBoundaryEscapeKeymap(page, getPos, () => this.place.isMaximized()),
        this.place.differences ? noteCodeDiffExtension : [],
        // A page that is only read has blocks that are only read.
        EditorState.changeFilter.of(() => this.isUpdating || page.editable),
        CodeView.domEventObservers({
          paste: () => this.preparePaste(),
          focus: () => bringCaretToFocus(page, getPos),
        }),
        CodeView.domEventHandlers({ beforeinput: takeLines }),
        pasteGuard(),
        CodeView.contentAttributes.of({
          spellcheck: 'false',
          'aria-label': translateCached('noteCode.textAria'),
        }),
        CodeView.updateListener.of(({ viewportMoved }) => {
          if (viewportMoved) this.tellDrawn()
        }),
        codeSurfaceTracker(view => ({
          view,
          getLanguage: () => this.shown.language,
          setLanguage: language => this.syncAttrs({ language, langPinned: true }),
          ...(unwrapToText && { unwrapToText }),
          toggleCompare: this.place.toggleCompare,
        })),
      ],
    })
  }

  // Letters that follow one another go into the page together, everything else by itself: so it
  // is undone.
  private mirror(edit: CodeEdit): void {
    if (this.isUpdating) return
    const { page } = this.place
    const { selection } = edit.before
    const hasMoved = !this.caret?.eq(selection) && !this.editor?.composing
    if (hasMoved || this.typed?.kind !== edit.kind) letInLateEdits(page)
    if (hasMoved) this.run = {}
    this.caret = edit.after.selection
    this.typed = { ...edit, before: this.typed?.before ?? edit.before }
    if (edit.kind === 'typed') writeLater(page, this.writeTyped)
    else this.writeTyped()
  }

  private readonly writeTyped = (): void => {
    if (!this.typed) return
    const { before, after, kind } = this.typed
    this.typed = null
    const text = after.doc.toString()
    const folds = movedFolds(before, after)
    this.isWriting = true
    try {
      this.place.write(
        {
          source: isNoteCodePlaceholderDocument(text) ? '' : text,
          ...(folds !== undefined && { folds: folds || null }),
        },
        kind,
      )
    } finally {
      this.isWriting = false
    }
  }

  private showText(editor: CodeView, source: string): void {
    const before = editor.state.doc.toString()
    if (noteCodeDocMatchesSource(before, source)) return
    const text = resolveNoteCodeDocument(source)
    const change = textReplaceRange(before, text)
    if (!change) return
    const { head } = editor.state.selection.main
    // Others have changed what stands before the caret and behind it: it keeps its line.
    const isBetween = change.start < head && head < change.endA
    const changes = editor.state.changes(
      isBetween
        ? changedRanges(before, text)
        : {
            from: change.start,
            to: change.endA,
            insert: text.slice(change.start, change.endB),
          },
    )
    this.isUpdating = true
    editor.dispatch({
      changes,
      // Whoever brings back a word by undo or redo goes on writing behind it.
      ...(editor.hasFocus && { selection: editor.state.selection.map(changes, 1) }),
      annotations: Transaction.addToHistory.of(false),
    })
    this.isUpdating = false
  }

  private showLanguage(language: string, before?: string): void {
    const { dom } = this
    if (before) dom.classList.remove(noteCodeLangClass(before))
    dom.classList.add(noteCodeLangClass(language))
    dom.dataset.lang = language
    dom.dataset.langLabel = noteCodeLangLabel(language, translateCached) ?? language
    this.toolbar?.showLanguage(language)
  }

  private showSize(isLarge: boolean): void {
    this.dom.toggleAttribute('data-large-source', isLarge)
    const { convertToPage } = this.place
    if (!isLarge || !convertToPage || this.escalateChip) return
    this.escalateChip = createEscalateChip(convertToPage)
    this.scrollBox.before(this.escalateChip)
  }

  private showCollapsed(): void {
    const { dom } = this
    const { collapsed, language, source } = this.shown
    if (dom.dataset.collapsed === String(collapsed)) return
    // On the sheet there is no way to open it again.
    if (collapsed) this.place.setMaximized(false)
    const hadFocus = this.hasFocus
    dom.dataset.collapsed = String(collapsed)
    this.toolbar?.showCollapsed(collapsed)
    const wasOpenedByKey = isFocusByKey && this.collapsedBar === document.activeElement
    this.collapsedBar?.remove()
    if (wasOpenedByKey) this.code.focus()
    if (!collapsed) return
    this.collapsedBar = createCollapsedBar(language, source, () =>
      this.syncAttrs({ collapsed: false }),
    )
    this.scrollBox.before(this.collapsedBar)
    // Nobody should write where nothing is seen.
    if (hadFocus) this.writeOnFrom(this.collapsedBar)
  }

  // Whoever folds it away while he writes, and types on, sees again where.
  private writeOnFrom(bar: HTMLElement): void {
    bar.focus()
    const away = new AbortController()
    bar.addEventListener('blur', () => away.abort(), { once: true })
    const open = (event: KeyboardEvent) => {
      const { key, ctrlKey, metaKey, altKey } = event
      const isWriting = key.length === 1 || key === 'Enter' || key === 'Backspace'
      if (!isWriting || ctrlKey || metaKey || altKey) return
      this.syncAttrs({ collapsed: false })
      this.code.focus()
      // The browser itself writes the letters there.
      const again = new KeyboardEvent(event.type, event)
      if (!this.code.contentDOM.dispatchEvent(again)) event.preventDefault()
    }
    bar.addEventListener('keydown', open, { signal: away.signal })
  }

  private syncPreview(): void {
    // A half is there to be compared, as text.
    const language = this.isHalf ? '' : this.shown.language
    this.preview.sync(language, this.hasFocus, this.place.isMaximized())
  }

  private togglePreview(): void {
    const willShow = this.preview.mode === 'source'
    const { hasFocus } = this
    this.preview.show(willShow ? 'preview' : 'source')
    if (!willShow) this.code.focus()
    // Nobody should write where nothing is seen.
    else if (hasFocus && this.preview.mode !== 'source') {
      moveSelectionOutOfCode(this.place.page, this.place.getPos, 1)
    }
  }

  // On a drawing it leads to the text, beside the text to the whole sheet and back.
  private pressTwice(event: MouseEvent): void {
    const { target } = event
    if (!(target instanceof Element) || target === this.dom) return
    if (target.closest(`.${NOTE_CODE_PREVIEW_DIAGRAM_CLASS}`)) {
      event.preventDefault()
      if (this.preview.mode !== 'split') this.preview.show('source')
      this.code.focus()
    } else if (!target.closest(PRESSED_BY_ITSELF)) {
      event.preventDefault()
      this.place.setMaximized(!this.place.isMaximized())
    }
  }

  private findLanguageSoon(): void {
    clearTimeout(this.languageTimer)
    this.languageTimer = setTimeout(() => this.findLanguage(), LANGUAGE_REST_MS)
  }

  // A whole text takes the place of the lines that an empty block offers, and gets its colours
  // at once.
  private preparePaste(): void {
    const { doc } = this.code.state
    if (isNoteCodePlaceholderDocument(doc.toString())) {
      this.code.dispatch({ selection: { anchor: 0, head: doc.length } })
    }
    if (this.isHalf || isNoteCodePlaceholderSource(this.shown.source)) {
      requestAnimationFrame(() => this.findLanguage())
    }
  }

  private findLanguage(): void {
    letInLateEdits(this.place.page)
    const { language, langPinned, source } = this.shown
    // One that came with the text, and has no colours here, is right whatever the text looks like.
    const isNamed = langPinned || !isNoteCodeLanguage(language)
    if ((isNamed && !this.isHalf) || !this.dom.isConnected) return
    const found = resolveNoteCodeLanguage(
      { source, declaredLang: language, userPinned: langPinned },
      // What is compared comes from anywhere: JSON and XML are told whatever was chosen before.
      { inferStructuredOnSave: this.isHalf },
    )
    if (isNamed && !STRUCTURED_NOTE_CODE_LANGS.has(found)) return
    this.syncAttrs({ language: found }, { isLook: true })
  }

  private get hasFocus(): boolean {
    return this.editor?.hasFocus ?? false
  }

  private get isHalf(): boolean {
    return this.place.differences !== undefined
  }

  // The first press selects the code, the second the page. On the sheet there is only the code.
  private selectWholeNote(): boolean {
    const { page } = this.place
    if (this.place.isMaximized()) return false
    page.dispatch(page.state.tr.setSelection(new AllSelection(page.state.doc)))
    page.focus()
    return true
  }

  // A press has put the browser's caret into what is drawn, where no key writes anything.
  private leaveDrawing({ button, target }: MouseEvent): void {
    const { page, getPos, isMaximized } = this.place
    // It tells only of presses that have selected nothing in it.
    const isOnFrame = target instanceof HTMLIFrameElement
    const isOnDrawing =
      isOnFrame ||
      (target instanceof Element && target.closest(`.${NOTE_CODE_PREVIEW_DIAGRAM_CLASS}`))
    if (!isOnDrawing || button === 2 || isMaximized() || !page.editable) return
    if (!isOnFrame && !getSelection()?.isCollapsed) return
    bringCaretTo(page, getPos())
    page.focus()
  }

  // Beside its parts the block is no place to write: the caret goes to the line above.
  private pressFrame(event: MouseEvent): void {
    if (event.target !== this.dom) return
    event.preventDefault()
    if (event.button === 0 && !this.place.isMaximized()) {
      moveSelectionOutOfCode(this.place.page, this.place.getPos, -1)
    }
  }
}

// Lines that come at once, as from dictation. By itself the browser would break up the list
// around the block at each of them, and write the next line there.
function takeLines(event: InputEvent, code: CodeView): boolean {
  const { data, inputType } = event
  if (inputType !== 'insertText' || !data?.includes('\n')) return false
  event.preventDefault()
  const { state } = code
  code.dispatch(state.replaceSelection(data), { userEvent: 'input.type', scrollIntoView: true })
  return true
}

// Text and controls have a use of their own for two quick presses.
const PRESSED_BY_ITSELF = [
  '.cm-content',
  '.cm-panels',
  '.note-code-toolbar',
  '.note-code-collapsed-bar',
  `.${NOTE_CODE_PREVIEW_CLASS}`,
  '.note-code-split-divider',
  'button, input, select, [role="listbox"]',
].join(', ')
