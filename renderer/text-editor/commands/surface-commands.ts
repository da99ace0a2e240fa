/*
 * Lists the palette commands for the code editor used last: some rework its whole text, others its
 * main selection. Both the check and the action of a command ask surface() again, so they meet the
 * editor, language and selection of that moment, and do nothing when no editor is in view.
 * Whole-text changes go through transform, or through convert when the language changes with the
 * text, and the selection tools get their view from onView.
 */
import type { EditorView } from '@codemirror/view'
import {
  isJsonSelection,
  unescapeJsonSelection,
} from '../../../shared/code/structured/json-selection'
import {
  minifyJson,
  prettyPrintJson,
  type TextTransformResult,
} from '../../../shared/code/structured/json-tools'
import { formatXml, minifyXml } from '../../../shared/code/structured/xml-tools'
import type { PaletteEntry } from '../../shell'
import { translateCached, useToastStore } from '../../ui'
import { useEditorStore } from '../../workspace'
import { type ActiveCodeSurface, getActiveCodeSurface } from '../editor/active-code-surface'
import { capsFor } from '../editor/capabilities'
import { getCodeEditorForItem } from '../editor/code-editor-handle'
import { withLanguage } from '../editor/language-step'
import { replaceText } from '../editor/replace-text'
import { convertText } from '../structure/convert-text'
import {
  HASH_SELECTION_MAX_CHARS,
  runDecodeSelection,
  runDecodeToPane,
  runFormatSelection,
  runHashSelection,
  runUnescapeSelection,
  SELECTION_TOOLS_MAX_CHARS,
} from '../structure/selection-tools'

// What is done with the code that was written in last: a text page, or a block in a page.
export const surfaceCommands: readonly PaletteEntry[] = [
  {
    id: 'json-format',
    group: 'tools',
    title: 'palette.jsonFormat',
    isApplicable: isIn('json'),
    run: () => transform(text => prettyPrintJson(text, translateCached)),
  },
  {
    id: 'json-minify',
    group: 'tools',
    title: 'palette.jsonMinify',
    isApplicable: isIn('json'),
    run: () => transform(text => minifyJson(text, translateCached)),
  },
  {
    id: 'json-to-yaml',
    group: 'tools',
    title: 'palette.jsonToYaml',
    // Goes by what the language can do and not by its name, so a further language that is marked
    // as convertible gets the command without a change here.
    isApplicable: () => capsFor(language()).canConvertToYaml,
    run: () => convert('yaml'),
  },
  {
    id: 'yaml-to-json',
    group: 'tools',
    title: 'palette.yamlToJson',
    isApplicable: () => capsFor(language()).canConvertToJson,
    run: () => convert('json'),
  },
  {
    id: 'xml-format',
    group: 'tools',
    title: 'palette.xmlFormat',
    isApplicable: isIn('xml'),
    // The XML tools return bare text, so it is wrapped as a success and the error branch of
    // transform stays out of play.
    run: () => transform(text => ({ ok: true, text: formatXml(text) })),
  },
  {
    id: 'xml-minify',
    group: 'tools',
    title: 'palette.xmlMinify',
    isApplicable: isIn('xml'),
    run: () => transform(text => ({ ok: true, text: minifyXml(text) })),
  },
  {
    id: 'code-unwrap-text',
    group: 'tools',
    title: 'palette.unwrapCodeBlock',
    // Having the method is the condition: a surface without unwrapToText is not offered the
    // command.
    isApplicable: () => surface()?.unwrapToText !== undefined,
    run: () => surface()?.unwrapToText?.(),
  },
  {
    id: 'code-compare-inline',
    group: 'tools',
    title: 'palette.codeCompareInline',
    isApplicable: () => surface()?.toggleCompare !== undefined,
    run: () => surface()?.toggleCompare?.(),
  },
  {
    id: 'format-selection',
    group: 'tools',
    title: 'palette.formatSelection',
    isApplicable: () => isJsonSelection(shortSelection()),
    run: onView(runFormatSelection),
  },
  {
    id: 'unescape-selection',
    group: 'tools',
    title: 'palette.unescapeSelection',
    // Tries the whole unescaping and keeps only whether it worked. The cap in shortSelection
    // limits what that costs each time the palette asks.
    isApplicable: () => unescapeJsonSelection(shortSelection(), String).ok,
    run: onView(runUnescapeSelection),
  },
  {
    id: 'decode-selection',
    group: 'tools',
    title: 'palette.decodeSelection',
    isApplicable: () => surface() !== null,
    run: onView(decode),
  },
  {
    id: 'hash-selection-sha256',
    group: 'tools',
    title: 'palette.hashSha256',
    isApplicable: canHash,
    run: onView(view => runHashSelection(view, 'sha256')),
  },
  {
    id: 'hash-selection-md5',
    group: 'tools',
    title: 'palette.hashMd5',
    isApplicable: canHash,
    run: onView(view => runHashSelection(view, 'md5')),
  },
]

// Behind the board or the calendar nobody would see what happens to it.
function surface(): ActiveCodeSurface | null {
  // Minimizing does not forget the tracked editor, so the commands are back as soon as the editors
  // are shown again.
  return useEditorStore.getState().editorMinimized ? null : getActiveCodeSurface()
}

function language(): string {
  return surface()?.getLanguage() ?? ''
}

/**
 * Returns a check and not an answer, because the list is built once at load while the language
 * changes later. The list above calls this while it is being built, which works for a hoisted
 * function declaration but would fail for a const.
 */
function isIn(wanted: string): () => boolean {
  return () => language() === wanted
}

/**
 * Looks up the view when the command runs, not when the list is built. What the tool returns is
 * passed on, so a caller can wait for a promise.
 */
function onView(run: (view: EditorView) => unknown): () => unknown {
  return () => {
    const view = surface()?.view
    return view && run(view)
  }
}

/**
 * In CodeMirror from is never greater than to, whichever way the text was selected, so this is
 * never negative. Further ranges are not counted.
 */
function selectedLength({ state }: EditorView): number {
  const { from, to } = state.selection.main
  return to - from
}

// "" when there is none, or more than menus read.
function shortSelection(): string {
  const view = surface()?.view
  // Measured before slicing, so a very large selection is not copied. A selection of exactly the
  // cap is still read.
  if (!view || selectedLength(view) > SELECTION_TOOLS_MAX_CHARS) return ''
  const { from, to } = view.state.selection.main
  return view.state.sliceDoc(from, to)
}

/**
 * An empty selection passes, as its length 0 is within the cap; the tools menu is stricter and
 * disables its hash items then.
 */
function canHash(): boolean {
  const view = surface()?.view
  return view !== undefined && selectedLength(view) <= HASH_SELECTION_MAX_CHARS
}

/**
 * Nothing is awaited between reading the text and replacing it, so no edit can slip in. When the
 * change fails, text and focus stay as they were.
 */
function transform(change: (text: string) => TextTransformResult): void {
  const view = surface()?.view
  if (!view) return
  const result = change(view.state.doc.toString())
  if (result.ok) {
    replaceText(view, result.text)
    view.focus()
  } else {
    // With || an empty error text also falls back to the general message, which ?? would let
    // through.
    fail(result.error || translateCached('palette.invalidJson'))
  }
}

async function convert(target: 'yaml' | 'json'): Promise<void> {
  // Taken once, before the await: should another editor get the focus meanwhile, the text and the
  // language still go to the one where the command began.
  const code = surface()
  if (!code) return
  const { view } = code
  await convertText(view, target === 'yaml', text => {
    replaceText(view, text, [withLanguage])
    code.setLanguage?.(target)
    view.focus()
  })
}

// A text page shows it beside its text, a code block has it below the selection.
function decode(view: EditorView): void {
  const { activeTabId } = useEditorStore.getState()
  // The view itself is compared, because a code block can be in use while a tab is active. Its
  // view is not the one registered for the tab, so it gets runDecodeSelection.
  const isPage = activeTabId && getCodeEditorForItem(activeTabId)?.getView() === view
  if (isPage) runDecodeToPane(view, activeTabId)
  else runDecodeSelection(view)
}

function fail(message: string): void {
  useToastStore.getState().push(message, 'error')
}
