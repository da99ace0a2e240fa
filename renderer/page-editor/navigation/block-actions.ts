/*
 * Builds the actions for blocks that can be inserted or set with the editor view alone. Each one
 * is a closure over the view, so nothing runs until a menu calls it, and it then works on the
 * state of that moment.
 */
import { isInTable } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { MERMAID_TEMPLATE_CATALOG, templateSource } from '../../../shared/code/mermaid-templates'
import { DEFAULT_LOCALE } from '../../../shared/settings/record'
import { readCachedLocale } from '../../ui'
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
    mermaid: () => {
      // An empty catalog leaves the source undefined, and the code block is inserted without a
      // template.
      const [first] = MERMAID_TEMPLATE_CATALOG
      const source = first && templateSource(first, readCachedLocale() ?? DEFAULT_LOCALE)
      return insertCodeBlock(view, source, { language: 'mermaid', langPinned: true })
    },
    hr: () => insertParagraphBreak(view),
    callout: () => insertCallout(view, 'info'),
    section: () => insertSection(view),
    columns: () => insertLayout(view),
  }
  // Within a table the key is absent, not disabled, so a menu that looks for an action finds none.
  return isInTable(view.state) ? actions : { ...actions, table: () => insertTable(view) }
}
