/*
 * Shows the stored text in a text editor that can't be edited, with a button that copies it. Both
 * the button and the handle given to the pane work from the body in the props, not from what the
 * editor holds.
 */
import { Copy } from 'lucide-react'
import { TextEditor } from '../text-editor'
import { Button, ICON_MD, localizeIpcError, translateCached, useT, useToastStore } from '../ui'
import { EditorToolbar, type ItemEditorProps } from '../workspace'

// The text of a diagram that no canvas can show. It is never changed here.
export function LegacySource(props: ItemEditorProps) {
  // The editor's handle is passed on with readBody replaced, so a reader gets the stored body
  // unchanged. A null handle goes through as null.
  const { body, pageActions, registerHandle } = props
  const t = useT()
  return (
    // The fence around the source is no JSON, and nothing can be mended here.
    <div data-legacy-diagram className="h-full [&_.cm-lintRange]:bg-none!">
      <TextEditor
        {...props}
        language={legacyDiagramSourceLanguage(body)}
        editable={false}
        onChange={() => {}}
        registerHandle={handle => registerHandle(handle && { ...handle, readBody: () => body })}
        toolbar={
          <EditorToolbar end={pageActions}>
            <p className="min-w-0 flex-1 truncate text-muted">{t('legacyDiagram.notice')}</p>
            <Button size="sm" className="shrink-0" onClick={() => void copySource(body)}>
              <Copy aria-hidden size={ICON_MD} />
              {t('legacyDiagram.copy')}
            </Button>
          </EditorToolbar>
        }
      />
    </div>
  )
}

/**
 * Fence lines are dropped before the first character decides: a fenced 'graph TD' gives 'mermaid',
 * a fenced '{"a":1}' gives 'json'. Empty text counts as 'mermaid'.
 */
function legacyDiagramSourceLanguage(source: string): 'json' | 'mermaid' {
  const lines = source.split('\n').filter(line => !line.trimStart().startsWith('```'))
  return /^[{[]/.test(lines.join('\n').trim()) ? 'json' : 'mermaid'
}

async function copySource(source: string): Promise<void> {
  const toast = useToastStore.getState().push
  try {
    // The browser may reject this, for instance without permission; the catch turns that into a
    // toast.
    await navigator.clipboard.writeText(source)
    toast(translateCached('legacyDiagram.copied'), 'info')
  } catch (error) {
    toast(localizeIpcError(error, translateCached('errorBoundary.copyFailed')), 'error')
  }
}
