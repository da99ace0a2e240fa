import { useLayoutEffect, useState } from 'react'
import type { ItemEditorProps } from '../../workspace'
import type { EditorSession } from '../core/editor-session'
import { PageEditor } from '../core/page-editor'

// A document in its pane.
export function RichPage(props: ItemEditorProps) {
  const { itemId, body, registerHandle } = props
  const [session, setSession] = useState<EditorSession | null>(null)

  useLayoutEffect(() => {
    if (!session) return
    registerHandle({
      itemId,
      readBody: () => session.getValue(),
      focus: () => session.focus(),
      reload: () => session.reload(body),
      focusAtPoint: (x, y) => session.focusAtClientPoint(x, y),
    })
    return () => registerHandle(null)
  }, [session, itemId, body, registerHandle])

  return (
    <PageEditor
      key={itemId}
      ref={setSession}
      itemId={itemId}
      value={body}
      fillHeight
      layoutWidth={props.layoutWidth}
      editable={props.editable}
      spellcheck={props.spellcheck}
      undoCache={props.undoCache}
      headerSlot={props.header}
      onChange={props.onChange}
      onPendingEditChange={isPending => isPending && props.onPendingEdit()}
      onStatsChange={props.onStatsChange}
    />
  )
}
