/*
 * Dresses a maximized code block with a toolbar, a footer of counts and a split divider, drawn by
 * one React root around the block's live CodeMirror editor. News reaches React through two stores:
 * pane.watch wakes the toolbar, and LiveStats, told by an update listener inside the editor, wakes
 * the footer. Choices go the other way, as calls on the pane, its place and its preview. The
 * divider alone keeps its own state and writes it onto the block as styles. The function that
 * mounting returns must run while the editor can still take a dispatch.
 */
import { searchKeymap, searchPanelOpen } from '@codemirror/search'
import { EditorView, keymap } from '@codemirror/view'
import {
  Check,
  Code,
  Columns2,
  Copy,
  Eye,
  FileOutput,
  type LucideIcon,
  Minimize,
  Pilcrow,
} from 'lucide-react'
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { resolveNoteCodeLanguage } from '../../../../shared/code/detection/block-language'
import { isNoteCodeLanguage, NOTE_CODE_LANGUAGES } from '../../../../shared/code/languages'
import { LARGE_CODE_BODY_CHARS, MERMAID_RENDER_MAX_CHARS } from '../../../../shared/limits'
import { DEFAULT_LOCALE } from '../../../../shared/settings/record'
import { utf8ByteLength } from '../../../../shared/text/utf8'
import {
  box,
  buildWrapCompartment,
  type CodeEditorStats,
  CodeToolbar,
  findAndReplace,
  handleOfView,
  noteCodeSearchExtension,
  statsFromView,
  toggleSearchPanel,
} from '../../../text-editor'
import {
  Button,
  decimalText,
  ICON_MD,
  ICON_SM,
  LocaleContext,
  readCachedLocale,
  SegmentedControl,
  Tip,
  TooltipProvider,
  useT,
  useToastStore,
} from '../../../ui'
import {
  clampSplitRatio,
  type SplitOrientation,
  ToolbarButton,
  WorkspaceSplitter,
} from '../../../workspace'
import type { CodePane } from './code-pane'
import { NOTE_CODE_COPIED_MS } from './copy-button'
import type { NoteCodePreviewMode } from './preview'

// What a block of code has on the sheet: the tools, the search and the foot of a text page. They
// work on the block's own editor, so that its folds, its caret and what can be undone stay.
export function mountCodeBlockMaxSurface(pane: CodePane): () => void {
  const { dom, code, search, wrap } = pane
  // Made before the dispatch below, because the listener installed there reports to it.
  const stats = new LiveStats(code)
  const places = {
    toolbar: box('note-code-max-toolbar'),
    footer: box('note-code-max-footer'),
    divider: box('note-code-split-divider'),
    halves: box('note-code-split-metrics'),
  }
  // This box holds nothing to read. It is the container the splitter gets, so screen readers pass
  // over it.
  places.halves.ariaHidden = 'true'
  dom.prepend(places.toolbar)
  dom.append(places.footer, places.divider, places.halves)
  // The search compartment takes the sheet's whole set at once: find and replace, the search keys
  // and the listener for the footer. Whatever reconfigures it later removes all three together.
  code.dispatch({
    effects: search.reconfigure([
      findAndReplace(),
      keymap.of(searchKeymap),
      EditorView.updateListener.of(({ docChanged, selectionSet }) => {
        // A caret that moves changes line and column but not the size, so only a changed text is
        // measured again.
        if (docChanged || selectionSet) stats.tell(docChanged)
      }),
    ]),
  })
  // The root stands in the toolbar's box, and portals carry the footer and the divider into
  // theirs. So all three share one locale and one tooltip provider.
  const root = createRoot(places.toolbar)
  // A change of the language makes all blocks anew.
  const locale = { locale: readCachedLocale() ?? DEFAULT_LOCALE, setLocale() {} }
  root.render(
    <LocaleContext value={locale}>
      <TooltipProvider>
        <MaxToolbar pane={pane} />
        {createPortal(<MaxFooter stats={stats} />, places.footer)}
        {createPortal(<SplitDivider block={dom} halves={places.halves} />, places.divider)}
      </TooltipProvider>
    </LocaleContext>,
  )

  return () => {
    // Closed while the sheet's search extension is still in place; the dispatch below takes that
    // extension away.
    if (searchPanelOpen(code.state)) toggleSearchPanel(code)
    const { extension } = buildWrapCompartment(code.state.doc, wrap)
    // One transaction restores both compartments. The footer's listener goes with the sheet's
    // search set, so stats hears nothing more from here on.
    code.dispatch({
      effects: [search.reconfigure(noteCodeSearchExtension()), wrap.reconfigure(extension)],
    })
    // Not while React may be drawing.
    queueMicrotask(() => {
      // React first takes its content out of boxes that are still in the block; only then do the
      // boxes go.
      root.unmount()
      for (const place of Object.values(places)) place.remove()
    })
  }
}

function MaxToolbar({ pane }: { pane: CodePane }) {
  const t = useT()
  // Another text with another language is one step of the history.
  const isConverting = useRef(false)
  // The lazy initializer runs once, so the toolbar keeps one handle through every render. It is
  // the ordinary handle of the editor with replaceContent alone wrapped.
  const [handle] = useState(() => {
    const own = handleOfView(pane.code, pane.wrap, () => {})
    return {
      ...own,
      replaceContent(text: string) {
        // Set before the text changes and cleared in a microtask, so it stays true for the rest of
        // the same synchronous run. A language change that the toolbar reports in that run finds
        // it set, while one picked by hand later finds it false.
        isConverting.current = true
        queueMicrotask(() => {
          isConverting.current = false
        })
        own.replaceContent(text)
      },
    }
  })
  const editorRef = useRef(handle)
  // Most letters change nothing of this.
  useSyncExternalStore(pane.watch, () => {
    // The parts are joined to a string because React compares snapshots by identity, and a new
    // array would count as a change each time. A short pinned "json" block shown as source gives
    // "json,true,source,false,false", and typing keeps that until a part differs.
    const { language, langPinned, source } = pane.attrs
    const { mode, isTooLarge } = pane.preview.state
    return [language, langPinned, mode, isTooLarge, isLarge(source)].join()
  })
  const { language, langPinned, source } = pane.attrs
  // Either may be absent, and then its button isn't drawn.
  const { convertToPage, unwrapToText } = pane.place

  return (
    <CodeToolbar
      editorRef={editorRef}
      language={isNoteCodeLanguage(language) ? language : 'plaintext'}
      languagePinned={langPinned}
      languageOptions={NOTE_CODE_LANGUAGES}
      isLarge={isLarge(source)}
      hidePreviewSegment
      onLanguageChange={next => {
        // Null asks for detection: the language is found from the text, with the present one as a
        // hint, and the pin is taken off. A known name pins itself, and a name that isn't a note
        // language changes nothing.
        if (next === null) {
          const found = resolveNoteCodeLanguage({ source, declaredLang: language })
          pane.syncAttrs({ language: found, langPinned: false })
        } else if (isNoteCodeLanguage(next)) {
          const isLook = isConverting.current
          pane.syncAttrs({ language: next, langPinned: true }, { isLook })
        }
      }}
      chromeActions={
        <>
          <ViewMode pane={pane} />
          <CopyButton code={pane.code} />
          {unwrapToText && (
            <ToolbarButton
              label={t('codeBlockMax.unwrapText')}
              icon={Pilcrow}
              onClick={unwrapToText}
            />
          )}
          {convertToPage && (
            <ToolbarButton
              label={t('codeBlockMax.toPage')}
              icon={FileOutput}
              onClick={convertToPage}
            />
          )}
          <Tip content={t('codeBlockMax.restoreTip')}>
            <Button
              size="sm"
              aria-label={t('codeBlockMax.restore')}
              onMouseDown={event => event.preventDefault()}
              onClick={() => pane.place.setMaximized(false)}
            >
              <Minimize aria-hidden size={ICON_MD} />
              <span className="@max-[40rem]:hidden">{t('codeBlockMax.restore')}</span>
            </Button>
          </Tip>
        </>
      }
    />
  )
}

function isLarge(source: string): boolean {
  // Counts UTF-16 units, and a text of exactly the limit isn't large yet.
  return source.length > LARGE_CODE_BODY_CHARS
}

const VIEW_ICONS: Record<NoteCodePreviewMode, LucideIcon> = {
  source: Code,
  split: Columns2,
  preview: Eye,
}
const SOURCE = ['codeToolbar.previewSource', 'codeToolbar.previewSourceTip'] as const
const SPLIT = ['codeToolbar.previewSplit', 'codeBlockMax.viewSplitDiagramTip'] as const
const MARKUP = ['codeToolbar.previewPreview', 'codeToolbar.previewPreviewTip'] as const
const DIAGRAM = ['codeBlockMax.viewDiagram', 'codeBlockMax.viewDiagramTip'] as const

function ViewMode({ pane: { preview } }: { pane: CodePane }) {
  const t = useT()
  // Read straight from the preview, without a subscription here. The snapshot in MaxToolbar holds
  // language, mode and size, so its render brings this one along.
  const { kind, mode, isTooLarge } = preview.state
  if (!kind) return null
  const isDiagram = kind === 'diagram'
  // Split is offered for diagrams alone, since NoteCodePreview turns it into "preview" for the
  // other kinds.
  const modes: readonly NoteCodePreviewMode[] = isDiagram
    ? ['source', 'split', 'preview']
    : ['source', 'preview']
  const texts = { source: SOURCE, split: SPLIT, preview: isDiagram ? DIAGRAM : MARKUP }
  const limit = MERMAID_RENDER_MAX_CHARS.toLocaleString('ru-RU')
  return (
    <SegmentedControl
      value={mode}
      onChange={next => preview.show(next)}
      ariaLabel={t('codeBlockMax.viewMode')}
      items={modes.map(id => {
        const [label, tip] = texts[id]
        // The preview falls back to source for such a text anyway; the disabled button says why in
        // its tip.
        const disabled = isTooLarge && id !== 'source'
        const Icon = VIEW_ICONS[id]
        return {
          id,
          disabled,
          icon: <Icon aria-hidden size={ICON_SM} />,
          label: <span className="@max-[60rem]:hidden">{t(label)}</span>,
          ariaLabel: t(label),
          tip: disabled ? t('noteCode.diagramTooLarge', { limit }) : t(tip),
        }
      })}
    />
  )
}

function CopyButton({ code }: { code: EditorView }) {
  const t = useT()
  // A count rather than a flag: a second copy while the tick still shows changes 1 to 2, which
  // clears the first timer and starts a full new one. The count is also the key of the status
  // line, which is therefore a new element for each copy.
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (copies === 0) return
    const timer = setTimeout(() => setCopies(0), NOTE_CODE_COPIED_MS)
    return () => clearTimeout(timer)
  }, [copies])
  // Both outcomes are handled here, so the caller may drop the promise. A failure leaves the count
  // alone and shows a toast.
  const copy = () =>
    navigator.clipboard.writeText(code.state.doc.toString()).then(
      () => setCopies(count => count + 1),
      () => useToastStore.getState().push(t('noteCode.copyFailed'), 'error'),
    )
  const isCopied = copies > 0
  return (
    <>
      <ToolbarButton
        label={t(isCopied ? 'noteCode.copied' : 'codeBlockMax.copy')}
        icon={isCopied ? Check : Copy}
        onClick={() => void copy()}
      />
      <span key={copies} role="status" className="sr-only">
        {isCopied && t('noteCode.copied')}
      </span>
    </>
  )
}

interface FooterStats extends CodeEditorStats {
  bytes: number
}

/**
 * A small store between CodeMirror and React. It holds one finished object of figures and replaces
 * it only in tell().
 */
class LiveStats {
  private readonly listeners = new Set<() => void>()
  private bytes: number
  private now: FooterStats

  constructor(private readonly code: EditorView) {
    // The size comes first, because read() copies it into the figures.
    this.bytes = this.measure()
    this.now = this.read()
  }

  /**
   * Must give the same object until tell() runs: a fresh one at each call would make
   * useSyncExternalStore render without end. It and subscribe are arrow functions because React
   * calls them detached from the instance.
   */
  get = (): FooterStats => this.now

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  tell(isTextNew: boolean): void {
    if (isTextNew) this.bytes = this.measure()
    // The new figures stand before any listener runs, since React reads them through get() when it
    // is told.
    this.now = this.read()
    for (const listener of this.listeners) listener()
  }

  private read(): FooterStats {
    return { ...statsFromView(this.code, null), bytes: this.bytes }
  }

  // Reads all of the text.
  private measure(): number {
    return utf8ByteLength(this.code.state.doc.toString())
  }
}

function MaxFooter({ stats }: { stats: LiveStats }) {
  const t = useT()
  const { line, column, selectionChars, lines, chars, bytes } = useSyncExternalStore(
    stats.subscribe,
    stats.get,
  )
  return (
    <>
      <span>{t('codeBlockMax.cursorPosition', { line, column })}</span>
      {selectionChars > 0 && <span>{t('codeBlockMax.selected', { count: selectionChars })}</span>}
      <span className="flex-1" />
      <span>{t('codeBlockMax.lines', { count: lines })}</span>
      <span>{t('codeBlockMax.chars', { count: chars })}</span>
      <span>
        {bytes < 1024
          ? t('codeBlockMax.unitBytes', { count: bytes })
          : t('codeBlockMax.unitKb', { count: formatKb(bytes) })}
      </span>
    </>
  )
}

const KB = 1024

function formatKb(bytes: number): string {
  // One decimal below 100 KB and none from there on: 1536 bytes become 1.5, and 204800 become 200.
  // The footer calls this from 1024 bytes up and shows smaller sizes as bytes.
  return decimalText(bytes / KB, bytes < 100 * KB ? 1 : 0)
}

function SplitDivider({ block, halves }: { block: HTMLElement; halves: HTMLElement }) {
  // Kept only while the sheet is mounted, so the next one starts with equal halves again.
  const [ratio, setRatio] = useState(0.5)
  const [orientation, setOrientation] = useState<SplitOrientation>('vertical')
  // The splitter wants a ref, but this element was made outside React. The memo keeps the
  // wrapper's identity from render to render.
  const container = useMemo(() => ({ current: halves }), [halves])
  useEffect(() => {
    // The two shares add up to one: a ratio of 0.3 gives 0.3fr and 0.7fr.
    block.style.setProperty('--note-code-split-a', `${ratio}fr`)
    block.style.setProperty('--note-code-split-b', `${1 - ratio}fr`)
    block.dataset.splitOrientation = orientation
    // Runs before each new setting as well as at the end, so the block goes back to its page
    // without a trace of the split.
    return () => {
      block.style.removeProperty('--note-code-split-a')
      block.style.removeProperty('--note-code-split-b')
      delete block.dataset.splitOrientation
    }
  }, [block, ratio, orientation])
  return (
    <WorkspaceSplitter
      containerRef={container}
      orientation={orientation}
      onRatio={next => setRatio(clampSplitRatio(next))}
      onReset={() => setRatio(0.5)}
      onToggleOrientation={() =>
        setOrientation(orientation === 'vertical' ? 'horizontal' : 'vertical')
      }
    />
  )
}
