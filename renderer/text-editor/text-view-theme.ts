/*
 * Gives the CodeMirror editor of a text page its look: the text, the gutter, the selection, the
 * matches and the find panel. Colours come from CSS variables, so a change of their values reaches
 * the editor without a new theme. The panel floats over the text, and the rules for the content
 * make up for what it covers. `FIND_PANEL_PX` ties the two together, so it has to follow the real
 * height of the panel whenever rows, gaps or paddings there change.
 */
import { EditorView } from '@codemirror/view'

// So far down the find panel reaches over the text.
export const FIND_PANEL_PX = 112

/**
 * With the panel open the top padding grows from 12 to 112 + 12 = 124 px, and the minimum height
 * lets even a short text scroll by 112 px. `position: absolute` takes the panel out of the flow,
 * so opening it pushes nothing down. Its rows rest on `order`: the search field and its buttons
 * have none and count as 0, the breaks are 1 and 3, the labels 2, the replace controls 4. A
 * control added without an order lands in the first row. The long selection selector is there to
 * outweigh CodeMirror's own rule for a focused editor.
 */
export const textViewTheme = EditorView.theme({
  '&': { height: '100%', backgroundColor: 'var(--color-editor-bg)', color: 'var(--color-fg)' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': {
    fontFamily: 'var(--code-font-family)',
    fontSize: '0.8125rem',
    lineHeight: '1.25rem',
    fontVariantLigatures: 'none',
  },
  '.cm-content': { padding: '12px 0 96px', caretColor: 'var(--color-fg)' },
  // One can scroll up to what the panel covers.
  '&:has(.cm-search) .cm-content': {
    minHeight: `calc(100% + ${FIND_PANEL_PX}px)`,
    paddingTop: `${FIND_PANEL_PX + 12}px`,
  },
  '.cm-line': { padding: '0 24px 0 14px' },
  '.cm-cursor': { borderLeftColor: 'var(--color-fg)' },
  '.cm-gutters': {
    border: 'none',
    backgroundColor: 'var(--color-editor-bg)',
    color: 'var(--color-subtle)',
  },
  '.cm-lineNumbers .cm-gutterElement': { minWidth: '3.25rem', padding: '0 2px 0 12px' },
  '.cm-activeLine, .cm-activeLineGutter': { backgroundColor: 'transparent' },
  '&.cm-focused .cm-activeLine': { backgroundColor: 'var(--color-hover)' },
  '&.cm-focused .cm-activeLineGutter': { color: 'var(--color-fg)' },
  '.cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground':
    { background: 'var(--color-selection-tint)' },
  '.cm-searchMatch': { backgroundColor: 'var(--color-match)' },
  '.cm-searchMatch-selected': { backgroundColor: 'var(--color-selection-tint)' },

  // The find panel lies over the text, which stays where it is.
  '.cm-panels': {
    left: 'auto',
    right: '16px',
    width: '32rem',
    maxWidth: 'calc(100% - 2rem)',
    borderRadius: 'var(--radius-lg)',
    backgroundColor: 'var(--color-raised)',
    boxShadow: 'var(--shadow-float)',
    color: 'var(--color-muted)',
  },
  '.cm-panels-top': { position: 'absolute', top: '6px', borderBottom: 'none' },
  '.cm-panel.cm-search': {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '2px 4px',
    padding: '6px',
    fontFamily: 'var(--font-ui)',
    fontSize: 'var(--text-chrome-xs)',
    // Three rows: to find, how to find, to replace. Two empty items end the first two.
    '&::before, &::after': { content: '""', flexBasis: '100%' },
    '&::before': { order: 1 },
    '&::after': { order: 3 },
    '& label': {
      order: 2,
      display: 'inline-flex',
      alignItems: 'center',
      gap: '6px',
      height: '24px',
      margin: '0 8px 0 6px',
      fontSize: 'inherit',
    },
    '& [name=replace], & [name=replaceAll]': { order: 4 },
    '& input[type=checkbox]': { margin: 0, accentColor: 'var(--color-accent-solid)' },
    // One caret is enough here.
    '& [name=select], & br': { display: 'none' },
    '& [name=close]': {
      position: 'static',
      width: '28px',
      height: '28px',
      borderRadius: 'var(--radius-md)',
      color: 'inherit',
      fontSize: '18px',
      '&:hover': { backgroundColor: 'var(--color-hover)', color: 'var(--color-fg)' },
    },
  },
  '.cm-textfield': {
    flex: '1 1 10rem',
    minWidth: 0,
    height: '28px',
    margin: 0,
    padding: '0 8px',
    border: '1px solid var(--color-border-control)',
    borderRadius: 'var(--radius-md)',
    backgroundColor: 'var(--color-surface)',
    fontSize: 'inherit',
    '&:focus': {
      outline: 'none',
      borderColor: 'var(--color-accent)',
      boxShadow: '0 0 0 1px var(--color-accent)',
    },
    '&::placeholder': { color: 'var(--color-subtle)' },
  },
  '.cm-button': {
    height: '28px',
    margin: 0,
    padding: '0 8px',
    border: '1px solid transparent',
    borderRadius: 'var(--radius-md)',
    background: 'none',
    color: 'var(--color-muted)',
    fontSize: 'inherit',
    '&:hover': { backgroundColor: 'var(--color-hover)', color: 'var(--color-fg)' },
    '&:active': { background: 'var(--color-press)' },
  },
})
