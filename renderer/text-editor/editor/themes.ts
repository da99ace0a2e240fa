import { HighlightStyle, syntaxHighlighting } from '@codemirror/language'
import { type Extension, Prec } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { tags } from '@lezer/highlight'

export const NOTE_CODE_DEFAULT_LINES = 3

const color = (name: string) => `var(--code-tok-${name})`

// All colours are variables of the stylesheet: they follow the theme by themselves.
const highlightStyle = HighlightStyle.define([
  {
    tag: [
      tags.keyword,
      tags.modifier,
      tags.operatorKeyword,
      tags.definitionKeyword,
      tags.controlKeyword,
    ],
    color: color('keyword'),
  },
  { tag: [tags.string, tags.special(tags.string), tags.regexp], color: color('string') },
  { tag: tags.comment, color: color('comment'), fontStyle: 'italic' },
  { tag: [tags.number, tags.bool, tags.atom, tags.null], color: color('literal') },
  {
    // Keys of JSON and called names read as one group.
    tag: [
      tags.function(tags.variableName),
      tags.function(tags.propertyName),
      tags.propertyName,
      tags.macroName,
      tags.standard(tags.variableName),
      tags.labelName,
    ],
    color: color('function'),
  },
  { tag: [tags.variableName, tags.definition(tags.variableName)], color: color('variable') },
  { tag: tags.operator, color: color('operator') },
  { tag: [tags.typeName, tags.className, tags.namespace], color: color('type') },
  { tag: tags.tagName, color: color('tag') },
  { tag: tags.attributeName, color: color('attribute') },
  { tag: tags.heading, color: color('heading'), fontWeight: '600' },
  {
    tag: [tags.meta, tags.processingInstruction, tags.documentMeta],
    color: color('meta'),
  },
  { tag: [tags.link, tags.url], color: 'var(--color-markdown-link)' },
  { tag: tags.strong, fontWeight: '600' },
  { tag: tags.emphasis, fontStyle: 'italic' },
  { tag: tags.strikethrough, textDecoration: 'line-through' },
  { tag: tags.inserted, color: color('string') },
  { tag: tags.deleted, color: color('invalid') },
  { tag: tags.invalid, color: color('invalid') },
])

export const codeColors: Extension = syntaxHighlighting(highlightStyle, { fallback: true })

// Taken over whole by the two themes below; a rule they name again replaces it.
const sharedRules = {
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { fontFamily: 'var(--code-font-family)', fontVariantLigatures: 'none' },
  '.cm-content': { caretColor: 'var(--color-fg)' },
  '.cm-cursor, .cm-dropCursor': { borderLeftColor: 'var(--color-fg)' },
  '.cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground':
    { background: 'var(--color-selection-tint)' },
  '.cm-searchMatch': { backgroundColor: 'var(--color-match)' },
  '.cm-searchMatch-selected': { boxShadow: 'inset 0 0 0 1px var(--color-accent)' },
  '.cm-specialChar': { color: 'var(--color-danger)' },
  '.cm-hex-swatch': {
    display: 'inline-block',
    width: '0.85em',
    height: '0.85em',
    marginRight: '0.3em',
    border: '1px solid var(--color-surface-border)',
    borderRadius: '2px',
    verticalAlign: 'middle',
    pointerEvents: 'none',
  },
  // In the room beside the number.
  '.cm-foldGutter span': {
    display: 'inline-block',
    width: 'var(--fold-room)',
    marginRight: 'calc(-1 * var(--fold-room))',
    paddingLeft: '3px',
    textAlign: 'left',
  },
  '.cm-foldGutter span:hover': { color: 'var(--color-fg)' },
  '.cm-foldPlaceholder': {
    margin: '0 2px',
    padding: '0 6px',
    border: '1px solid var(--color-surface-border)',
    borderRadius: 'var(--radius-md)',
    backgroundColor: 'var(--color-hover)',
    color: 'var(--color-muted)',
    fontSize: '0.85em',
  },
}

// A text page fills its place.
export const editorSurfaceTheme = Prec.high(
  EditorView.theme({
    ...sharedRules,
    '&': {
      height: '100%',
      backgroundColor: 'var(--color-editor-bg)',
      color: 'var(--color-fg)',
      fontSize: '14px',
    },
    '.cm-scroller': { ...sharedRules['.cm-scroller'], lineHeight: '1.5' },
    '.cm-content': { ...sharedRules['.cm-content'], padding: '10px 0 96px' },
    '.cm-line': { padding: '0 24px 0 10px' },
    '.cm-lineNumbers': { '--fold-room': 'calc(2px + 0.746em)' },
    '.cm-lineNumbers .cm-gutterElement': {
      minWidth: 'calc(2.5rem - 2px + var(--fold-room))',
      padding: '0 var(--fold-room) 0 12px',
    },
    '.cm-gutters': {
      border: 'none',
      borderRight: '1px solid var(--color-surface-border)',
      backgroundColor: 'var(--color-editor-gutter)',
      color: 'var(--color-subtle)',
    },
    '.cm-activeLineGutter': { backgroundColor: 'var(--color-editor-gutter-active)' },
    '.cm-panels': { backgroundColor: 'var(--color-chrome)', color: 'var(--color-fg)' },
    '.cm-panels-top': { borderBottom: '1px solid var(--color-surface-border)' },
    '.cm-panels-bottom': { borderTop: '1px solid var(--color-surface-border)' },
    // "Go to line" is the library's own.
    '.cm-dialog': {
      padding: '6px 12px',
      fontFamily: 'var(--font-ui)',
      fontSize: 'var(--text-chrome-xs)',
      '& label': { fontSize: 'inherit' },
    },
    '.cm-dialog-close': { top: '8px', right: '14px', fontSize: '16px' },
    '.cm-textfield, .cm-button': {
      height: '28px',
      margin: '0 0 0 6px',
      padding: '0 8px',
      border: '1px solid var(--color-border-control)',
      borderRadius: 'var(--radius-md)',
      background: 'var(--color-surface)',
      color: 'var(--color-fg)',
      fontSize: 'inherit',
    },
    '.cm-textfield:focus': { borderColor: 'var(--color-accent)', outline: 'none' },
    '.cm-button:active': { background: 'var(--color-press)' },
  }),
)

// A tall block scrolls by itself. Measured against the page's scroll instead, the editor would
// draw a selection for the lines on screen only, and "select all" would look partial.
export const noteCodeBlockTheme = Prec.high(
  EditorView.theme({
    ...sharedRules,
    '&': { backgroundColor: 'transparent', color: 'var(--color-fg)', fontSize: '13px' },
    '.cm-scroller': {
      ...sharedRules['.cm-scroller'],
      maxHeight: 'min(80vh, 900px)',
      overflow: 'auto',
      lineHeight: '1.5',
    },
    '.cm-content, .cm-gutter': { minHeight: `${1.5 * NOTE_CODE_DEFAULT_LINES}em` },
    '.cm-gutters': {
      border: 'none',
      backgroundColor: 'transparent',
      color: 'var(--color-subtle)',
    },
    '.cm-lineNumbers': { '--fold-room': 'calc(3px + 1.1em)' },
    '.cm-lineNumbers .cm-gutterElement': {
      minWidth: 'calc(2.25rem - 3px + var(--fold-room))',
      padding: '0 var(--fold-room) 0 5px',
    },
    '.cm-activeLineGutter': { backgroundColor: 'transparent' },
  }),
)

// The same block over the whole page.
export const noteCodeSheetTheme = Prec.highest(
  EditorView.theme({
    '&': { height: '100%', fontSize: '14px' },
    '.cm-scroller': { maxHeight: 'none' },
    '.cm-content': { minHeight: '100%', paddingBottom: '96px' },
    '.cm-panels': { backgroundColor: 'var(--color-chrome)', color: 'var(--color-fg)' },
  }),
)
