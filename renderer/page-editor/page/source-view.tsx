import { FileCode2 } from 'lucide-react'
import { useLayoutEffect, useMemo, useRef } from 'react'
import { canonicalizeNoteDocForPersist } from '../../../shared/editor/canonical'
import { TextEditor } from '../../text-editor'
import { useT } from '../../ui'
import type { ItemEditorHandle, ItemEditorProps } from '../../workspace'
import { htmlToDoc } from '../core/page-reader'
import { ToolButton } from '../toolbar/toolbar-parts'

interface SourceViewProps extends ItemEditorProps {
  onClose(): void
}

// The page as it is stored, to be changed by hand. What is read from here is always a page
// again, whatever was typed.
export function SourceView({ onClose, ...props }: SourceViewProps) {
  const { body, onChange, registerHandle, onPendingEdit } = props
  const t = useT()
  const start = useRef(body)
  const draft = useRef<ItemEditorHandle | null>(null)
  const read = useRef(() => start.current)
  read.current = () => {
    const html = draft.current?.readBody() ?? start.current
    return html === start.current ? html : canonicalizeNoteDocForPersist(htmlToDoc(html))
  }
  // Its steps aren't those of the page.
  const undoCache = useMemo(
    () => ({
      ...props.undoCache,
      getCodeHistory: () => undefined,
      setCodeHistory: () => {},
      loadPersisted: async () => null,
      onFlush: () => () => {},
    }),
    [props.undoCache],
  )

  useLayoutEffect(() => {
    return () => {
      const html = read.current()
      if (html !== start.current) onChange(html)
    }
  }, [onChange])

  return (
    <TextEditor
      {...props}
      body={start.current}
      language="html"
      undoCache={undoCache}
      onChange={onPendingEdit}
      registerHandle={handle => {
        if (handle) draft.current = handle
        registerHandle(handle && { ...handle, readBody: () => read.current() })
      }}
      pageActions={
        <>
          <ToolButton
            icon={FileCode2}
            active
            label={t('noteSource.backToNote')}
            onClick={onClose}
          />
          {props.pageActions}
        </>
      }
    />
  )
}
