import { EditorView } from '@codemirror/view'

// What an editor tells of a place in its text looks like every other hint.
export const tooltipTheme = EditorView.theme({
  '.cm-tooltip': {
    border: 'none',
    borderRadius: 'var(--radius-md)',
    backgroundColor: 'var(--color-raised)',
    boxShadow: 'var(--shadow-float)',
    color: 'var(--color-fg)',
    fontFamily: 'var(--font-ui)',
    fontSize: 'var(--text-chrome-xs)',
    lineHeight: 'var(--text-chrome-xs--line-height)',
  },
  // The library's own wave is a drawing, made anew at each letter of a broken line.
  '.cm-lintRange-error': {
    backgroundImage: 'none',
    textDecoration: 'underline wavy 0.7px #f11',
    textDecorationSkipInk: 'none',
    textUnderlineOffset: '3px',
  },
  '.cm-diagnostic': { margin: 0, padding: '4px 8px', border: 'none' },
})
