/*
 * Lays out a text page as editor, preview or both, with a decode result taking the preview's side
 * when there is one. The mode and the result together decide which sides are shown. The feed goes
 * to the outline and the preview, while the divider writes its ratio and orientation to the
 * preview store, from where they come back as layout.
 */
import { lazy, type ReactNode, type Ref, type RefObject, Suspense, useRef } from 'react'
import type { DecodeResult } from '../../../shared/code/decode-text'
import { cn } from '../../ui'
import { WorkspaceSplitter } from '../../workspace'
import type { OnPickTemplate } from '../chrome/mermaid-templates'
import { type CodePreviewMode, useCodePreviewStore } from '../chrome/preview-mode'
import type { CodeEditorHandle } from '../editor/code-editor-handle'
import { CodeOutlineHost } from './code-outline-host'
import type { CodePreviewHandle } from './code-preview-pane'
import { DecodedPane } from './decoded-pane'
import type { EditorFeed } from './editor-feed'

/**
 * Loaded when a preview is first drawn. The Suspense around it has no fallback, so that side stays
 * blank until then.
 */
const PreviewSide = lazy(() => import('./preview-side'))

export interface CodePreviewLayoutProps {
  itemId: string
  paneId: string
  language: string
  // "source" for a page that has no other form.
  mode: CodePreviewMode
  // Takes the place of the preview.
  decoded: DecodeResult | undefined
  feed: EditorFeed
  editorRef: RefObject<CodeEditorHandle | null>
  /**
   * Empty while the source alone or a decode result is shown, as the preview isn't mounted then.
   */
  previewRef: Ref<CodePreviewHandle>
  /**
   * The outline also needs a visible editor. In pure preview it is unmounted, unlike the editor.
   */
  hasOutline: boolean
  onPickTemplate: OnPickTemplate
  // The editor, which stays mounted while it is hidden.
  children: ReactNode
}

// A text page: its editor, what comes out of the text, or both with a divider between.
export function CodePreviewLayout(props: CodePreviewLayoutProps) {
  const { itemId, paneId, language, mode, decoded, feed, editorRef, hasOutline } = props
  const container = useRef<HTMLDivElement>(null)
  // Ratio and orientation come from the store, not from the item, so pages share them.
  const { ratio, orientation, setRatio, toggleOrientation } = useCodePreviewStore()
  // A decode result forces the split whatever the mode is. With mode "preview" the editor is
  // hidden, but once something is decoded it comes back beside the result.
  const isSplit = decoded !== undefined || mode === 'split'
  const isEditorShown = isSplit || mode === 'source'
  // In a split the editor's side has a fixed basis and the other takes what is left. At ratio 0.5
  // in a container 1000 pixels wide the editor gets 50% less half a pixel, 499.5.
  return (
    <div ref={container} className={cn('flex h-full', orientation === 'horizontal' && 'flex-col')}>
      <div
        hidden={!isEditorShown}
        className={cn('relative min-h-0 min-w-0', isSplit ? 'shrink-0' : 'flex-1')}
        style={isSplit ? { flexBasis: `calc(${ratio * 100}% - 0.5px)` } : undefined}
      >
        {props.children}
        {hasOutline && isEditorShown && (
          <CodeOutlineHost paneId={paneId} feed={feed} editorRef={editorRef} />
        )}
      </div>
      {isSplit && (
        <WorkspaceSplitter
          containerRef={container}
          orientation={orientation}
          onRatio={setRatio}
          onReset={() => setRatio(0.5)}
          onToggleOrientation={toggleOrientation}
        />
      )}
      {(decoded || mode !== 'source') && (
        <div className="min-h-0 min-w-0 flex-1 bg-editor-bg">
          {decoded ? (
            <DecodedPane itemId={itemId} result={decoded} />
          ) : (
            <Suspense>
              <PreviewSide
                ref={props.previewRef}
                paneId={paneId}
                feed={feed}
                language={language}
                viewMode={isSplit ? 'split' : 'preview'}
                onPickTemplate={props.onPickTemplate}
              />
            </Suspense>
          )}
        </div>
      )}
    </div>
  )
}
