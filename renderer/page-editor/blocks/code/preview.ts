import { MERMAID_RENDER_MAX_CHARS } from '../../../../shared/limits'
import { box, type CodePreviewKind, codePreviewKind } from '../../../text-editor'
import { translateCached } from '../../../ui'
import {
  NOTE_CODE_PREVIEW_ATTR,
  NOTE_CODE_PREVIEW_CLASS,
  NOTE_CODE_PREVIEW_DIAGRAM_CLASS,
} from './names'

export interface PreviewState {
  // Null: texts in this language have no other form.
  kind: CodePreviewKind | null
  isShown: boolean
  isTooLarge: boolean
}

// Draws before one gets there.
const NEAR_PX = 600

// The other form of a block's text, in the place of its editor: a drawing for Mermaid, a page
// for Markdown and HTML. What it is drawn with comes with the first one that is shown.
export class NoteCodePreview {
  private readonly pane = box(NOTE_CODE_PREVIEW_CLASS)
  private language = ''
  private isDiagram = false
  private isNear = typeof IntersectionObserver === 'undefined'
  private readonly nearness: IntersectionObserver | null
  private readonly themes = new MutationObserver(() => this.render())
  private told: PreviewState | null = null
  // What was drawn last, or is being drawn.
  private input = ''
  private diagram: HTMLElement | null = null
  private dropDiagram = () => {}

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
          { rootMargin: `${NEAR_PX}px` },
        )
  }

  get isShown(): boolean {
    return this.block.hasAttribute(NOTE_CODE_PREVIEW_ATTR)
  }

  show(isWanted: boolean): void {
    const { block, pane } = this
    const state = this.stateOf()
    const isShown = isWanted && state.kind !== null && !state.isTooLarge
    if (isShown !== this.isShown) {
      if (isShown) {
        block.append(pane)
        block.setAttribute(NOTE_CODE_PREVIEW_ATTR, 'preview')
        this.nearness?.observe(pane)
        this.themes.observe(document.documentElement, { attributeFilter: ['data-theme'] })
      } else {
        block.removeAttribute(NOTE_CODE_PREVIEW_ATTR)
        this.clear()
        pane.remove()
      }
    }
    this.tell({ ...state, isShown })
    this.render()
  }

  // After each change of text or language. A block that becomes a diagram is shown as one,
  // unless somebody is writing in it.
  sync(language: string, isWriting: boolean): void {
    this.language = language
    const isDiagram = codePreviewKind(language) === 'diagram'
    const hasTurned = isDiagram !== this.isDiagram
    this.isDiagram = isDiagram
    this.show(hasTurned ? isDiagram && !isWriting : this.isShown)
  }

  destroy(): void {
    this.clear()
  }

  // Asked with every key, and hardly ever news.
  private tell(state: PreviewState): void {
    const { told } = this
    const isNews =
      told?.kind !== state.kind ||
      told.isShown !== state.isShown ||
      told.isTooLarge !== state.isTooLarge
    this.told = state
    if (isNews) this.onChange(state)
  }

  private stateOf(): PreviewState {
    const kind = codePreviewKind(this.language)
    const isTooLarge = kind === 'diagram' && this.readText().length > MERMAID_RENDER_MAX_CHARS
    return { kind, isShown: this.isShown, isTooLarge }
  }

  private clear(): void {
    this.nearness?.disconnect()
    this.themes.disconnect()
    this.dropDiagram()
    this.dropDiagram = () => {}
    this.diagram = null
    this.input = ''
    this.pane.replaceChildren()
  }

  private render(): void {
    if (!this.isShown || !this.isNear) return
    const text = this.readText()
    const theme = document.documentElement.dataset.theme === 'light' ? 'light' : 'dark'
    const input = [this.language, this.isDiagram ? theme : '', text].join('\u0001')
    if (input === this.input) return
    this.input = input
    this.draw(text, theme, () => input === this.input).catch(error => {
      if (input === this.input) this.input = ''
      console.error('The preview of a code block failed:', error)
    })
  }

  // An answer that comes when something newer is asked for is dropped.
  private async draw(text: string, theme: 'light' | 'dark', isWanted: () => boolean) {
    const forms = await import('../../../document')
    if (!this.isDiagram) {
      const isMarkdown = this.language === 'markdown'
      const pageLook = isMarkdown ? await forms.loadPageLook() : ''
      if (!isWanted()) return
      const frame = document.createElement('iframe')
      frame.className = 'note-code-preview-frame'
      frame.title = translateCached('noteCode.previewFrameTitle')
      // Nothing is allowed to it.
      frame.setAttribute('sandbox', '')
      frame.srcdoc = forms.buildPreviewSrcDoc(text, isMarkdown ? 'markdown' : 'html', {
        ground: isMarkdown ? 'page' : 'plain',
        pageLook,
      })
      this.pane.replaceChildren(frame)
      return
    }
    const result = await forms.renderMermaidSvg(text, theme)
    if (!isWanted()) return
    const host = this.diagram ?? box(NOTE_CODE_PREVIEW_DIAGRAM_CLASS)
    if (!this.diagram) this.pane.replaceChildren(host)
    this.diagram = host
    this.dropDiagram = () => forms.destroyMermaidView(host)
    if (result.ok) {
      if (host.dataset.diagramError) host.replaceChildren()
      delete host.dataset.diagramError
      forms.renderMermaidView(host, result.svg, { mode: 'hug' })
      return
    }
    // The same text may succeed the next time.
    this.input = ''
    forms.destroyMermaidView(host)
    host.dataset.diagramError = 'true'
    host.textContent = result.error
  }
}
