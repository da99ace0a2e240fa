/*
 * Turns the Mermaid text of a page into a picture and shows it in the common preview pane. The
 * render hook gives a state. An empty or overlong text ends in a template choice or a notice,
 * while a drawn SVG is put into a small source object that the pane listens to. An error without a
 * picture fills the page, and one with a picture lies above it.
 */
import { type Ref, useLayoutEffect, useMemo } from 'react'
import { MERMAID_RENDER_MAX_CHARS } from '../../../shared/limits'
import { cn, useT, useTheme } from '../../ui'
import { MermaidTemplateEmptyState, type OnPickTemplate } from '../chrome/mermaid-templates'
import { russianNumber } from '../chrome/preview-mode-segment'
import { type CodePreviewHandle, CodePreviewPane } from './code-preview-pane'
import type { PreviewSource } from './preview-session'
import { useMermaidPreviewRender } from './use-mermaid-preview-render'

export interface MermaidPagePreviewProps {
  ref?: Ref<CodePreviewHandle> | undefined
  source: PreviewSource
  paneId: string
  viewMode: 'split' | 'preview'
  onPickTemplate: OnPickTemplate
}

// The diagram that a text page describes.
export function MermaidPagePreview(props: MermaidPagePreviewProps) {
  // The page's text feeds the render hook only. The pane gets the drawn picture as its source
  // instead, and the rest of the props unchanged.
  const { source, onPickTemplate, ...pane } = props
  const t = useT()
  const state = useMermaidPreviewRender(source, useTheme().resolved)
  // An error state can carry a picture as well, so this asks for the field and not for the status.
  const svg = 'svg' in state ? state.svg : null
  // One object for as long as the component lives. The pane builds a new session whenever its
  // source changes identity, so a fresh object for each drawing would tear the preview down each
  // time.
  const picture = useMemo(() => new DrawnText(), [])
  // A layout effect runs before the pane's ordinary effect that creates its session, so the first
  // session already finds the picture in its source.
  useLayoutEffect(() => picture.show(svg ?? ''), [picture, svg])

  // The returns start only below the hooks, which must run in the same order at each render.
  if (state.status === 'empty') return <MermaidTemplateEmptyState onPick={onPickTemplate} />
  if (state.status === 'over-cap') {
    const limit = russianNumber(MERMAID_RENDER_MAX_CHARS)
    return <MermaidPageNotice text={t('codeToolbar.diagramOverCap', { limit })} />
  }
  const error = state.status === 'error' && (
    <MermaidPageNotice
      title={t('mermaidPage.errorTitle')}
      text={state.message}
      compact={svg !== null}
    />
  )
  // Without a picture there is either an error to show or nothing yet.
  if (svg === null) return error || null
  return (
    <div className="relative h-full">
      {error}
      <CodePreviewPane {...pane} source={picture} mode="html" ground="diagram" />
    </div>
  )
}

interface MermaidPageNoticeProps {
  title?: string
  text: string
  // Over the top of a picture: faults come and go while one types, and it stays where it is.
  compact?: boolean
}

function MermaidPageNotice({ title, text, compact = false }: MermaidPageNoticeProps) {
  return (
    <div
      role="status"
      className={cn(
        'text-chrome-xs text-muted',
        compact
          ? 'absolute inset-x-0 top-0 z-10 max-h-24 overflow-auto border-surface-border border-b bg-danger-tint px-3 py-2'
          : 'flex h-full flex-col items-center justify-center overflow-auto p-6',
      )}
    >
      {title && <p className="font-medium text-danger">{title}</p>}
      <p className="mt-1 max-w-full whitespace-pre-wrap break-words font-code [font-variant-ligatures:none]">
        {text}
      </p>
    </div>
  )
}

/**
 * Holds the latest SVG and tells its listeners when it changes. They get no text with the call and
 * read it from here.
 */
class DrawnText implements PreviewSource {
  private drawn = ''
  private readonly listeners = new Set<() => void>()

  show(svg: string): void {
    if (svg === this.drawn) return
    // Set before the listeners are called, so that one that reads at once gets the new drawing.
    this.drawn = svg
    for (const listener of this.listeners) listener()
  }

  text(): string {
    return this.drawn
  }

  length(): number {
    return this.drawn.length
  }

  onChange(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }
}
