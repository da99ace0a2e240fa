import { Redo2, Search, Undo2 } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { Translate } from '../../shared/translate'
import { useT } from '../ui'
import {
  EditorToolbar,
  type ItemEditorProps,
  ToolbarButton,
  ToolbarRule,
  textStats,
} from '../workspace'
import { createTextView, type TextView } from './text-view'

// A page that keeps its text as it is typed.
export function TextEditor(props: ItemEditorProps) {
  const { itemId, body, editable, pageActions } = props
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
    const { body, undoCache, registerHandle } = latest.current
    const editor = createTextView(place.current, {
      body,
      undoCache,
      onEdit: () => latest.current.onPendingEdit(),
      onBody: text => latest.current.onChange(text),
      onHistory: next =>
        setDepth(now =>
          now.canUndo === next.canUndo && now.canRedo === next.canRedo ? now : next,
        ),
    })
    view.current = editor
    registerHandle({
      itemId,
      readBody: editor.readBody,
      focus: editor.focus,
      revealText: editor.revealText,
      computeHeavyStats: () =>
        latest.current.onStatsChange(textStats(editor.readBody(), editor.countLines(), true)),
    })
    return () => {
      editor.destroy()
      view.current = null
      registerHandle(null)
    }
  }, [itemId])

  // Not a passive effect: by the time it ran the user could have typed on, and an older
  // text would take the place of the newer one.
  useLayoutEffect(() => view.current?.showBody(body), [body])
  useEffect(() => {
    if (view.current) latest.current.onStatsChange(textStats(body, view.current.countLines()))
  }, [body])
  useEffect(() => view.current?.configure({ editable, phrases: searchPhrases(t) }), [editable, t])

  return (
    <div className="flex h-full flex-col">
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
      <div ref={place} className="min-h-0 flex-1" />
    </div>
  )
}

// The search panel's own texts are English.
function searchPhrases(t: Translate): Record<string, string> {
  const withoutKey = (tip: string) => tip.replace(/ \([^)]*\)$/, '')
  return {
    Find: t('codeSearch.findPlaceholder'),
    Replace: t('codeSearch.replacePlaceholder'),
    next: withoutKey(t('codeSearch.nextTip')),
    previous: withoutKey(t('codeSearch.prevTip')),
    'match case': t('codeSearch.caseTip'),
    regexp: t('codeSearch.regexTip'),
    'by word': t('codeSearch.wholeWordTip'),
    replace: t('codeSearch.replace'),
    'replace all': t('codeSearch.replaceAll'),
    close: withoutKey(t('codeSearch.closeTip')),
  }
}
