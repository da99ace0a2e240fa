/*
 * Shows a text in a CodeMirror editor that the user cannot change, with its own search panel and
 * scroll area. One effect builds the editor for each language, and a second one carries later
 * texts into the editor that already exists, so that a new text costs no rebuild. Both share two
 * refs: the live editor and the latest text. The owner reaches the search panel through the
 * imperative handle.
 */
import { defaultKeymap } from '@codemirror/commands'
import {
  closeSearchPanel,
  SearchQuery,
  search,
  searchKeymap,
  searchPanelOpen,
  setSearchQuery,
} from '@codemirror/search'
import { EditorState, type Extension, Prec } from '@codemirror/state'
import { drawSelection, EditorView, keymap } from '@codemirror/view'
import { type Ref, useEffect, useImperativeHandle, useRef } from 'react'
import { linesOf } from '../editor/lines'
import { translatedPhrases } from '../editor/phrases'
import { codeSearchPanel, toggleSearchPanel } from '../editor/search-panel'
import { codeColors } from '../editor/themes'
import { languageExtension } from '../structure/grammars'

export interface DecodedCodeViewHandle {
  toggleSearch(): void
}

export interface DecodedCodeViewProps {
  ref?: Ref<DecodedCodeViewHandle>
  text: string
  language: 'json' | 'plain'
}

// A text to read, to select in and to search.
export function DecodedCodeView({ ref, text, language }: DecodedCodeViewProps) {
  const place = useRef<HTMLDivElement>(null)
  const view = useRef<EditorView>(null)
  // Holds the newest text for the next rebuild. The building effect can then leave the text out of
  // its dependencies and still start with the right one when only the language changes.
  const firstText = useRef(text)
  useEffect(() => {
    if (!place.current) return
    const editor = new EditorView({
      parent: place.current,
      state: EditorState.create({
        doc: linesOf(firstText.current),
        extensions: [reading, languageExtension(language)],
      }),
    })
    view.current = editor
    return () => editor.destroy()
  }, [language])
  // Must stand after the building effect, as effects run in order: on mount the editor is already
  // there and showText finds equal texts. When text and language change together, the editor is
  // built with the old text and gets the new one here.
  useEffect(() => {
    firstText.current = text
    if (view.current) showText(view.current, text)
  }, [text])
  useImperativeHandle(ref, () => ({
    // Reads the ref at the time of the call, so it reaches the current editor after a rebuild.
    // Before the first editor exists the call does nothing.
    toggleSearch: () => void (view.current && toggleSearchPanel(view.current)),
  }))
  return <div ref={place} />
}

// What was sought in the old text says nothing of the new one.
function showText(view: EditorView, text: string): void {
  const { doc } = view.state
  const lines = linesOf(text)
  // Compares line by line content, not identity. An equal text leaves selection, open panel and
  // query as they are.
  if (lines.eq(doc)) return
  if (searchPanelOpen(view.state)) closeSearchPanel(view)
  // Read-only stops the user's edits, not a dispatched change. Text and emptied query go in one
  // transaction, so the old query is never matched against the new text.
  view.dispatch({
    changes: { from: 0, to: doc.length, insert: lines },
    effects: setSearchQuery.of(new SearchQuery({ search: '' })),
  })
}

/**
 * Order counts here: the first binding for a key wins, so Mod-f toggles the panel before the
 * search keymap's own binding can open it. The theme has the highest precedence so that its plain
 * background and sizes win over those of the code colors.
 */
const reading: Extension = [
  translatedPhrases(),
  EditorState.readOnly.of(true),
  EditorView.editable.of(false),
  // Keys still get here: to select all, to search.
  EditorView.contentAttributes.of({ tabindex: '0' }),
  EditorState.tabSize.of(2),
  EditorView.lineWrapping,
  drawSelection(),
  search({ top: true, createPanel: codeSearchPanel }),
  keymap.of([
    { key: 'Mod-f', run: toggleSearchPanel, preventDefault: true },
    ...defaultKeymap,
    ...searchKeymap,
  ]),
  codeColors,
  Prec.highest(
    EditorView.theme({
      '&': { backgroundColor: 'transparent', color: 'var(--color-fg)', fontSize: '12px' },
      '&.cm-focused': { outline: 'none' },
      '.cm-scroller': {
        maxHeight: 'min(60vh, 640px)',
        overflow: 'auto',
        fontFamily: 'var(--code-font-family)',
        fontVariantLigatures: 'none',
        lineHeight: '1.5',
      },
      '.cm-content': { padding: '0' },
      '.cm-line': { padding: '0' },
      '.cm-cursor, .cm-dropCursor': { display: 'none !important' },
      '.cm-panels': { backgroundColor: 'transparent', color: 'var(--color-fg)' },
      '.cm-panels-top': { borderBottom: '1px solid var(--color-surface-border)' },
      '.cm-searchMatch': { backgroundColor: 'var(--color-match)' },
      '.cm-searchMatch-selected': { boxShadow: 'inset 0 0 0 1px var(--color-accent)' },
      '.cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground':
        { background: 'var(--color-selection-tint)' },
    }),
  ),
]
