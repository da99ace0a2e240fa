/*
 * Shows, above the body of a previewed item, those of its attached files that match the query,
 * each with its snippet and a way to open it. The list is fetched for a pair of item and query and
 * kept while the section stays mounted. Each row holds its own content and fetches it only when it
 * is first unfolded, as a table or as text. Tables are built outside React and put into an empty
 * element; text is rendered by React and then marked with the terms of the snippet.
 */
import { type ReactNode, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import type { SheetPreview } from '../../../shared/channels/files'
import type { SearchFileMatch } from '../../../shared/channels/search'
import { buildSpreadsheetPreview } from '../../document'
import { openAttachedFile } from '../../transfer'
import { Button, CutText, ICON_SM, invoke, localizeIpcError, SectionLabel, useT } from '../../ui'
import { useSearchStore } from '../search-store'
import { HighlightedSnippet, matchTermsFromExcerpt } from '../snippets'
import { fileIcon } from './file-icon'
import { clearHighlights, highlightTerms } from './text-highlights'

// The item's attached files that match as well.
export function FileMatchesSection({ itemId }: { itemId: string }) {
  const t = useT()
  const query = useSearchStore(state => state.query)
  const files = useSearchFileMatches(itemId, query)
  // An answer still awaited and an answer without files look the same here: the section stays
  // away, heading and all.
  if (files.length === 0) return null
  return (
    <section className="search-preview-column mb-4 text-chrome-sm">
      <SectionLabel density="panel" gap="flush" as="h3">
        {t('search.fileMatches')}
      </SectionLabel>
      {files.map(file => (
        <FileMatchRow key={file.fileId} itemId={itemId} file={file} />
      ))}
    </section>
  )
}

const NO_FILES: readonly SearchFileMatch[] = []

// Asked once for each item and query, as long as the preview is open.
function useSearchFileMatches(itemId: string, query: string): readonly SearchFileMatch[] {
  const [known, setKnown] = useState<ReadonlyMap<string, readonly SearchFileMatch[]>>(new Map())
  // Both parts are needed, as the same item has other matching files for another query.
  const key = `${itemId}::${query}`
  const isKnown = known.has(key)
  // Runs again when the key changes, and also when its answer is stored, where isKnown ends it at
  // once. A failed request stores nothing, so coming back to that key asks again.
  useEffect(() => {
    if (isKnown) return
    let isWanted = true
    invoke('search:file-matches', { itemId, query }).then(
      ({ files }) => isWanted && setKnown(before => new Map(before).set(key, files)),
      // The rest of the preview stands without them.
      () => {},
    )
    // An answer that arrives after the item or the query has changed is dropped, and its key stays
    // unknown.
    return () => {
      isWanted = false
    }
  }, [key, isKnown, itemId, query])
  return known.get(key) ?? NO_FILES
}

/**
 * The states of one row's content: "none" until it is first unfolded, then "loading", then one of
 * the other three.
 */
type Content =
  | { kind: 'none' | 'loading' }
  | { kind: 'failed'; message: string }
  | { kind: 'table'; sheets: readonly SheetPreview[] }
  | { kind: 'text'; text: string; truncated: boolean }

function FileMatchRow({ itemId, file }: { itemId: string; file: SearchFileMatch }) {
  const t = useT()
  const contentId = useId()
  const [isOpen, setIsOpen] = useState(false)
  const [content, setContent] = useState<Content>({ kind: 'none' })
  const { fileId, name, mime, snippet, isSpreadsheet } = file
  const Icon = fileIcon(mime, name)
  // A spreadsheet can be shown even if hasText is false, since it is read as sheets; other files
  // need text. Anything but a copy can only be opened outside.
  const canShow = file.kind === 'copy' && (isSpreadsheet || file.hasText)

  function toggle() {
    setIsOpen(!isOpen)
    // Content that has loaded is kept through folding and unfolding, and a request under way is
    // not doubled. After a failure, unfolding the row again is the retry.
    const isWanted = content.kind === 'none' || content.kind === 'failed'
    if (isOpen || !isWanted) return
    setContent({ kind: 'loading' })
    // If the row is folded meanwhile, the answer is still stored and shows at the next unfolding.
    load(file).then(setContent, error =>
      setContent({ kind: 'failed', message: localizeIpcError(error, t('search.fileLoadFailed')) }),
    )
  }

  const [show, hide] = isSpreadsheet
    ? (['search.showTable', 'search.hideTable'] as const)
    : (['search.showText', 'search.hideText'] as const)
  return (
    <div className="border-surface-border border-b py-2">
      <div className="flex items-baseline gap-2">
        <Icon aria-hidden size={ICON_SM} className="self-center text-subtle" />
        <CutText>{name}</CutText>
      </div>
      {snippet && (
        <p className="mt-0.5 text-chrome-xs text-muted wrap-anywhere">
          <HighlightedSnippet text={snippet} />
        </p>
      )}
      <div className="mt-1 flex gap-1">
        {canShow && (
          <RowButton isOpen={isOpen} controls={contentId} onClick={toggle}>
            {t(isOpen ? hide : show)}
          </RowButton>
        )}
        <RowButton onClick={() => void openAttachedFile(fileId, itemId)}>
          {t('search.openInOs')}
        </RowButton>
      </div>
      {isOpen && (
        <div id={contentId}>
          <FileContent content={content} snippet={snippet} />
        </div>
      )}
    </div>
  )
}

/**
 * Errors are not caught here; they reject the promise, and toggle turns them into the "failed"
 * content. The answer for a text is spread into the content, so its fields must keep the names
 * text and truncated.
 */
async function load({ fileId, isSpreadsheet }: SearchFileMatch): Promise<Content> {
  if (!isSpreadsheet) return { kind: 'text', ...(await invoke('files:readText', { fileId })) }
  return { kind: 'table', sheets: (await invoke('files:readSpreadsheet', { fileId })).sheets }
}

interface RowButtonProps {
  isOpen?: boolean
  controls?: string
  onClick(): void
  children: ReactNode
}

/**
 * The button that opens the file outside passes neither isOpen nor controls, and React leaves out
 * attributes that are undefined, so only the unfolding button is announced as expandable.
 */
function RowButton({ isOpen, controls, ...props }: RowButtonProps) {
  return (
    <Button
      variant="text"
      size="xs"
      aria-expanded={isOpen}
      aria-controls={controls}
      className="-ml-1 px-1 text-chrome-xs"
      {...props}
    />
  )
}

function FileContent({ content, snippet }: { content: Content; snippet: string }) {
  const t = useT()
  switch (content.kind) {
    case 'none':
    case 'loading':
      return <p className="py-2 text-muted">{t('search.loading')}</p>
    case 'failed':
      return <p className="py-2 text-danger">{content.message}</p>
    case 'table':
      return <Sheets sheets={content.sheets} />
    case 'text':
      return (
        <>
          <FileText text={content.text} snippet={snippet} />
          {content.truncated && (
            <p className="mt-1 text-chrome-xs text-subtle">{t('search.textTruncated')}</p>
          )}
        </>
      )
    default:
      // A new kind of content without a case of its own fails to compile here.
      return content satisfies never
  }
}

function Sheets({ sheets }: { sheets: readonly SheetPreview[] }) {
  const panel = useRef<HTMLDivElement>(null)
  // The div has no children in JSX, so React never touches what is put into it. Replacing, not
  // appending, keeps a new list of sheets from standing below the old one, and the layout effect
  // fills the panel before it is painted.
  useLayoutEffect(() => panel.current?.replaceChildren(buildSpreadsheetPreview(sheets)), [sheets])
  return <div ref={panel} className="note-file-sheet-panel" />
}

function FileText({ text, snippet }: { text: string; snippet: string }) {
  const block = useRef<HTMLPreElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has other places
  useLayoutEffect(() => {
    const element = block.current
    if (!element) return
    // Must run after the text is in the document, as the marks are ranges over its text nodes. The
    // name differs from the one the pane uses for the body, so clearing one leaves the other.
    highlightTerms(element, matchTermsFromExcerpt(snippet), 'search-preview-file-match')
    return () => clearHighlights('search-preview-file-match')
  }, [text, snippet])
  return (
    <pre
      ref={block}
      className="mt-1.5 max-h-72 overflow-y-auto whitespace-pre-wrap rounded-lg bg-sunken px-3 py-2 text-chrome-xs wrap-anywhere"
    >
      {text}
    </pre>
  )
}
