import { FileCode2 } from 'lucide-react'
import { useLayoutEffect, useMemo, useRef } from 'react'
import { canonicalizeNoteDocForPersist } from '../../../shared/editor/canonical'
import { TextEditor } from '../../text-editor'
import { useT } from '../../ui'
import { addStep, type ItemEditorHandle, type ItemEditorProps } from '../../workspace'
import { htmlToDoc } from '../core/page-reader'
import { ToolButton } from '../toolbar/toolbar-parts'

interface SourceViewProps extends ItemEditorProps {
  onClose(): void
}

// The page as it is stored, to be changed by hand. What is read from here is always a page
// again, whatever was typed.
export function SourceView({ onClose, ...props }: SourceViewProps) {
  const { body, onChange, registerHandle, onPendingEdit, undoCache: cache } = props
  const t = useT()
  const start = useRef(body)
  const told = useRef(body)
  // Another window has written, or another device. What was told before stands in that text, too.
  if (body !== start.current && body !== told.current) {
    start.current = body
    told.current = body
  }
  const draft = useRef<ItemEditorHandle | null>(null)
  const read = useRef(() => start.current)
  read.current = () => {
    const html = draft.current?.readBody() ?? start.current
    told.current = html === start.current ? html : canonicalizeNoteDocForPersist(htmlToDoc(html))
    return told.current
  }
  // The steps back of the source aren't those of the page.
  const undoCache = useMemo(
    () => ({
      ...cache,
      getCodeHistory: () => undefined,
      setCodeHistory: () => {},
      loadPersisted: async () => null,
      onFlush: () => () => {},
    }),
    [cache],
  )

  const write = useRef(() => {})
  write.current = () => {
    const html = read.current()
    if (html === start.current) return
    addStep(cache, start.current, html)
    start.current = html
    onChange(html)
  }
  useLayoutEffect(() => () => write.current(), [])

  return (
    <TextEditor
      {...props}
      body={start.current}
      language="html"
      undoCache={undoCache}
      onChange={onPendingEdit}
      registerHandle={handle => {
        if (handle) draft.current = handle
        // The words before its caret include the tags.
        const own = { readBody: () => read.current(), textBeforeCaret: () => '' }
        registerHandle(handle && { ...handle, ...own })
      }}
      pageActions={
        <>
          <ToolButton
            icon={FileCode2}
            active
            label={t('noteSource.backToNote')}
            onClick={() => {
              // Without this the page would open as it was, and take the source for another's text.
              write.current()
              onClose()
            }}
          />
          {props.pageActions}
        </>
      }
    />
  )
}
