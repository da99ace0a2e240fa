import { Copy } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, ICON_MD, localizeIpcError, translateCached, useT, useToastStore } from '../ui'
import { EditorToolbar } from '../workspace'

// The text of a diagram that no canvas can show. It is never changed here.
export function LegacySource({ source, pageActions }: { source: string; pageActions: ReactNode }) {
  const t = useT()
  return (
    <div data-legacy-diagram className="flex h-full flex-col">
      <EditorToolbar end={pageActions}>
        <p className="min-w-0 flex-1 truncate text-muted">{t('legacyDiagram.notice')}</p>
        <Button size="sm" className="shrink-0" onClick={() => void copySource(source)}>
          <Copy aria-hidden size={ICON_MD} />
          {t('legacyDiagram.copy')}
        </Button>
      </EditorToolbar>
      <pre
        // biome-ignore lint/a11y/noNoninteractiveTabindex: arrow keys scroll what has the focus
        tabIndex={0}
        className="min-h-0 flex-1 select-text overflow-auto bg-editor-bg px-6 py-4 text-chrome-sm focus-visible:-outline-offset-2"
      >
        {source}
      </pre>
    </div>
  )
}

async function copySource(source: string): Promise<void> {
  const toast = useToastStore.getState().push
  try {
    await navigator.clipboard.writeText(source)
    toast(translateCached('legacyDiagram.copied'), 'info')
  } catch (error) {
    toast(localizeIpcError(error, translateCached('errorBoundary.copyFailed')), 'error')
  }
}
