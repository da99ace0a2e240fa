/*
 * Shows an item without letting it be edited: a document as rendered HTML, a diagram as just an
 * icon and its title. For a document the body is sanitised, parsed and adjusted once per body, and
 * the same pass yields the statistics, which an effect then hands to the parent. Neither component
 * registers an editor handle or reports changes.
 */
import { Network } from 'lucide-react'
import { useEffect, useMemo } from 'react'
import { attachmentPath } from '../../../shared/attachment-path'
import { sanitizeNoteHtml } from '../../../shared/editor/note-sanitizer'
import { itemById, useItemsStore } from '../../stores'
import { cn, useT } from '../../ui'
import { type EditorStats, EMPTY_EDITOR_STATS, textStats } from './editor-stats'
import { EditorToolbar } from './editor-toolbar'
import type { ItemEditorProps } from './item-editors'
import './page.css'

// A document to read and to copy from.
export function ReadOnlyPage({
  body,
  header,
  layoutWidth,
  onStatsChange,
  pageActions,
}: ItemEditorProps) {
  const page = useMemo(() => readablePage(body), [body])
  useEffect(() => onStatsChange(page.stats), [page, onStatsChange])
  return (
    <div className="flex h-full flex-col">
      <EditorToolbar end={pageActions} />
      <div
        data-note-editor-surface
        className={cn('note-doc-desk min-h-0 flex-1', layoutWidth === 'full' && 'note-doc-full')}
      >
        <div className="note-doc-column">{header}</div>
        <div className="note-doc-column markdown-preview">
          <div
            className="note-doc cursor-text select-text"
            // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised above
            dangerouslySetInnerHTML={{ __html: page.html }}
          />
        </div>
      </div>
    </div>
  )
}

export function ReadOnlyDiagram({ itemId, pageActions }: ItemEditorProps) {
  const t = useT()
  // Undefined when the item is not in the store; that and an empty title both lead to the fallback
  // label.
  const title = useItemsStore(state => itemById(state.items, itemId)?.title)
  return (
    <div className="flex h-full flex-col bg-surface">
      <EditorToolbar end={pageActions} />
      <div className="flex min-h-0 flex-1 flex-col items-center justify-center gap-3 p-6 text-subtle">
        <Network aria-hidden size={28} />
        <p className="max-w-full truncate text-chrome-md">
          {title || t('workspacePane.diagramFallback')}
        </p>
      </div>
    </div>
  )
}

/**
 * Sanitising comes first, and the changes below are made to its result. The HTML is read back from
 * the parsed tree at the end, so each change has to be one that shows up in the markup.
 */
function readablePage(body: string): { html: string; stats: EditorStats } {
  const parser = new DOMParser()
  const clean = sanitizeNoteHtml(body, parser)
  if (clean === '') return { html: '', stats: EMPTY_EDITOR_STATS }
  // An inert document: nothing loads before the page shows it.
  const { body: root } = parser.parseFromString(clean, 'text/html')
  // Pictures for which no attachment path is found keep the source they have.
  for (const picture of root.querySelectorAll('img')) {
    const path = attachmentPath(picture.getAttribute('src') ?? '')
    if (path) picture.src = path
  }
  // Setting the property also sets the attribute, so the boxes stay disabled in the serialised
  // HTML.
  for (const box of root.querySelectorAll('input')) box.disabled = true
  const items = [...root.querySelectorAll('.note-checklist > li')]
  // The line break keeps neighbouring blocks apart: two paragraphs "one" and "two" give two words,
  // not "onetwo".
  const text = [...root.children].map(block => block.textContent).join('\n')
  return {
    html: root.innerHTML,
    stats: {
      ...textStats(text, root.childElementCount),
      checklistDone: items.filter(item => item.getAttribute('data-done') === 'true').length,
      checklistTotal: items.length,
    },
  }
}
