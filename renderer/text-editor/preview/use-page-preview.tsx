/*
 * Ties a text page's editor to its preview through one EditorFeed, which goes to the editor as an
 * extension and to the layout as the source of the text. The language and size decide which kind
 * of preview there is, and usePreviewMode turns that into the mode that layout and toolbar share.
 * The hook renders nothing itself: the caller passes its editor to arrange, which wraps it in the
 * layout.
 */
import { type ReactNode, type RefObject, useCallback, useMemo, useRef } from 'react'
import { MERMAID_RENDER_MAX_CHARS } from '../../../shared/limits'
import {
  type ItemEditorHandle,
  type ItemEditorProps,
  paneOf,
  useEditorStore,
} from '../../workspace'
import type { OnPickTemplate } from '../chrome/mermaid-templates'
import { codePreviewKind } from '../editor/capabilities'
import type { CodeEditorHandle } from '../editor/code-editor-handle'
import { useCodeDecodeStore } from '../page/code-decode-store'
import { CodePreviewLayout } from './code-preview-layout'
import type { CodePreviewHandle } from './code-preview-pane'
import { EditorFeed } from './editor-feed'
import { useCodePreviewFindHotkey, usePreviewMode } from './use-preview-mode'

export interface PagePreviewOptions
  extends Pick<ItemEditorProps, 'itemId' | 'body' | 'language' | 'registerHandle'> {
  isLarge: boolean
  editorRef: RefObject<CodeEditorHandle | null>
  onPickTemplate: OnPickTemplate
}

// Everything that a text page needs to show what comes out of its text: what its editor and its
// toolbar are to be given.
export function usePagePreview(options: PagePreviewOptions) {
  const { itemId, body, language, registerHandle, isLarge, editorRef, onPickTemplate } = options
  const feed = useMemo(() => new EditorFeed(), [])
  const previewRef = useRef<CodePreviewHandle>(null)
  // A large text has no kind, and usePreviewMode answers 'source' for that whatever was saved. The
  // cap on length below therefore matters only for diagrams that are not large.
  const kind = isLarge ? null : codePreviewKind(language)
  const overCap = kind === 'diagram' && body.length > MERMAID_RENDER_MAX_CHARS
  const mode = usePreviewMode(itemId, kind, overCap)
  const decoded = useCodeDecodeStore(({ views }) => views.get(itemId))
  const paneId = useEditorStore(state => paneOf(state, itemId))
  // The find key goes to the preview's search only when no text stands beside it, and only for the
  // active tab while the editor is not minimized.
  const isAlone = mode === 'preview' && !decoded

  const searchPreview = useCallback(() => previewRef.current?.toggleSearch(), [])
  const hasKeys = useEditorStore(
    ({ activeTabId, editorMinimized }) => activeTabId === itemId && !editorMinimized,
  )
  useCodePreviewFindHotkey(isAlone && hasKeys, searchPreview)

  const arrange = (text: ReactNode) => (
    <CodePreviewLayout
      itemId={itemId}
      paneId={paneId}
      language={language}
      mode={mode}
      decoded={decoded}
      feed={feed}
      editorRef={editorRef}
      previewRef={previewRef}
      hasOutline={language === 'markdown' && !isLarge && !decoded}
      onPickTemplate={onPickTemplate}
    >
      {text}
    </CodePreviewLayout>
  )
  return {
    editor: {
      extensions: feed.extension,
      arrange,
      // A search hit is shown in the text, where that is in view.
      registerHandle(handle: ItemEditorHandle | null) {
        const revealText = (text: string) => {
          // offsetParent is null while the editor or something around it has display: none, and
          // then the hit is not revealed.
          if (editorRef.current?.getView()?.dom.offsetParent) handle?.revealText?.(text)
        }
        // A null handle is passed on as null, so that unregistering still works. Otherwise only
        // revealText is replaced.
        registerHandle(handle && { ...handle, revealText })
      },
    },
    toolbar: { previewMode: mode, diagramOverCap: overCap, onPreviewSearch: searchPreview },
  }
}
