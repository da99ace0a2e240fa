import type { Extension } from '@codemirror/state'
import { Redo2, Search, Undo2 } from 'lucide-react'
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useT } from '../ui'
import {
  EditorToolbar,
  givenText,
  type ItemEditorProps,
  ToolbarButton,
  ToolbarRule,
} from '../workspace'
import type { CodeEditorHandle } from './editor/code-editor-handle'
import type { TextPageOptions } from './page/page-features'
import type { OnLintStatus } from './structure/lint'
import { createTextView, type TextView } from './text-view'

export interface TextEditorProps extends ItemEditorProps {
  // Absent: a few buttons.
  toolbar?: ReactNode
  editorRef?: RefObject<CodeEditorHandle | null>
  onLintStatus?: OnLintStatus
  // Of the first rendering.
  extensions?: Extension
  // Puts something beside the text or in its place. Absent: the text fills the page.
  arrange?: (text: ReactNode) => ReactNode
  // Absent: the text is no page of its own. That of the first rendering counts.
  page?: TextPageOptions
  below?: ReactNode
}

// A page that keeps its text as it is typed.
export function TextEditor(props: TextEditorProps) {
  const { itemId, body, language, editable, pageActions, toolbar } = props
  const { arrange, editorRef } = props
  const t = useT()
  const place = useRef<HTMLDivElement>(null)
  const view = useRef<TextView>(null)
  const [depth, setDepth] = useState({ canUndo: false, canRedo: false })
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })

  useLayoutEffect(() => {
    if (!place.current) return
    const { body, language, undoCache, registerHandle, onLintStatus, extensions, page } =
      latest.current
    const editor = createTextView(place.current, {
      body,
      language,
      undoCache,
      onEdit: () => latest.current.onPendingEdit(),
      onBody: text => latest.current.onChange(text),
      onStatsChange: stats => latest.current.onStatsChange(stats),
      onLintStatus,
      extensions,
      page,
      onHistory: next =>
        setDepth(now =>
          now.canUndo === next.canUndo && now.canRedo === next.canRedo ? now : next,
        ),
    })
    view.current = editor
    if (editorRef) editorRef.current = editor.handle
    registerHandle({
      itemId,
      readBody: editor.readBody,
      focus: editor.focus,
      revealText: editor.revealText,
      textBeforeCaret: editor.textBeforeCaret,
      setCaretBehind: editor.setCaretBehind,
      computeHeavyStats: editor.countHeavy,
    })
    return () => {
      editor.destroy()
      view.current = null
      if (editorRef) editorRef.current = null
      registerHandle(null)
    }
  }, [itemId, editorRef])

  // Not a passive effect: by the time it ran the user could have typed on, and an older
  // text would take the place of the newer one.
  useLayoutEffect(() => view.current?.showBody(body, givenText(itemId, body)), [itemId, body])
  useEffect(() => view.current?.configure({ editable, language }), [editable, language])

  // What is written changes nothing around it, and the browser needn't look. Nor need the editor
  // look beyond its place for something that scrolls.
  const text = (
    <div className="h-full [contain:size_layout_style]">
      <div ref={place} className="fixed inset-0" />
    </div>
  )
  return (
    <div className="flex h-full flex-col" data-text-page-surface>
      {toolbar ?? (
        <EditorToolbar end={pageActions}>
          <ToolbarButton
            label={t('noteToolbar.undo')}
            icon={Undo2}
            disabled={!depth.canUndo || !editable}
            onClick={() => view.current?.undo()}
          />
          <ToolbarButton
            label={t('noteToolbar.redo')}
            icon={Redo2}
            disabled={!depth.canRedo || !editable}
            onClick={() => view.current?.redo()}
          />
          <ToolbarRule />
          <ToolbarButton
            label={t('codeSearch.findAria')}
            icon={Search}
            onClick={() => view.current?.toggleSearch()}
          />
        </EditorToolbar>
      )}
      <div className="min-h-0 flex-1">{arrange ? arrange(text) : text}</div>
      {props.below}
    </div>
  )
}
