/*
 * Draws the row of tools over a text editor and runs them on it. The language and isLarge decide
 * which tools appear, while the clicks reach the editor through editorRef at the moment they
 * happen. Formatting, minifying and conversion act on the text, and conversion also reports the
 * new language to the owner. The wrap button reads its state back from the editor's DOM, so it
 * follows changes made elsewhere too.
 */
import {
  ArrowRightLeft,
  Braces,
  ChevronsDownUp,
  ChevronsUpDown,
  ListFilter,
  Search,
  Shrink,
  WrapText,
} from 'lucide-react'
import { type ReactNode, type RefObject, useEffect, useState } from 'react'
import { minifyJson } from '../../../shared/code/structured/json-tools'
import { minifyXml } from '../../../shared/code/structured/xml-tools'
import { WRAP_MAX_LINE_CHARS } from '../../../shared/limits'
import { Tip, translateCached, useT, useToastStore } from '../../ui'
import { EditorToolbar, ToolbarButton, ToolbarRule } from '../../workspace'
import { capsFor, codePreviewKind } from '../editor/capabilities'
import type { CodeEditorHandle } from '../editor/code-editor-handle'
import { withLanguage } from '../editor/language-step'
import { useCodeDecodeStore } from '../page/code-decode-store'
import { convertText } from '../structure/convert-text'
import { formatDocument } from '../structure/format-document'
import { useLogFilterStore } from '../structure/log-filter'
import { CodeLanguageListbox, type ToolbarLanguage } from './code-language-listbox'
import { MermaidTemplateMenu, type OnPickTemplate } from './mermaid-templates'
import { type CodePreviewMode, useCodePreviewStore } from './preview-mode'
import { PreviewModeSegment, russianNumber } from './preview-mode-segment'
import { ToolsMenu } from './tools-menu'

export interface CodeToolbarProps {
  // The editor that the tools act on. Empty while it mounts.
  editorRef: RefObject<CodeEditorHandle | null>
  language: ToolbarLanguage
  // The user has chosen it.
  languagePinned?: boolean
  // Null: the language is to be found by itself.
  onLanguageChange(language: ToolbarLanguage | null): void
  // The text is too long for tools that read all of it.
  isLarge: boolean
  // The text page. Absent for a code block.
  pageItemId?: string | undefined
  // What acts on the page or block as a whole.
  chromeActions?: ReactNode
  // Absent: those of a text page.
  languageOptions?: readonly ToolbarLanguage[]
  /**
   * Hides the mode buttons alone; the template menu of a diagram stays.
   */
  hidePreviewSegment?: boolean
  // Absent: that of the focused page.
  previewMode?: CodePreviewMode
  // Finds in what the preview shows, while it stands in place of the text.
  onPreviewSearch?: () => void
  // The diagram is too long to be drawn.
  diagramOverCap?: boolean
  /**
   * Has an effect for a diagram only, and not while isLarge is set.
   */
  onPickDiagramTemplate?: OnPickTemplate
}

const COMPACT_BELOW_PX = 940

// The row above a text page, and above a code block at full size.
export function CodeToolbar(props: CodeToolbarProps) {
  const { editorRef, language, isLarge, pageItemId, chromeActions, onPickDiagramTemplate } = props
  const { languagePinned = false, hidePreviewSegment = false, diagramOverCap = false } = props
  const t = useT()
  // Kept out of the props because the editor may switch wrapping without the toolbar.
  const isWrapped = useLineWrapping(editorRef)
  const logFilter = useLogFilterStore()
  const isDecoding = useCodeDecodeStore(({ views }) => views.has(pageItemId ?? ''))
  const focusedMode = useCodePreviewStore(({ mode }) => mode)
  // The default steps in only for an undefined prop, so a given mode wins over that of the focused
  // page.
  const { previewMode = focusedMode } = props

  // A long text is treated as plain whatever its language: a large JSON page loses format, minify,
  // convert and fold, but keeps search and wrapping.
  const caps = isLarge ? capsFor('plain') : capsFor(language)
  const kind = isLarge ? null : codePreviewKind(language)
  // Separate from kind, which the template menu and the rule before chromeActions still go by.
  const previewKind = hidePreviewSegment ? null : kind
  const canConvert = caps.canConvertToYaml || caps.canConvertToJson
  // Search goes to the preview only while that alone is shown. In split mode, during decoding or
  // without a handler this is undefined, and the button opens the editor's own search.
  const searchPreview =
    previewKind && previewMode === 'preview' && !isDecoding ? props.onPreviewSearch : undefined

  // The tools menu stays on a text page of any length, without its line tools when the text is
  // large; a large code block has no menu at all.
  return (
    <EditorToolbar
      compactBelowPx={COMPACT_BELOW_PX}
      end={
        <>
          {onPickDiagramTemplate && kind === 'diagram' && (
            <MermaidTemplateMenu onPick={onPickDiagramTemplate} />
          )}
          {previewKind && !isDecoding && (
            <PreviewModeSegment kind={previewKind} mode={previewMode} overCap={diagramOverCap} />
          )}
          {chromeActions && kind && <ToolbarRule />}
          {chromeActions}
        </>
      }
    >
      <CodeLanguageListbox
        language={language}
        languagePinned={languagePinned}
        disabled={isLarge}
        languages={props.languageOptions}
        onLanguageChange={props.onLanguageChange}
      />
      {isLarge && <LargeBadge isPlain={language === 'plain'} />}
      {(caps.canFormat || caps.canFold) && <ToolbarRule />}
      {caps.canFormat && (
        <>
          <ToolbarButton
            label={t('codeToolbar.format')}
            icon={Braces}
            onClick={() => {
              // Read at the click, not while rendering, when the ref may still be empty or hold an
              // earlier editor.
              const editor = editorRef.current
              if (editor?.getView()) formatDocument(editor, language)
            }}
          />
          <ToolbarButton
            label={t('codeToolbar.minify')}
            icon={Shrink}
            onClick={() => minify(editorRef.current, language)}
          />
        </>
      )}
      {canConvert && (
        <ToolbarButton
          label={t(
            caps.canConvertToYaml ? 'codeToolbar.convertToYaml' : 'codeToolbar.convertToJson',
          )}
          icon={ArrowRightLeft}
          onClick={() => convert(editorRef.current, caps.canConvertToYaml, props.onLanguageChange)}
        />
      )}
      {caps.canFold && (
        <>
          <ToolbarButton
            label={t('codeToolbar.foldAll')}
            icon={ChevronsDownUp}
            onClick={() => editorRef.current?.foldAll()}
          />
          <ToolbarButton
            label={t('codeToolbar.unfoldAll')}
            icon={ChevronsUpDown}
            onClick={() => editorRef.current?.unfoldAll()}
          />
        </>
      )}
      <ToolbarRule />
      {(pageItemId || !isLarge) && (
        <ToolsMenu editorRef={editorRef} itemId={pageItemId} showLines={!isLarge} />
      )}
      <ToolbarButton
        label={t('codeToolbar.findReplace')}
        icon={Search}
        onClick={searchPreview ?? (() => editorRef.current?.toggleSearch())}
      />
      {caps.isLog && (
        <ToolbarButton
          label={t('codeToolbar.logFilter')}
          icon={ListFilter}
          pressed={logFilter.open}
          onClick={() => logFilter.setOpen(!logFilter.open)}
        />
      )}
      <ToolbarButton
        label={t('codeToolbar.wrap')}
        icon={WrapText}
        pressed={isWrapped}
        onClick={() => setLineWrap(editorRef.current, !isWrapped)}
      />
    </EditorToolbar>
  )
}

/**
 * The hint differs for plain text, which has no language features to lose.
 */
function LargeBadge({ isPlain }: { isPlain: boolean }) {
  const t = useT()
  return (
    <Tip content={t(isPlain ? 'codeToolbar.largeHintPlain' : 'codeToolbar.largeHintViewport')}>
      <span className="ml-2 rounded-sm bg-warning-tint px-1.5 text-warning">
        {t('codeToolbar.largeBadge')}
      </span>
    </Tip>
  )
}

// Read from the editor itself: it ends the wrapping when a line gets too long.
function useLineWrapping(editorRef: RefObject<CodeEditorHandle | null>): boolean {
  // False until the effect has read the editor for the first time.
  const [isWrapped, setWrapped] = useState(false)
  // After every rendering: the editor may be another one by now.
  useEffect(() => {
    const content = editorRef.current?.getView()?.contentDOM
    // With no editor yet there is nothing to watch; the effect has no dependency list, so the next
    // rendering tries again.
    if (!content) return
    // Setting the value it already has doesn't keep React rendering, so an effect that runs after
    // each rendering doesn't loop.
    const read = () => setWrapped(content.classList.contains('cm-lineWrapping'))
    read()
    const observer = new MutationObserver(read)
    // Limited to the class attribute, since typing changes the content all the time and says
    // nothing about wrapping.
    observer.observe(content, { attributeFilter: ['class'] })
    // Runs before the next effect as well, so there is one observer at a time and none left on a
    // replaced editor.
    return () => observer.disconnect()
  })
  return isWrapped
}

/**
 * Sets no state for the button: an accepted change alters the class on the content, and
 * useLineWrapping picks it up from there.
 */
function setLineWrap(editor: CodeEditorHandle | null, isOn: boolean): void {
  // Turning wrapping off never raises the toast. Turning it on passes quietly when the editor
  // accepts, and otherwise the limit is named.
  if (editor?.setLineWrap(isOn) || !isOn) return
  const limit = russianNumber(WRAP_MAX_LINE_CHARS)
  toast(translateCached('codeToolbar.wrapLockedLongLine', { limit }), 'info')
}

function minify(editor: CodeEditorHandle | null, language: ToolbarLanguage): void {
  if (!editor?.getView()) return
  const text = editor.getValue()
  // Only JSON can be refused here. Any other language goes through minifyXml, whose text is
  // wrapped as a success to give both branches one shape.
  const result =
    language === 'json'
      ? minifyJson(text, translateCached)
      : { ok: true as const, text: minifyXml(text) }
  // A refusal leaves the text as it was and shows the reason.
  if (result.ok) editor.replaceContent(result.text)
  else toast(result.error, 'error')
}

function convert(
  editor: CodeEditorHandle | null,
  toYaml: boolean,
  onLanguageChange: CodeToolbarProps['onLanguageChange'],
): void {
  const view = editor?.getView()
  if (!view) return
  // The text arrives through the callback, which does both steps together: no callback, no change
  // of text or language.
  void convertText(view, toYaml, text => {
    editor?.replaceContent(text, [withLanguage])
    // For a JSON page toYaml is true, so the new text is followed by yaml. A named language, not
    // null, means it isn't left to detection.
    onLanguageChange(toYaml ? 'yaml' : 'json')
  })
}

/**
 * Goes through getState, as its callers are plain functions that can't use hooks.
 */
function toast(message: string, level: 'info' | 'error'): void {
  useToastStore.getState().push(message, level)
}
