/*
 * Shows a block's text in its other form and decides when that has to be drawn again. Requests
 * come from show(), from sync() after changes, from the theme and from the pane coming near the
 * screen, and all end in render(). That compares a key of everything the drawing depends on with
 * the last one and starts draw() only for a new key. The mode itself lives in an attribute of the
 * block, and turnTo() is the one place here that changes it. Since drawing is asynchronous, the
 * key also tells whether an answer is still wanted.
 */
import { MERMAID_RENDER_MAX_CHARS } from '../../../../shared/limits'
import {
  buildPreviewSrcDoc,
  destroyMermaidView,
  loadPageLook,
  passFramePresses,
  renderMermaidSvg,
  renderMermaidView,
} from '../../../document'
import { box, type CodePreviewKind, codePreviewKind } from '../../../text-editor'
import { translateCached } from '../../../ui'
import {
  NOTE_CODE_PREVIEW_ATTR,
  NOTE_CODE_PREVIEW_CLASS,
  NOTE_CODE_PREVIEW_DIAGRAM_CLASS,
} from './names'
import { NEAR_PX } from './when-near'

// "split" shows text and drawing beside each other: there is room for both on the sheet alone.
export type NoteCodePreviewMode = 'source' | 'split' | 'preview'

export interface PreviewState {
  // Null: texts in this language have no other form.
  kind: CodePreviewKind | null
  mode: NoteCodePreviewMode
  isTooLarge: boolean
}

// The drawing beside a text follows when one rests.
const SPLIT_RENDER_REST_MS = 300

// The other form of a block's text, in the place of its editor: a drawing for Mermaid, a page
// for Markdown and HTML.
export class NoteCodePreview {
  private readonly pane = box(NOTE_CODE_PREVIEW_CLASS)
  private language = ''
  private isDiagram = false
  private isMaximized = false
  private restTimer: ReturnType<typeof setTimeout> | undefined
  /**
   * Without the observer every pane counts as near and is drawn at once. With it, nothing is drawn
   * until the first report.
   */
  private isNear = typeof IntersectionObserver === 'undefined'
  private readonly nearness: IntersectionObserver | null
  private readonly themes = new MutationObserver(() => this.render())
  private told: PreviewState | null = null
  // What was drawn last, or is being drawn.
  private input = ''
  private diagram: HTMLElement | null = null
  private dropDiagram = () => {}
  private leaveFrame = () => {}

  constructor(
    private readonly block: HTMLElement,
    private readonly readText: () => string,
    private readonly onChange: (state: PreviewState) => void,
  ) {
    this.nearness = this.isNear
      ? null
      : new IntersectionObserver(
          entries => {
            this.isNear = entries.some(entry => entry.isIntersecting)
            this.render()
          },
          { rootMargin: `${NEAR_PX}px`, scrollMargin: `${NEAR_PX}px` },
        )
  }

  get mode(): NoteCodePreviewMode {
    // An absent or unknown value reads as "source".
    const mode = this.block.getAttribute(NOTE_CODE_PREVIEW_ATTR)
    return mode === 'split' || mode === 'preview' ? mode : 'source'
  }

  get state(): PreviewState {
    const kind = codePreviewKind(this.language)
    // Only diagrams have a limit, and a text of exactly that length is still drawn.
    const isTooLarge = kind === 'diagram' && this.readText().length > MERMAID_RENDER_MAX_CHARS
    return { kind, mode: this.mode, isTooLarge }
  }

  show(wanted: NoteCodePreviewMode): void {
    this.turnTo(wanted)
    this.render()
  }

  // After each change of text or language. A block that becomes a diagram is shown as one,
  // unless somebody is writing in it.
  sync(language: string, isWriting: boolean, isMaximized: boolean): void {
    // Compared before the field is overwritten below, as is isDiagram.
    const hasMoved = isMaximized !== this.isMaximized
    this.language = language
    this.isMaximized = isMaximized
    const isDiagram = codePreviewKind(language) === 'diagram'
    const hasTurned = isDiagram !== this.isDiagram
    this.isDiagram = isDiagram
    // The field starts as false, so the first sync of a Mermaid block counts as a turn and shows
    // the drawing. Without a turn, the present mode is put through the rules again: a split that
    // has left the sheet becomes "preview", and a diagram grown too long becomes "source".
    if (hasTurned) this.turnTo(isDiagram && !isWriting ? 'preview' : 'source')
    else this.turnTo(this.mode)
    // Each change restarts the wait: keys at 0, 100 and 200 ms lead to one drawing at 500 ms. A
    // move to or from the sheet is drawn at once.
    clearTimeout(this.restTimer)
    if (this.mode !== 'split' || hasMoved) this.render()
    else this.restTimer = setTimeout(() => this.render(), SPLIT_RENDER_REST_MS)
  }

  destroy(): void {
    this.clear()
  }

  private turnTo(wanted: NoteCodePreviewMode): void {
    // The state is read once here, so state.mode stays the old mode even after the attribute has
    // changed.
    const { block, pane, state } = this
    const mode = this.allowed(wanted, state)
    if (mode !== state.mode) {
      // Only the way out of "source" puts the pane in and starts the observers, because clear()
      // disconnected them on the way back. Between "split" and "preview" the pane stays, drawing
      // and all.
      if (state.mode === 'source') {
        block.querySelector(':scope > .note-code-scroll')?.after(pane)
        this.nearness?.observe(pane)
        this.themes.observe(document.documentElement, { attributeFilter: ['data-theme'] })
      }
      if (mode === 'source') {
        block.removeAttribute(NOTE_CODE_PREVIEW_ATTR)
        this.clear()
        pane.remove()
      } else block.setAttribute(NOTE_CODE_PREVIEW_ATTR, mode)
    }
    this.tell({ ...state, mode })
  }

  private allowed(
    wanted: NoteCodePreviewMode,
    { kind, isTooLarge }: PreviewState,
  ): NoteCodePreviewMode {
    if (kind === null || isTooLarge) return 'source'
    // A wish for "split" holds only for a diagram on the sheet. A Markdown block, or a diagram in
    // its page, gets "preview" instead.
    return wanted === 'split' && !(kind === 'diagram' && this.isMaximized) ? 'preview' : wanted
  }

  // Called with every key, and hardly ever with news.
  private tell(state: PreviewState): void {
    const { told } = this
    // Before the first report told is null, so its kind reads as undefined and differs even from a
    // null kind. That ends the test before told.mode is reached.
    const isNews =
      told?.kind !== state.kind || told.mode !== state.mode || told.isTooLarge !== state.isTooLarge
    this.told = state
    if (isNews) this.onChange(state)
  }

  private clear(): void {
    clearTimeout(this.restTimer)
    this.nearness?.disconnect()
    this.themes.disconnect()
    this.dropDiagram()
    this.dropDiagram = () => {}
    this.leaveFrame()
    this.diagram = null
    // A drawing still under way finds another key than its own and is dropped, as no real key is
    // empty.
    this.input = ''
    this.pane.replaceChildren()
  }

  private render(): void {
    // Nothing is lost by leaving: the observer calls again when the pane comes near, and the key
    // still differs then.
    if (this.mode === 'source' || !this.isNear) return
    const text = this.readText()
    const theme = document.documentElement.dataset.theme === 'light' ? 'light' : 'dark'
    const place = this.isMaximized ? 'sheet' : 'page'
    // Theme and place count for diagrams alone, so a change of theme redraws a diagram and leaves
    // a frame as it is. The separator keeps neighbouring parts from running together.
    const input = [this.language, this.isDiagram ? theme + place : '', text].join('\u0001')
    if (input === this.input) return
    // Noted before drawing begins, so the same request isn't started twice. A failure clears it
    // for another try, unless a newer request has taken its place.
    this.input = input
    this.draw(text, theme, () => input === this.input).catch(error => {
      if (input === this.input) this.input = ''
      console.error('The preview of a code block failed:', error)
    })
  }

  // An answer that comes when something newer is asked for is dropped.
  private async draw(text: string, theme: 'light' | 'dark', isWanted: () => boolean) {
    if (!this.isDiagram) {
      const isMarkdown = this.language === 'markdown'
      const pageLook = isMarkdown ? await loadPageLook() : ''
      // Loading the look may have taken a while, and the text or mode may have changed since.
      if (!isWanted()) return
      const frame = document.createElement('iframe')
      frame.className = 'note-code-preview-frame'
      frame.title = translateCached('noteCode.previewFrameTitle')
      // Nothing runs in it but what tells the keys.
      frame.setAttribute('sandbox', 'allow-scripts')
      if (!isMarkdown) frame.style.background = '#fff'
      frame.srcdoc = buildPreviewSrcDoc(text, isMarkdown ? 'markdown' : 'html', {
        searchBridge: true,
        ground: isMarkdown ? 'page' : 'plain',
        pageLook,
      })
      // Lets go of the old frame before it is replaced. clear() uses the same field for the last
      // one.
      this.leaveFrame()
      this.leaveFrame = passFramePresses(frame)
      this.pane.replaceChildren(frame)
      return
    }
    const result = await renderMermaidSvg(text, theme)
    if (!isWanted()) return
    // One host serves all drawings until clear(), so a new text updates the view in place. Putting
    // the host in for the first time also throws out a frame left from another language.
    const host = this.diagram ?? box(NOTE_CODE_PREVIEW_DIAGRAM_CLASS)
    if (!this.diagram) this.pane.replaceChildren(host)
    this.diagram = host
    this.dropDiagram = () => destroyMermaidView(host)
    if (result.ok) {
      // An earlier error stands in the host as plain text and must go before the view is drawn
      // there.
      if (host.dataset.diagramError) host.replaceChildren()
      delete host.dataset.diagramError
      renderMermaidView(host, result.svg, { mode: this.isMaximized ? 'fill' : 'hug' })
      return
    }
    // The same text may succeed the next time.
    this.input = ''
    // The old view is taken down before the message replaces its content. The host stays and takes
    // the next drawing that succeeds.
    destroyMermaidView(host)
    host.dataset.diagramError = 'true'
    host.textContent = result.error
  }
}
