import { type Ref, useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import type {
  PreviewActiveMatch,
  PreviewGround,
  PreviewMode,
  PreviewSearchKey,
  PreviewViewReport,
} from '../../document'
import { usePageActionsStore } from '../../items'
import { translateCached, useT } from '../../ui'
import { toggleOutline } from '../../workspace'
import type { EditorFeed, SearchSync } from './editor-feed'
import { PreviewOutlineHost } from './preview-outline-host'
import { PreviewSearchBar } from './preview-search-bar'
import { NO_QUERY, PreviewSession, type PreviewSource } from './preview-session'
import { usePreviewSearch } from './use-preview-search'

// How the toolbar and the keys of the page reach the search of its preview.
export interface CodePreviewHandle {
  openSearch(): void
  closeSearch(): void
  toggleSearch(): void
}

export interface CodePreviewPaneProps {
  ref?: Ref<CodePreviewHandle> | undefined
  paneId: string
  source: PreviewSource
  mode: PreviewMode
  ground: PreviewGround
  viewMode: 'split' | 'preview'
  // The editor that the preview keeps in step with. Absent: it shows something drawn from the text.
  feed?: EditorFeed
}

// A text as what comes out of it. To be keyed by item, mode and ground.
export function CodePreviewPane(props: CodePreviewPaneProps) {
  const { ref, paneId, source, mode, ground, viewMode, feed } = props
  const t = useT()
  const place = useRef<HTMLDivElement>(null)
  const surface = useRef<HTMLDivElement>(null)
  const [session, setSession] = useState<PreviewSession | null>(null)
  const [isSvg, setIsSvg] = useState(false)
  const [report, setReport] = useState<PreviewViewReport | null>(null)
  const isAlone = viewMode === 'preview'
  const search = usePreviewSearch(session)

  function onKey(key: PreviewSearchKey['key']) {
    const { outlinePane, closeOutline } = usePageActionsStore.getState()
    if (key === 'outline') toggleOutline(paneId)
    else if (key === 'escape' && outlinePane !== null) closeOutline()
    else if (!isAlone) return
    else if (key === 'find') search.toggle()
    else search.close()
  }

  const latest = useRef({ props, onKey, search })
  useLayoutEffect(() => {
    latest.current = { props, onKey, search }
  })
  useEffect(() => {
    if (!place.current) return
    const session = new PreviewSession(place.current, {
      title: translateCached('codePreview.preview'),
      mode,
      ground,
      source,
      followedOffset() {
        const { viewMode, feed } = latest.current.props
        const isFollowing = viewMode === 'split' && mode === 'markdown'
        // Where the text begins there is nothing to keep in step.
        return (isFollowing && feed?.topOffset()) || null
      },
      onSearchResult: result => latest.current.search.take(result),
      onView: setReport,
      onKey: key => latest.current.onKey(key),
      onHotkey: press =>
        place.current?.dispatchEvent(
          new KeyboardEvent('keydown', { ...press, bubbles: true, cancelable: true }),
        ),
      // Menus close and the pane gets the focus, as after any press in the page itself.
      onInteract: () =>
        place.current?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true })),
      onSvg: setIsSvg,
    })
    setSession(session)
    return () => session.destroy()
  }, [mode, ground, source])

  // The bar belongs to the preview that stands alone. It goes before the editor's search comes.
  const { isOpen, close } = search
  useEffect(() => {
    if (!isAlone && isOpen) close()
  }, [isAlone, isOpen, close])
  useEffect(() => {
    if (!session || !feed || viewMode !== 'split') return
    return followEditor(session, feed, mode)
  }, [session, feed, viewMode, mode])
  useImperativeHandle(ref, () => ({
    openSearch: search.open,
    closeSearch: search.close,
    toggleSearch: search.toggle,
  }))

  const caption = mode === 'markdown' ? 'markdownPreview' : isSvg ? 'svgPreview' : 'preview'
  return (
    <div className="flex h-full flex-col">
      {ground !== 'diagram' && (
        <p className="flex h-bar-status shrink-0 items-center border-surface-border border-b bg-surface px-3 text-chrome-xs text-subtle">
          {t(`codePreview.${caption}`)}
        </p>
      )}
      <div ref={surface} className="relative min-h-0 flex-1">
        {search.isOpen && <PreviewSearchBar {...search.bar} />}
        <div ref={place} />
        {feed && isAlone && mode === 'markdown' && session && (
          <PreviewOutlineHost
            paneId={paneId}
            feed={feed}
            report={report}
            surfaceRef={surface}
            onJump={offset => session.jumpTo(offset)}
            onSpyChange={session.spy}
          />
        )}
      </div>
    </div>
  )
}

// The preview shows what is sought in the editor, and stands where the editor does.
function followEditor(session: PreviewSession, feed: EditorFeed, mode: PreviewMode): () => void {
  let lastKey = ''
  const onSearch = (sync: SearchSync | null) => {
    if (!sync) {
      lastKey = ''
      session.search(NO_QUERY)
      return
    }
    const { query, caseSensitive, regexp, wholeWord } = sync
    const active = activeMatchOf(sync, mode)
    // The same match after an edit: the user has seen it, and may have scrolled on.
    const key = active ? JSON.stringify([query, active]) : ''
    const scroll = key !== '' && key !== lastKey
    lastKey = key
    session.search({ query, caseSensitive, regexp, wholeWord, active, scroll })
  }
  const stop = feed.follow({
    onSearch,
    ...(mode === 'markdown' && { onScroll: (offset: number) => session.scrollTo(offset) }),
  })
  onSearch(feed.search())
  return () => {
    stop()
    session.search(NO_QUERY)
  }
}

// Markup and text differ in what they hold: in Markdown the block of the match is known.
function activeMatchOf(sync: SearchSync, mode: PreviewMode): PreviewActiveMatch | null {
  const { activeOffset, activeOrdinal } = sync
  if (mode === 'markdown' && activeOffset !== null) {
    return { kind: 'block', offset: activeOffset, ordinal: activeOrdinal ?? 0 }
  }
  return activeOrdinal === null ? null : { kind: 'ordinal', ordinal: activeOrdinal }
}
