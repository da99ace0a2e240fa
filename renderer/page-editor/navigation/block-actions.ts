import { isInTable } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { MERMAID_TEMPLATE_CATALOG } from '../../../shared/code/mermaid-templates'
import {
  execBlockquote,
  execHeading,
  insertCallout,
  insertChecklist,
  insertCodeBlock,
  insertLayout,
  insertParagraphBreak,
  insertSection,
  insertTable,
  toggleBulletList,
  toggleOrderedList,
} from '../commands'
import type { BlockActions } from './block-catalog'

// The blocks that need nothing but the page.
export function textBlockActions(view: EditorView): BlockActions {
  const actions: BlockActions = {
    h1: () => execHeading(view, 1),
    h2: () => execHeading(view, 2),
    h3: () => execHeading(view, 3),
    ul: () => toggleBulletList(view),
    ol: () => toggleOrderedList(view),
    checklist: () => insertChecklist(view),
    quote: () => execBlockquote(view),
    codeBlock: () => insertCodeBlock(view),
    mermaid: () =>
      insertCodeBlock(view, MERMAID_TEMPLATE_CATALOG[0]?.source, {
        language: 'mermaid',
        langPinned: true,
      }),
    hr: () => insertParagraphBreak(view),
    callout: () => insertCallout(view, 'info'),
    section: () => insertSection(view),
    columns: () => insertLayout(view),
  }
  return isInTable(view.state) ? actions : { ...actions, table: () => insertTable(view) }
}
