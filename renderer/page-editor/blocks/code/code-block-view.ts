import { Compartment, EditorState, Prec, Transaction } from '@codemirror/state'
import { EditorView as CodeView } from '@codemirror/view'
import type { Node } from 'prosemirror-model'
import { AllSelection } from 'prosemirror-state'
import type { EditorView, NodeView } from 'prosemirror-view'
import {
  isNoteCodePlaceholderSource,
  resolveNoteCodeLanguage,
} from '../../../../shared/code/detection/block-language'
import { noteCodeLangLabel } from '../../../../shared/code/detection/labels'
import type { CodeBlockAttrs } from '../../../../shared/editor/schema/code-block'
import {
  applyStoredFolds,
  box,
  buildWrapCompartment,
  codeSurfaceTracker,
  createNoteCodeState,
  linesOf,
  noteCodeLanguageExtension,
  noteCodeSearchExtension,
  refreshNoteCodeSearchCount,
} from '../../../text-editor'
import { registerCodeSurface } from '../../../ui'
import { textReplaceRange } from '../../core/replace-range'
import { NOTE_CODE_LOOKS_TR, NOTE_CODE_MIRROR_TR } from '../../core/transaction-metas'
import { undoInPage } from '../../history/undo-in-page'
import { createCollapsedBar } from './collapsed-bar'
import { codeBoundaryEscapeKeymap, moveSelectionOutOfCode } from './edge-keys'
import type { NoteCodeHooks } from './hooks'
import { createEscalateChip, isLargeBlock } from './large-block'
import {
  NOTE_CODE_BLOCK_CLASS,
  NOTE_CODE_MOUNT_CLASS,
  NOTE_CODE_PREVIEW_DIAGRAM_CLASS,
  noteCodeLangClass,
} from './names'
import { NoteCodePreview } from './preview'
import { registerNodeViewCodeEditor, unregisterNodeViewCodeEditor } from './registry'
import {
  isNoteCodePlaceholderDocument,
  noteCodeDocMatchesSource,
  resolveNoteCodeDocument,
} from './source'
import { convertCodeBlockToPage, createCodePageForBlock } from './to-page'
import { createNoteCodeToolbar, formatNoteCodeBlock, type NoteCodeToolbar } from './toolbar'
import { unwrapNoteCodeBlockToText } from './unwrap'
import { wireNoteCodeViewport } from './viewport'
import './code-block.css'

// Only the lines in sight are drawn. Bubbles when they become others.
export const CODE_DRAWN_EVENT = 'note-code-viewport-change'

const LANGUAGE_REST_MS = 300

// A block of code holds an editor of its own. The page has its text and everything else that
// is stored: what is typed goes there with every key, and what the page changes comes back
// through `update`. There is one history, the page's.
export class CodeBlockView implements NodeView {
  readonly dom = document.createElement('div')
  private readonly code: CodeView
  private readonly toolbar: NoteCodeToolbar
  private readonly preview: NoteCodePreview
  private readonly language = new Compartment()
  private readonly scrollBox: HTMLElement
  private readonly hooks: NoteCodeHooks
  private collapsedBar: HTMLElement | null = null
  private escalateChip: HTMLElement | null = null
  // What happens in the editor comes from the page: telling the page again would be an echo.
  private isUpdating = true
  private isReplacing = false
  private languageTimer: ReturnType<typeof setTimeout> | undefined
  private readonly stops: (() => void)[]

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
    itemId: string | null,
  ) {
    const { dom } = this
    const { language, source, folds } = this.attrs
    dom.className = NOTE_CODE_BLOCK_CLASS
    dom.spellcheck = false
    const mount = box(NOTE_CODE_MOUNT_CLASS)
    this.scrollBox = box('note-code-scroll', mount)
    this.code = new CodeView({ parent: mount, state: this.createState(source, language) })
    this.hooks = {
      syncAttrs: attrs => this.syncAttrs(attrs),
      replaceSource: source => this.replaceSource(source),
      togglePreview: () => this.togglePreview(),
      unwrapToText: () => unwrapNoteCodeBlockToText(view, getPos),
      ...(itemId && {
        convertToPage: () =>
          void convertCodeBlockToPage(view, getPos, createCodePageForBlock(itemId)),
      }),
    }
    this.toolbar = createNoteCodeToolbar(dom, this.code, this.hooks)
    dom.append(this.toolbar.element, this.scrollBox)
    this.preview = new NoteCodePreview(
      dom,
      () => this.attrs.source,
      state => this.toolbar.showPreview(state),
    )
    dom.addEventListener('mousedown', event => this.pressFrame(event))
    registerNodeViewCodeEditor(dom, { code: this.code, showSource: () => this.showSource() })
    this.stops = [
      registerCodeSurface(this.code),
      wireNoteCodeViewport(this.code, this.scrollBox),
      () => unregisterNodeViewCodeEditor(dom),
    ]
    applyStoredFolds(this.code, folds)
    this.showLanguage(language)
    this.showSize(isLargeBlock(source.length))
    this.showCollapsed()
    this.preview.sync(language, false)
    dom.addEventListener('dblclick', event => this.openDrawing(event))
    this.isUpdating = false
  }

  update(node: Node): boolean {
    if (node.type !== this.node.type) return false
    const before = this.attrs
    this.node = node
    const { source, language } = this.attrs
    const text = this.code.state.doc.toString()
    if (!noteCodeDocMatchesSource(text, source))
      this.showText(text, resolveNoteCodeDocument(source))
    const isLarge = isLargeBlock(source.length)
    if (language !== before.language || isLarge !== isLargeBlock(before.source.length)) {
      const support = noteCodeLanguageExtension(language, { noLint: isLarge })
      this.code.dispatch({ effects: this.language.reconfigure(support) })
      this.showLanguage(language, before.language)
      this.showSize(isLarge)
    }
    this.showCollapsed()
    this.preview.sync(language, this.code.hasFocus)
    return true
  }

  selectNode(): void {
    this.dom.classList.add('ProseMirror-selectednode')
  }

  deselectNode(): void {
    this.dom.classList.remove('ProseMirror-selectednode')
  }

  // Nothing that happens in the block is for the page's editor.
  stopEvent(): boolean {
    return true
  }

  ignoreMutation(): boolean {
    return true
  }

  destroy(): void {
    clearTimeout(this.languageTimer)
    this.toolbar.destroy()
    this.preview.destroy()
    for (const stop of this.stops) stop()
    this.code.destroy()
  }

  private get attrs(): CodeBlockAttrs {
    return this.node.attrs as CodeBlockAttrs
  }

  private createState(source: string, language: string): EditorState {
    const text = resolveNoteCodeDocument(source)
    const wrap = new Compartment()
    return createNoteCodeState(text, language, {
      languageCompartment: this.language,
      onDocChange: (changed, movedFolds) => {
        this.mirror(changed, movedFolds)
        this.findLanguageSoon()
        refreshNoteCodeSearchCount(this.dom, this.code)
      },
      onFoldsChange: folds => this.syncAttrs({ folds: folds || null }, { isLook: true }),
      formatBlock: () => formatNoteCodeBlock(this.code, this.attrs.language, this.hooks),
      onSelectAllEscalate: () => this.selectWholeNote(),
      extraExtensions: [
        Prec.highest(CodeView.domEventHandlers({ keydown: event => undoInPage(this.view, event) })),
        noteCodeSearchExtension(),
        wrap.of(buildWrapCompartment(text, wrap).extension),
        codeBoundaryEscapeKeymap(this.view, this.getPos),
        // A page that is only read has blocks that are only read.
        EditorState.changeFilter.of(() => this.isUpdating || this.view.editable),
        CodeView.domEventObservers({ paste: () => this.findLanguageOfPasted() }),
        CodeView.contentAttributes.of({ spellcheck: 'false' }),
        CodeView.updateListener.of(({ viewportChanged }) => {
          if (viewportChanged) {
            this.dom.dispatchEvent(new Event(CODE_DRAWN_EVENT, { bubbles: true }))
          }
        }),
        codeSurfaceTracker(view => ({
          view,
          getLanguage: () => this.attrs.language,
          setLanguage: language => this.syncAttrs({ language, langPinned: true }),
          unwrapToText: () => unwrapNoteCodeBlockToText(this.view, this.getPos),
        })),
      ],
    })
  }

  private mirror(text: string, movedFolds: string | undefined): void {
    const pos = this.getPos()
    if (this.isUpdating || pos === undefined) return
    const source = isNoteCodePlaceholderDocument(text) ? '' : text
    const tr = this.view.state.tr.setNodeAttribute(pos, 'source', source)
    if (movedFolds !== undefined) tr.setNodeAttribute(pos, 'folds', movedFolds || null)
    this.view.dispatch(tr.setMeta(NOTE_CODE_MIRROR_TR, !this.isReplacing))
  }

  private replaceSource(source: string): void {
    const { doc } = this.code.state
    const insert = linesOf(source)
    if (insert.eq(doc)) return
    this.isReplacing = true
    this.code.dispatch({ changes: { from: 0, to: doc.length, insert } })
    this.isReplacing = false
  }

  // `isLook`: the change is no step of the history by itself.
  private syncAttrs(
    attrs: Partial<Omit<CodeBlockAttrs, 'source'>>,
    { isLook = false }: { isLook?: boolean } = {},
  ): void {
    const pos = this.getPos()
    if (this.isUpdating || pos === undefined) return
    const { tr } = this.view.state
    for (const [name, value] of Object.entries(attrs)) {
      if (this.node.attrs[name] !== value) tr.setNodeAttribute(pos, name, value)
    }
    if (tr.docChanged) this.view.dispatch(tr.setMeta(NOTE_CODE_LOOKS_TR, isLook))
  }

  private showText(before: string, text: string): void {
    const change = textReplaceRange(before, text)
    if (!change) return
    this.isUpdating = true
    this.code.dispatch({
      changes: {
        from: change.start,
        to: change.endA,
        insert: text.slice(change.start, change.endB),
      },
      annotations: Transaction.addToHistory.of(false),
    })
    this.isUpdating = false
  }

  private showLanguage(language: string, before?: string): void {
    const { dom } = this
    if (before) dom.classList.remove(noteCodeLangClass(before))
    dom.classList.add(noteCodeLangClass(language))
    dom.dataset.lang = language
    dom.dataset.langLabel = noteCodeLangLabel(language) ?? language
    this.toolbar.showLanguage(language)
  }

  private showSize(isLarge: boolean): void {
    this.dom.toggleAttribute('data-large-source', isLarge)
    const { convertToPage } = this.hooks
    if (!isLarge || !convertToPage || this.escalateChip) return
    this.escalateChip = createEscalateChip(convertToPage)
    this.scrollBox.before(this.escalateChip)
  }

  private showCollapsed(): void {
    const { dom } = this
    const { collapsed, language, source } = this.attrs
    if (dom.dataset.collapsed === String(collapsed)) return
    const hadFocus = this.code.hasFocus
    dom.dataset.collapsed = String(collapsed)
    this.toolbar.showCollapsed(collapsed)
    this.collapsedBar?.remove()
    if (!collapsed) return
    this.collapsedBar = createCollapsedBar(language, source, () =>
      this.syncAttrs({ collapsed: false }),
    )
    this.scrollBox.before(this.collapsedBar)
    // Nobody should write where nothing is seen.
    if (hadFocus) this.collapsedBar.focus()
  }

  // A place found by the search can be where nothing is drawn.
  private showSource(): void {
    this.syncAttrs({ collapsed: false }, { isLook: true })
    this.preview.show(false)
  }

  private togglePreview(): void {
    const willShow = !this.preview.isShown
    const hadFocus = this.code.hasFocus
    this.preview.show(willShow)
    if (!willShow) this.code.focus()
    // Nobody should write where nothing is seen.
    else if (hadFocus && this.preview.isShown) moveSelectionOutOfCode(this.view, this.getPos, 1)
  }

  private openDrawing(event: MouseEvent): void {
    const { target } = event
    if (!(target instanceof Element) || !target.closest(`.${NOTE_CODE_PREVIEW_DIAGRAM_CLASS}`))
      return
    event.preventDefault()
    this.preview.show(false)
    this.code.focus()
  }

  private findLanguageSoon(): void {
    clearTimeout(this.languageTimer)
    this.languageTimer = setTimeout(() => this.findLanguage(), LANGUAGE_REST_MS)
  }

  // A whole text that comes into an empty block gets its colours at once.
  private findLanguageOfPasted(): void {
    if (isNoteCodePlaceholderSource(this.attrs.source)) {
      requestAnimationFrame(() => this.findLanguage())
    }
  }

  private findLanguage(): void {
    const { language, langPinned, source } = this.attrs
    if (langPinned || !this.dom.isConnected) return
    const found = resolveNoteCodeLanguage({ source, declaredLang: language })
    this.syncAttrs({ language: found }, { isLook: true })
  }

  // The first press selects the code, the second the page.
  private selectWholeNote(): boolean {
    const { state } = this.view
    this.view.dispatch(state.tr.setSelection(new AllSelection(state.doc)))
    this.view.focus()
    return true
  }

  // Beside its parts the block is no place to write: the caret goes to the line above.
  private pressFrame(event: MouseEvent): void {
    if (event.target !== this.dom) return
    event.preventDefault()
    if (event.button === 0) moveSelectionOutOfCode(this.view, this.getPos, -1)
  }
}
